import { Resting } from "../../../resting"
import type { Frame } from "../frame"
import type { FilmAnswer, FilmOrder, FrameOrder, RestOrder } from "./film-worker"

/** Threads that have served wait for the next clip: a new one takes some 150 ms longer to its first graded frame. */
const resting = new Resting<FilmThread>(2, (thread) => thread.end())

/** One that rests, or else a new one. */
export const takeFilmThread = (): FilmThread => resting.take(({ isIdle }) => isIdle) ?? new FilmThread()

/** The page's end of a worker that decodes one film at a time. */
export class FilmThread {
  readonly #worker = new Worker("film-worker.js")
  readonly #waiting: { resolve(frame: Frame): void; fail(error: Error): void }[] = []
  #isBroken = false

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

  read(order: FrameOrder): Promise<Frame> {
    this.#hand(order)
    return new Promise((resolve, fail) => this.#waiting.push({ resolve, fail }))
  }

  /** Lets go of the film, and keeps the memory for the next one. Nobody hears of frames that are still on their way. */
  rest(spares: RestOrder["spares"] = []): void {
    this.#failAll("The clip was closed.")
    this.#hand({ spares })
    if (this.#isBroken) this.end()
    else resting.add(this)
  }

  end(): void {
    this.#worker.terminate()
  }

  #hand(order: FrameOrder | RestOrder): void {
    this.#worker.postMessage(
      order,
      order.spares.map(({ buffer }) => buffer),
    )
  }

  #failAll(why: string): void {
    for (const { fail } of this.#waiting) fail(new Error(why))
  }
}
