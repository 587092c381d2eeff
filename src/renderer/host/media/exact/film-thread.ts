import type { FilmAnswer, FilmOrder, FrameOrder, RestOrder } from "./film-worker"
import type { Frame } from "./frame-readers"

/** Threads that have served wait for the next clip: a new one takes some 150 ms longer to its first graded frame. */
const resting = new Set<FilmThread>()
const MOST_RESTING = 2
const REST_MS = 30_000

/** One that rests, or else a new one. */
export function takeFilmThread(): FilmThread {
  const thread = [...resting].findLast(({ isIdle }) => isIdle)
  thread?.wake()
  return thread ?? new FilmThread()
}

/** The page's end of a worker that decodes one film at a time. */
export class FilmThread {
  readonly #worker = new Worker("film-worker.js")
  readonly #waiting: { resolve(frame: Frame): void; fail(error: Error): void }[] = []
  #isBroken = false
  #rest: ReturnType<typeof setTimeout> | undefined

  constructor() {
    this.#worker.onmessage = ({ data }: MessageEvent<FilmAnswer>) => {
      const asked = this.#waiting.shift()
      if ("error" in data) asked?.fail(new Error(data.error))
      else if (asked) asked.resolve(data)
      else data.film?.frame.close()
    }
    this.#worker.onerror = ({ message }) => {
      this.#isBroken = true
      this.#failAll(message || "The decoder could not start.")
    }
  }

  /** Whether it has answered all that it was asked. */
  get isIdle(): boolean {
    return this.#waiting.length === 0
  }

  open(order: FilmOrder): void {
    this.#worker.postMessage(order)
  }

  read(order: FrameOrder): Promise<Frame> {
    this.#hand(order)
    return new Promise((resolve, fail) => this.#waiting.push({ resolve, fail }))
  }

  /** Lets go of the film, and keeps the memory for the next one. Nobody hears of frames that are still on their way. */
  rest(spares: RestOrder["spares"] = []): void {
    this.#failAll("The clip was closed.")
    this.#hand({ spares })
    this.#rest = setTimeout(() => this.#end(), REST_MS)
    resting.add(this)
    const [oldest] = resting
    if (this.#isBroken) this.#end()
    else if (resting.size > MOST_RESTING) oldest!.#end()
  }

  wake(): void {
    clearTimeout(this.#rest)
    resting.delete(this)
  }

  #hand(order: FrameOrder | RestOrder): void {
    this.#worker.postMessage(
      order,
      order.spares.map(({ buffer }) => buffer),
    )
  }

  #end(): void {
    this.wake()
    this.#worker.terminate()
  }

  #failAll(why: string): void {
    for (const { fail } of this.#waiting) fail(new Error(why))
  }
}
