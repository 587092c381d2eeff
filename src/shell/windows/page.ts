import { EventEmitter } from "node:events"
import type { Ending, Tab } from "../browser/running-browser"
import type { Line, LineEnds } from "../calls/page-line"
import type { Addresses } from "../loopback/addresses"
import type { Navigation, Page, PageEvents, Screenshot } from "../shell"
import { watchFrames } from "./frames"
import { MainFrame } from "./main-frame"

export interface PageOptions {
  address: string
  /** Connects the page with the main process; a page without a line runs no scripts. */
  connect?: (page: Page, filePaths: LineEnds["filePaths"]) => Line
  /** Sends its browser on to an address, where that waits for one. */
  sendOn?: (address: string) => void
}

/** The page of a window, from the moment that the window was asked for. */
export class WindowPage implements Page {
  isGone = false
  readonly #events = new EventEmitter().setMaxListeners(0)
  readonly #guards: ((navigation: Navigation) => boolean)[] = []
  readonly #frame: MainFrame
  readonly #line: Line | undefined

  constructor(
    { address, connect, sendOn }: PageOptions,
    private readonly tab: Promise<Tab>,
    private readonly addresses: Pick<Addresses, "toBrowser" | "toProduct">,
  ) {
    this.#frame = new MainFrame(address, addresses, {
      navigating: (address) => {
        this.isGone = false
        this.#emit("navigating", { address })
      },
      loaded: () => this.#emit("loaded", undefined),
    })
    this.#line = connect?.(this, (holder, key) => this.#filePaths(holder, key))
    tab.then(
      (tab) => this.#show(tab, sendOn),
      (error: Error) => this.#end({ reason: error.message, exitCode: -1 }),
    )
  }

  get address(): string {
    return this.#frame.address
  }

  get isLoaded(): boolean {
    return this.#frame.isLoaded && !this.isGone
  }

  send(channel: string, ...values: unknown[]): void {
    this.#line?.send(channel, values)
  }

  end(): void {
    this.tab.then(({ page }) => page.tell("Page.crash")).catch(() => {})
  }

  restartGraphics(): void {
    this.tab.then(({ browser }) => browser.tell("Browser.crashGpuProcess")).catch(() => {})
  }

  freeMemory(): void {
    // The second puts it at ease: under the first it keeps no picture from one paint to the next.
    const free = (level: "critical" | "moderate") => (tab: Tab) =>
      tab.browser.ask("Memory.simulatePressureNotification", { level }).then(() => tab)
    this.tab
      .then(free("critical"))
      .then(free("moderate"))
      .catch(() => {})
  }

  async capture(): Promise<Screenshot> {
    const { page } = await this.tab
    // A picture that is asked for while one document gives way to another never comes.
    if (!this.isLoaded) await this.#untilLoaded()
    const { data } = await page.ask("Page.captureScreenshot", { format: "png", optimizeForSpeed: true })
    const png = Buffer.from(data, "base64")
    return { png, width: png.readUInt32BE(16), height: png.readUInt32BE(20) }
  }

  guard(allows: (navigation: Navigation) => boolean): void {
    this.#guards.push(allows)
  }

  on<E extends keyof PageEvents>(event: E, listener: (detail: PageEvents[E]) => void): () => void {
    this.#events.on(event, listener)
    return () => this.#events.off(event, listener)
  }

  #untilLoaded(): Promise<void> {
    return new Promise((resolve, reject) => {
      const fail = () => reject(new Error("The window has no page to show."))
      if (this.isGone) fail()
      this.#events.once("loaded", resolve).once("crashed", fail).once("closed", fail)
    })
  }

  #emit<E extends keyof PageEvents>(event: E, detail: PageEvents[E]): void {
    this.#events.emit(event, detail)
  }

  #show({ id, page, browser, closed }: Tab, sendOn: PageOptions["sendOn"]): void {
    const isSet = this.#line
      ? page.ask("Page.addScriptToEvaluateOnNewDocument", { source: this.#line.script })
      : page.ask("Emulation.setScriptExecutionDisabled", { value: true })
    closed.then((ending) => this.#end(ending))
    browser.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      if (targetId === id) this.#crash({ reason: status, exitCode: errorCode })
    })
    // The page asks by itself before it closes, and in better words.
    page.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type === "beforeunload") page.tell("Page.handleJavaScriptDialog", { accept: false })
    })
    this.#frame.follow(page, id)
    const isWatched = watchFrames(page, id, {
      allows: (url, isMainFrame, isRedirect) => this.#allows(this.addresses.toProduct(url), isMainFrame, isRedirect),
      print: ({ message, script, ...line }) =>
        this.#emit("console", {
          ...line,
          message: this.addresses.toProduct(message),
          script: script && this.addresses.toProduct(script),
        }),
    })
    const go = () => {
      if (!sendOn) page.tell("Page.navigate", { url: this.addresses.toBrowser(this.address) })
      // Its request left before anyone could ask the guards.
      else if (this.#allows(this.address, true, false)) sendOn(this.address)
    }
    // The next document may run in another process, which learns only of settings that have been acknowledged. Without
    // them nobody hears that it has come.
    Promise.all([isSet, isWatched]).then(go, () => {})
  }

  #allows(address: string, isMainFrame: boolean, isRedirect: boolean): boolean {
    if (!this.#guards.every((allows) => allows({ address, isMainFrame }))) return false
    if (isMainFrame && !isRedirect) this.#frame.depart(address)
    return true
  }

  #crash(ending: Ending): void {
    this.isGone = true
    this.#emit("crashed", ending)
  }

  #end(ending: Ending | undefined): void {
    if (ending && ending.exitCode !== 0) this.#crash(ending)
    this.isGone = true
    this.#line?.close()
    this.#emit("closed", undefined)
  }

  async #filePaths(holder: string, key: string): Promise<string[]> {
    const { page } = await this.tab
    const expression = `globalThis[${JSON.stringify(holder)}][${JSON.stringify(key)}]`
    const { result } = await page.ask("Runtime.evaluate", { expression, objectGroup: key })
    const { result: files } = await page.ask("Runtime.getProperties", {
      objectId: result.objectId!,
      ownProperties: true,
    })
    const found = files.flatMap(({ enumerable, value }) => (enumerable && value?.objectId) || [])
    const told = await Promise.all(found.map((objectId) => page.ask("DOM.getFileInfo", { objectId })))
    page.tell("Runtime.releaseObjectGroup", { objectGroup: key })
    return told.map(({ path }) => path)
  }
}
