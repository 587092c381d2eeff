import type { Page } from "../../shell/shell"
import { log } from "../log/log"

/** Frees what draws the windows from a shader that has no end: all others would wait for it, and their pages with them. */
export class HeldGraphics {
  readonly #waits = new Map<Page, NodeJS.Timeout>()

  /** Hears of a page, every other second, that its shaders run and get on. They may be silent for `heldMs`. */
  hear(page: Page, isRunning: boolean, heldMs: number): void {
    clearTimeout(this.#waits.get(page))
    this.#waits.delete(page)
    if (isRunning) this.#waits.set(page, setTimeout(() => this.#free(page, heldMs), heldMs).unref())
  }

  #free(page: Page, heldMs: number): void {
    this.#waits.delete(page)
    if (page.isGone) return
    log("error", `[shader] the graphics have not got on for ${heldMs / 1000} s, so they start anew`)
    page.restartGraphics()
  }
}
