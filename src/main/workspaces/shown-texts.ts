import { Failure } from "../../shared/failure"
import { sha1 } from "../files/content/sums"

/** Who asks: a chat, or an agent from outside. */
type Reader = string | object | undefined

const MOST = 2000

/**
 * What each agent was shown. One that writes a whole text anew has made it from what it read: had somebody written since,
 * their words would be gone.
 */
export class ShownTexts {
  readonly #shown = new Map<string, string>()
  readonly #readers = new WeakMap<object, number>()
  #count = 0

  note(reader: Reader, what: string, text: string): void {
    this.#shown.set(this.#key(reader, what), sha1(text))
    if (this.#shown.size > MOST) this.#shown.delete(this.#shown.keys().next().value!)
  }

  /** Fails with the text of now, so that the next try is made from that. */
  require(reader: Reader, what: string, text: string): void {
    if (this.#shown.get(this.#key(reader, what)) === sha1(text)) return
    this.note(reader, what, text)
    throw new Failure(
      "conflict",
      `${what} holds something that you have not read, so nothing was written. Put your change into this text and call again:\n\n${text}`,
    )
  }

  #key(reader: Reader, what: string): string {
    if (typeof reader !== "object") return `${reader} ${what}`
    if (!this.#readers.has(reader)) this.#readers.set(reader, ++this.#count)
    return `#${this.#readers.get(reader)} ${what}`
  }
}
