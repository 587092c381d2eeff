/*
 * Routes what pages ask to the parts of the app that respond. A channel has at most one answer,
 * whose outcome goes back to the caller, but any number of listeners, whose results are dropped.
 */
import { Failure } from "../../shared/failure"
import type { Caller, Calls } from "../shell"
import { SpareMemory } from "./spare-memory"

type Answer = (caller: Caller, ...values: unknown[]) => unknown

/** Who answers which channel, whatever page calls. */
export class CallTable implements Calls {
  readonly memory = new SpareMemory()
  readonly #answers = new Map<string, Answer>()
  readonly #listeners = new Map<string, Set<Answer>>()

  handle(channel: string, answer: (caller: Caller, ...values: never[]) => unknown): void {
    if (this.#answers.has(channel)) throw new Error(`The channel ${channel} is answered already.`)
    this.#answers.set(channel, answer as Answer)
  }

  listen(channel: string, hear: (caller: Caller, ...values: never[]) => void): () => void {
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(hear as Answer))
    return () => void listeners.delete(hear as Answer)
  }

  release(bytes: Uint8Array): void {
    this.memory.give(bytes)
  }

  /**
   * Being async, it turns a channel without an answer and an answer that throws at once into
   * rejections alike.
   */
  async answer(caller: Caller, channel: string, values: unknown[]): Promise<unknown> {
    const answer = this.#answers.get(channel)
    if (!answer) throw new Failure("unsupported", `Nothing in the app answers ${channel}.`)
    return await answer(caller, ...values)
  }

  async tell(caller: Caller, channel: string, values: unknown[]): Promise<void> {
    // The copy keeps this round fixed: a listener that stops or joins meanwhile changes only later
    // rounds.
    for (const hear of [...(this.#listeners.get(channel) ?? [])]) hear(caller, ...values)
  }
}
