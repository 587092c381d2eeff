// Files come in bursts: a copied film alone brings thousands of events. Windows read again at the first sign of a
// change, then now and then, and once more at the end.

const AGAIN_MS = 250
const BURST_MS = 150

export type Notice = "assets" | "files" | "skills" | "script"

export class Notices {
  readonly #timers = new Map<Notice, NodeJS.Timeout>()
  readonly #more = new Set<Notice>()

  constructor(readonly emit: (notice: Notice) => void) {}

  /** Tells at once, and of what follows within a moment only once more. */
  tell(notice: Notice): void {
    if (this.#timers.has(notice)) {
      this.#more.add(notice)
      return
    }
    this.#wait(notice, AGAIN_MS, () => {
      if (this.#more.delete(notice)) this.tell(notice)
    })
    this.emit(notice)
  }

  /** Tells when nothing more has come for a moment. */
  tellAfterBurst(notice: Notice): void {
    clearTimeout(this.#timers.get(notice))
    this.#wait(notice, BURST_MS, () => this.emit(notice))
  }

  cancel(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer)
    this.#timers.clear()
    this.#more.clear()
  }

  #wait(notice: Notice, ms: number, then: () => void): void {
    const timer = setTimeout(() => {
      this.#timers.delete(notice)
      then()
    }, ms)
    this.#timers.set(notice, timer)
  }
}
