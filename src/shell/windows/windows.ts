/*
 * Opens each window in one of two browsers, chosen by whether it is hidden, and joins its tab,
 * page and window object without waiting for the tab. A tab can be prepared ahead, and the next
 * visible window takes it over. Open windows stay in a set until their page closes, and listeners
 * then hear how many visible ones are left.
 */
import { join } from "node:path"
import { Browser } from "../browser/browser"
import { checkBrowser, installedBrowser } from "../browser/installed"
import type { Tab } from "../browser/running-browser"
import type { Loopback } from "../loopback/loopback"
import type { AppWindow, Drawing, Page, WindowLook, WindowOptions, Windows } from "../shell"
import { WindowPage } from "./page"
import { grantsFor } from "./permissions"
import { PageWindow } from "./window"

/** The app's windows: the visible ones in one browser, the hidden ones in another that needs no display. */
export class BrowserWindows implements Windows {
  /** The program that shows the windows, where there is one. */
  readonly program = installedBrowser()
  readonly #folder: string
  readonly #visible: Browser
  readonly #hidden: Browser
  readonly #open = new Set<AppWindow>()
  #prepared: Promise<Tab> | undefined
  readonly #pageListeners: ((page: Page) => void)[] = []
  readonly #closedListeners: ((visibleLeft: number) => void)[] = []

  constructor(
    profile: string,
    private readonly loopback: Pick<Loopback, "addresses" | "connect">,
  ) {
    this.#folder = join(profile, "browser")
    // The folder must be set before this, as both profiles lie inside it.
    this.#visible = this.#browser("windows", false)
    this.#hidden = this.#browser("hidden", true)
  }

  /** Starts no browser yet: the first window does. */
  start(): Promise<void> {
    return checkBrowser(this.program, this.#folder)
  }

  async stop(): Promise<void> {
    await Promise.all([this.#visible.stop(), this.#hidden.stop()])
  }

  prepare(look: WindowLook): Promise<void> {
    // Resolves when the browser starts or the opening fails, so it never rejects. The tab itself
    // may still be pending then.
    return new Promise((started) => {
      this.#prepared = this.#visible.open(look, { address: this.loopback.addresses.waiting, onStart: started })
      // Whoever takes the window hears of a failure.
      this.#prepared.catch(() => started())
    })
  }

  open(options: WindowOptions): AppWindow {
    const browser = options.hidden ? this.#hidden : this.#visible
    // A hidden window leaves the prepared tab for a visible one, which lives in the right browser.
    const prepared = options.hidden ? undefined : this.#takePrepared()
    const tab = prepared ?? browser.open(options)
    const { profile } = browser.kind
    // Only a prepared tab gets a way to be sent on, because it stands at the waiting address
    // instead of the window's own. A window with its own document gets no connection.
    const page = new WindowPage(
      {
        address: options.address,
        connect: options.document
          ? undefined
          : (page, filePaths) => this.loopback.connect(page, { profile, filePaths }),
        sendOn: prepared && ((address) => this.loopback.addresses.sendOn(address)),
      },
      tab,
      this.loopback.addresses,
    )
    const window = new PageWindow(page, tab, options)
    this.#open.add(window)
    page.on("closed", () => this.#forget(window))
    // Listeners get the page before the caller gets the window, and one added later does not hear
    // of earlier pages.
    for (const listener of this.#pageListeners) listener(page)
    return window
  }

  onPage(listener: (page: Page) => void): void {
    this.#pageListeners.push(listener)
  }

  onClosed(listener: (visibleLeft: number) => void): void {
    this.#closedListeners.push(listener)
  }

  permit(permissions: readonly string[]): void {
    // An unknown name throws here, before either browser has been changed.
    const grants = grantsFor(permissions)
    this.#visible.permit(grants)
    this.#hidden.permit(grants)
  }

  async drawing(): Promise<Drawing> {
    // The hidden browser is asked only when the visible one has no drawing to give.
    const drawing = (await this.#visible.drawing()) ?? (await this.#hidden.drawing())
    if (!drawing) throw new Error("no window is open")
    return drawing
  }

  #browser(name: string, isHidden: boolean): Browser {
    const { addresses } = this.loopback
    const profile = join(this.#folder, name)
    const { cookie } = addresses
    return new Browser(this.program ?? "", { profile, isHidden, isUnpaced: isHidden, addresses, cookie })
  }

  #takePrepared(): Promise<Tab> | undefined {
    const tab = this.#prepared
    // Cleared at once, so that two windows never share one tab.
    this.#prepared = undefined
    return tab
  }

  #forget(window: AppWindow): void {
    // Removed before the count: with two visible windows and one hidden, closing a visible one
    // reports 1.
    this.#open.delete(window)
    const visibleLeft = [...this.#open].filter(({ isVisible }) => isVisible).length
    for (const listener of this.#closedListeners) listener(visibleLeft)
  }
}
