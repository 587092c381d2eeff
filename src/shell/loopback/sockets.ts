import type { IncomingMessage } from "node:http"
import type { Duplex } from "node:stream"
import type { WebSocketServer } from "ws"
import type { BridgeSettings } from "../calls/bridge-settings"
import type { CallTable } from "../calls/call-table"
import { type Line, type LineEnds, PageLine } from "../calls/page-line"
import type { Page } from "../shell"
import { type AddressBook, PAGE_HOST } from "./addresses"
import { isSame, newKey } from "./keys"

export interface SocketsOptions {
  addresses: AddressBook
  pageOrigin: string
  calls: CallTable
}

/** The sockets of the windows' pages. Each presents the key that only its window's main frame was given. */
export class Sockets {
  /** The built window bridge; needed before the first window. */
  bridge = ""

  readonly #lines = new Map<string, PageLine>()
  #server?: Promise<WebSocketServer>

  constructor(private readonly options: SocketsOptions) {}

  connect(page: Page, ends: LineEnds): Line {
    // The library loads while the browser starts.
    this.#server ??= import("ws").then(({ WebSocketServer }) => new WebSocketServer({ noServer: true, maxPayload: 0 }))
    const { addresses, calls } = this.options
    const key = newKey()
    const holder = `pelmorFiles${newKey()}`
    const settings = {
      platform: process.platform,
      server: PAGE_HOST,
      key,
      holder,
      schemeDomains: addresses.schemeDomains,
    }
    const closed = () => void this.#lines.delete(key)
    const line = new PageLine({ page, ends, calls, holder, script: this.#script(settings), closed })
    this.#lines.set(key, line)
    return line
  }

  /** Takes a socket that a page opens, or ends it. */
  async upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    // A socket that breaks closes, which is all that matters here.
    socket.on("error", () => {})
    const { host, origin, "sec-websocket-protocol": key = "" } = request.headers
    const line = [...this.#lines].find(([known]) => isSame(key, known))?.[1]
    if (!line || host !== PAGE_HOST || origin !== this.options.pageOrigin) {
      socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n")
      return
    }
    const query = new URL(request.url!, this.options.pageOrigin).searchParams
    const [id, address, mark] = [query.get("document")!, query.get("address"), query.get("mark")]
    const server = await this.#server!
    server.handleUpgrade(request, socket, head, (opened) => {
      opened.on("error", () => {})
      if (address) line.open(opened, id, this.options.addresses.toProduct(address))
      else if (mark) void line.openRing(opened, id, mark)
    })
  }

  close(): void {
    for (const line of this.#lines.values()) line.close()
  }

  /** Frames get the script too, so it first makes sure that it stands in the app's page itself. */
  #script(settings: BridgeSettings): string {
    const { pageOrigin } = this.options
    return `if (window === top && origin === ${JSON.stringify(pageOrigin)}) {
const bridgeSettings = ${JSON.stringify(settings)}
${this.bridge}
}`
  }
}
