import type { Protocol } from "devtools-protocol"
import type { Tab } from "../browser/running-browser"
import type { AppWindow, WindowOptions } from "../shell"
import type { WindowPage } from "./page"

/** How long a window rests before its size counts as what the user meant. */
const DRAG_RESTS_MS = 200

type Bounds = Protocol.Browser.Bounds

export class PageWindow implements AppWindow {
  #isClosed = false

  constructor(
    readonly page: WindowPage,
    private readonly tab: Promise<Tab>,
    private readonly options: WindowOptions,
  ) {
    page.on("closed", () => {
      this.#isClosed = true
    })
    this.#do((tab) => (options.hidden ? this.#fill(tab) : this.#keepSize(tab)))
  }

  get isClosed(): boolean {
    return this.#isClosed
  }

  get isVisible(): boolean {
    return !this.#isClosed && !this.options.hidden
  }

  focus(): void {
    this.#do(async (tab) => {
      const { windowId, bounds } = await boundsOf(tab)
      if (bounds.windowState === "minimized") await place(tab, windowId, { windowState: "normal" })
      await tab.page.ask("Page.bringToFront")
    })
  }

  toggleFullScreen(): void {
    this.#do(async (tab) => {
      const { windowId, bounds } = await boundsOf(tab)
      await place(tab, windowId, { windowState: bounds.windowState === "fullscreen" ? "normal" : "fullscreen" })
    })
  }

  close(): void {
    this.#do(({ browser, id }) => browser.ask("Target.closeTarget", { targetId: id }))
  }

  /** Gives a hidden page the whole size, whatever its browser imagines around it. */
  async #fill({ page }: Tab): Promise<void> {
    const { width, height } = this.options
    await page.ask("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: 0, mobile: false })
  }

  /** Gives the window its size or, where that is too large, the whole screen; and its least size when made smaller. */
  async #keepSize(tab: Tab): Promise<void> {
    const { width, height, minWidth = 0, minHeight = 0 } = this.options
    const [{ windowId, bounds }, fits] = await Promise.all([boundsOf(tab), fitsScreen(tab, { width, height })])
    if (bounds.width !== width || bounds.height !== height) await place(tab, windowId, { width, height })
    if (!fits) await place(tab, windowId, { windowState: "maximized" })
    let rest: NodeJS.Timeout
    const checkSoon = () => {
      clearTimeout(rest)
      rest = setTimeout(() => {
        this.#do(async () => {
          const { bounds } = await boundsOf(tab)
          const [width, height] = [Math.max(bounds.width!, minWidth), Math.max(bounds.height!, minHeight)]
          const isTooSmall = width !== bounds.width || height !== bounds.height
          if (bounds.windowState === "normal" && isTooSmall) await place(tab, windowId, { width, height })
        })
      }, DRAG_RESTS_MS)
    }
    tab.page.on("Page.frameResized", checkSoon)
    // Nothing tells of a size that changes while one document gives way to another.
    this.page.on("loaded", checkSoon)
    checkSoon()
  }

  /** A window that is gone needs nothing more done to it. */
  #do(action: (tab: Tab) => Promise<unknown>): void {
    this.tab.then(action).catch(() => {})
  }
}

function boundsOf({ browser, id }: Tab): Promise<{ windowId: number; bounds: Bounds }> {
  return browser.ask("Browser.getWindowForTarget", { targetId: id })
}

/** Whether the screen has room for a window of this size and the frame around it. */
async function fitsScreen({ page }: Tab, { width, height }: { width: number; height: number }): Promise<boolean> {
  const expression = `screen.availWidth > ${width} && screen.availHeight > ${height}`
  const ask = () => page.ask("Runtime.evaluate", { expression })
  // The window's first document may just give way to the app's, and takes the answer with it.
  const { result } = await ask().catch(ask)
  return result.value
}

function place({ browser }: Tab, windowId: number, bounds: Bounds): Promise<void> {
  return browser.ask("Browser.setWindowBounds", { windowId, bounds })
}
