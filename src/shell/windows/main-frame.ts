import { isStartPage } from "../browser/start-page"
import type { Session } from "../browser/wire"
import type { Addresses } from "../loopback/addresses"

/** Follows which document a window's main frame shows. */
export class MainFrame {
  isLoaded = false
  /** Whether the frame shows the document that it last set out for. */
  #hasArrived = false
  #left: Pick<MainFrame, "address" | "isLoaded">

  constructor(
    public address: string,
    private readonly addresses: Pick<Addresses, "toProduct">,
    private readonly on: { navigating(address: string): void; loaded(): void },
  ) {
    this.#left = { address, isLoaded: false }
  }

  follow(page: Session, id: string): void {
    page.on("Page.frameStartedNavigating", ({ frameId, url }) => {
      if (frameId === id && needsNoRequest(url) && !isStartPage(url)) this.depart(url)
    })
    page.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== id || isStartPage(frame.url)) return
      this.address = this.addresses.toProduct(`${frame.url}${frame.urlFragment ?? ""}`)
      this.#hasArrived = true
    })
    page.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === id) this.address = this.addresses.toProduct(url)
    })
    page.on("Page.loadEventFired", () => {
      if (!this.#hasArrived || this.isLoaded) return
      // Nothing leads back to the page that stood in the window before its first document.
      page.tell("Page.resetNavigationHistory")
      this.isLoaded = true
      this.on.loaded()
    })
    page.on("Page.frameStoppedLoading", ({ frameId }) => {
      // No new document came: a redirect was refused, or the answer was no page.
      if (frameId === id && !this.#hasArrived) Object.assign(this, this.#left)
    })
  }

  /** Told before the document's request goes on, so nobody can hear from the new document first. */
  depart(address: string): void {
    if (this.#hasArrived) this.#left = { address: this.address, isLoaded: this.isLoaded }
    this.address = address
    this.isLoaded = false
    this.#hasArrived = false
    this.on.navigating(address)
  }
}

/** Documents that the browser has at hand already: the guards, which decide about requests, never meet them. */
function needsNoRequest(url: string): boolean {
  return /^(data|blob|about):/.test(url)
}
