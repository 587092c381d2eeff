import { readFile } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { CallTable } from "../calls/call-table"
import type { Line, LineEnds } from "../calls/page-line"
import type { Calls, Page, Schemes } from "../shell"
import { AddressBook, type Addresses, PAGE_ORIGIN } from "./addresses"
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
