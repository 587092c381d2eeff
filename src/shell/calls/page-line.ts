import type { WebSocket } from "ws"
import type { Page } from "../shell"
import type { CallTable } from "./call-table"
import { errorFields } from "./copies"
import { Exchange, type FromMain, type FromPage } from "./exchange"
import { type Notice, RING_READY, Ring } from "./ring"
import { openMarkedFile, ringFile } from "./ring-file"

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

interface OpenDocument {
  id: string
  address: string
  socket: WebSocket
  exchange: Exchange<FromMain, FromPage>
}

export interface PageLineOptions {
  page: Page
  ends: LineEnds
  calls: CallTable
  /** Where the page's script keeps the files whose path it asks for. */
  holder: string
  script: string
  closed(): void
}

/** One window's line. Each document that loads in the window opens it anew, and what belonged to the last is gone. */
export class PageLine implements Line {
  #document?: OpenDocument
  /** What was sent while a document loads; none when no document is on its way. */
  #early?: FromMain[]
  readonly #unhook: () => void

  constructor(private readonly options: PageLineOptions) {
    this.#unhook = options.page.on("navigating", () => {
      this.#early ??= []
    })
  }

  get script(): string {
    return this.options.script
  }

  send(channel: string, values: unknown[]): void {
    const event = { event: channel, values }
    if (this.#document) this.#document.exchange.post(event)
    else this.#early?.push(event)
  }

  close(): void {
    this.#unhook()
    this.#early = undefined
    this.#document?.socket.terminate()
    this.options.closed()
  }

  /** A document has loaded far enough to talk. */
  open(socket: WebSocket, id: string, address: string): void {
    this.#document?.socket.terminate()
    const exchange: OpenDocument["exchange"] = new Exchange({
      socket,
      hear: (message) => this.#hear(document, message),
    })
    const document: OpenDocument = { id, address, socket, exchange }
    this.#document = document
    socket.binaryType = "arraybuffer"
    socket.on("message", (data, isBinary) => exchange.receive(isBinary ? (data as ArrayBuffer) : String(data)))
    socket.on("close", () => {
      if (this.#document === document) this.#document = undefined
    })
    for (const event of this.#early ?? []) exchange.post(event)
    this.#early = undefined
  }

  /** The document has a file ready for large arrays. Without it they stay on the socket. */
  async openRing(socket: WebSocket, id: string, mark: string): Promise<void> {
    const file = await openMarkedFile(this.options.ends.profile, Buffer.from(mark, "hex"))
    const document = this.#document
    if (!file || document?.id !== id || socket.readyState !== socket.OPEN) {
      socket.terminate()
      await file?.close()
      return
    }
    const tell = (notice: Notice) => socket.send(JSON.stringify(notice))
    const fail = () => socket.terminate()
    const ring = new Ring({
      side: "main",
      file: ringFile(file),
      tell,
      fail,
      room: (size) => this.options.calls.memory.take(size),
      deliver: (bytes) => document.exchange.carry(bytes),
    })
    socket.on("message", (notice) => ring.hear(JSON.parse(String(notice))))
    // Arrays on their way are lost with the ring, so each end takes the other along.
    document.socket.on("close", () => socket.terminate())
    socket.on("close", () => {
      document.socket.terminate()
      void file.close()
    })
    socket.send(RING_READY)
    document.exchange.bulk = ring
  }

  #hear({ address, exchange }: OpenDocument, message: FromPage): void {
    const { page, ends, calls, holder } = this.options
    const caller = { page, isMainFrame: true, address }
    if ("send" in message) {
      void calls.tell(caller, message.send, message.values)
    } else if ("locate" in message) {
      void answer(exchange, message.locate, ends.filePaths(holder, message.key))
    } else {
      void answer(exchange, message.call, calls.answer(caller, message.channel, message.values))
    }
  }
}

async function answer(exchange: OpenDocument["exchange"], call: number, outcome: Promise<unknown>): Promise<void> {
  try {
    exchange.post({ answer: call, value: await outcome })
  } catch (error) {
    exchange.post({ failure: call, error: errorFields(error) })
  }
}
