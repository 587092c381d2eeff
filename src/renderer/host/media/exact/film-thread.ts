import type { FilmAnswer, FilmOrder, FrameOrder } from "./film-worker"
import type { Frame } from "./frame-readers"

/** Threads that have served wait for the next clip: a new one takes some 150 ms longer to its first graded frame. */
const resting = new Set<FilmThread>()
const MOST_RESTING = 4
const REST_MS = 60_000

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
      else asked?.resolve(data)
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

  /** The memory of earlier frames goes along with the order. */
  read(order: FrameOrder): Promise<Frame> {
    const memory = order.spares.map(({ buffer }) => buffer)
    this.#worker.postMessage(order, memory)
    return new Promise((resolve, fail) => this.#waiting.push({ resolve, fail }))
  }

  /** Lets go of the film. Frames that are still on their way come, but nobody hears of them. */
  rest(): void {
    this.#failAll("The clip was closed.")
    this.open("none")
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

  #end(): void {
    this.wake()
    this.#worker.terminate()
  }

  #failAll(why: string): void {
    for (const { fail } of this.#waiting) fail(new Error(why))
  }
}
