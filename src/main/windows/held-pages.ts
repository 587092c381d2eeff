import { setInterval } from "node:timers/promises"
import type { Page } from "../../shell/shell"
import { log } from "../log/log"

export interface HeldLimits {
  /** How often a page is asked whether it still hears, while somebody waits for it. */
  askEveryMs: number
  /** Without an answer for so long it is held up for good, such as by a drawing without end. */
  heldMs: number
}

/** Ends pages that nothing can reach any more: whoever waits for one would wait in vain, whatever project it is about. */
export class HeldPages {
  readonly #ended = new WeakSet<Page>()
  readonly #waits = new Map<Page, { calls: number; over: AbortController }>()

  /** `hears` fails where the page doesn't answer in that time. */
  constructor(
    private readonly hears: (page: Page, withinMs: number) => Promise<unknown>,
    readonly limits: HeldLimits = { askEveryMs: 5000, heldMs: 30_000 },
  ) {}

  /** Whether the page was ended here. */
  has(page: Page): boolean {
    return this.#ended.has(page)
  }

  /** Keeps an eye on the page until the call is over. */
  async during<Answer>(page: Page, call: Promise<Answer>): Promise<Answer> {
    const wait = this.#waits.get(page) ?? { calls: 0, over: new AbortController() }
    if (wait.calls++ === 0) {
      this.#waits.set(page, wait)
      this.#watch(page, wait.over.signal).catch(() => {})
    }
    try {
      return await call
    } finally {
      if (--wait.calls === 0) {
        this.#waits.delete(page)
        wait.over.abort()
      }
    }
  }

  async #watch(page: Page, over: AbortSignal): Promise<void> {
    const { askEveryMs, heldMs } = this.limits
    for await (const _ of setInterval(askEveryMs, undefined, { signal: over, ref: false })) {
      const isHeard = await this.hears(page, heldMs).then(
        () => true,
        () => false,
      )
      if (over.aborted || page.isGone) return
      if (isHeard) continue
      log("error", `[worker] the renderer has not answered for ${heldMs / 1000} s, so it is ended`)
      this.#ended.add(page)
      page.end()
      return
    }
  }
}
