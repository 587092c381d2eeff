/** The longest partial line that is kept, in characters: one runaway line must not take the app's memory. */
const LINE_LIMIT = 64 * 2 ** 20

/** Cuts a stream of text into lines, trimmed; blank ones are skipped. */
export class LineReader {
  readonly #onLine: (line: string) => void
  #partial = ""

  constructor(onLine: (line: string) => void) {
    this.#onLine = onLine
  }

  feed(text: string): void {
    let start = 0
    // Only what is new is searched: agents print lines of many megabytes, which come in small pieces.
    for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", start)) {
      this.#partial += text.slice(start, end)
      this.flush()
      start = end + 1
    }
    this.#partial += text.slice(start)
    if (this.#partial.length > LINE_LIMIT) this.#partial = ""
  }

  /** Delivers what is left when the stream has ended. */
  flush(): void {
    const line = this.#partial.trim()
    this.#partial = ""
    if (!line) return
    try {
      this.#onLine(line)
    } catch {
      // One line that can't be handled is lost, never the stream.
    }
  }
}
