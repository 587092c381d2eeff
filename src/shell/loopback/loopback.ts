import type { Calls, Page, Schemes } from "../shell"

// The loopback server stands between the browser, which knows only web addresses, and the product, which never
// sees one. It serves the app's page and the schemes, and carries the calls of the windows' pages.

export interface Loopback {
  readonly calls: Calls
  readonly schemes: Schemes
  readonly addresses: Addresses
  /** Listens; addresses and lines work from here on. */
  start(): Promise<void>
  stop(): Promise<void>
  /** Opens the one line between a window's page and the main process. */
  connect(page: Page, window: LineEnds): Line
}

export interface Addresses {
  /** Where the browser finds one of the product's addresses; others (`data:`, `https:`) stay as they are. */
  toBrowser(address: string): string
  /** The product's name for an address that the browser reports. */
  toProduct(address: string): string
  /** The browser's switches that lead the app's host names to this server. */
  readonly switches: string[]
}

/** What the line needs of the browser that shows the page. */
export interface LineEnds {
  /** The browser's profile folder, where the page's private files lie. */
  profile: string
  /** The path of a file object that the page holds under a key of `globalThis[<holder>]`. */
  filePath(holder: string, key: string): Promise<string>
}

export interface Line {
  /** Runs in every new document of the window before the page's own scripts; does nothing outside the main frame. */
  readonly script: string
  send(channel: string, values: unknown[]): void
  close(): void
}
