import { readFile } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { CallTable } from "../calls/call-table"
import type { Calls, Page, Schemes } from "../shell"
import { AddressBook, PAGE_ORIGIN } from "./addresses"
import { Answers } from "./answers"
import { Sockets } from "./sockets"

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
  /** The product's name for an address that the browser reports, also where it stands in a console line. */
  toProduct(text: string): string
  /** The browser's switches that lead the app's host names to this server. */
  readonly switches: string[]
  /** Where a window can begin before it is known what it shows: its browser waits there. */
  readonly waiting: string
  /** Sends whoever waits on to one of the product's addresses. */
  sendOn(address: string): void
  /** What a browser has to have before it asks for the app's page. */
  readonly cookie: Cookie
}

export interface Cookie {
  url: string
  name: string
  value: string
  httpOnly: boolean
  sameSite: "Strict"
}

/** What the line needs of the browser that shows the page. */
export interface LineEnds {
  /** The browser's profile folder, where the page's private files lie. */
  profile: string
  /** The paths of the file objects that the page holds under a key of `globalThis[<holder>]`, in their order. */
  filePaths(holder: string, key: string): Promise<string[]>
}

export interface Line {
  /** Runs in every new document of the window before the page's own scripts; does nothing outside the main frame. */
  readonly script: string
  send(channel: string, values: unknown[]): void
  close(): void
}

export interface LoopbackOptions {
  /** The app's page, among the files that it is built of. */
  indexFile: string
  /** The window bridge, built as one script. */
  bridge: string
  /** The address of a development server that serves the page in place of its files. */
  devUrl?: string
}

export function createLoopback({ indexFile, bridge, devUrl }: LoopbackOptions): Loopback {
  const pageOrigin = devUrl ? new URL(devUrl).origin : PAGE_ORIGIN
  const addresses = new AddressBook(indexFile)
  const answers = new Answers({ addresses, pageOrigin, bridge })
  const calls = new CallTable()
  const sockets = new Sockets({ addresses, pageOrigin, calls })
  const server = createServer((request, response) => {
    answers.respond(request, response).catch(() => response.destroy())
  })
  server.on("upgrade", (request, socket, head) => sockets.upgrade(request, socket, head))
  return {
    calls,
    schemes: answers,
    addresses,
    async start() {
      sockets.bridge = await readFile(bridge, "utf8")
      await new Promise<void>((listening, failed) => {
        server.once("error", failed).listen(0, "127.0.0.1", listening)
      })
      addresses.port = (server.address() as AddressInfo).port
    },
    async stop() {
      sockets.close()
      server.close()
      server.closeAllConnections()
    },
    connect: (page, window) => sockets.connect(page, window),
  }
}
