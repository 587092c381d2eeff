/*
 * Carries a page's calls, one-way messages and file path requests over one WebSocket, and brings
 * answers and events back. A call gets a number and waits in a map until an answer or a failure
 * with that number takes it out. Events run one after another on a promise chain. When the socket
 * closes, waiting calls fail and so do later ones; nothing connects again.
 */
import type { BridgeSettings } from "../shell/calls/bridge-settings"
import { type ErrorFields, errorFrom } from "../shell/calls/copies"
import { Exchange, type FromMain, type FromPage } from "../shell/calls/exchange"
import { startRing } from "./ring"

const LOST = "Pelmor no longer answers this window. Close the window and open it again."

interface Call {
  resolve(value: unknown): void
  reject(error: Error): void
}

/**
 * One batch: `paths` resolves in the order of `files`, so a file's index finds its path.
 */
interface Asked {
  files: File[]
  paths: Promise<string[]>
}

type Listener = (...values: never[]) => void

/** The page's end of the window's line. It lasts as long as the document. */
export class PageEnd {
  readonly #exchange: Exchange<FromPage, FromMain>
  readonly #calls = new Map<number, Call>()
  /**
   * Each listener is wrapped in an object of its own, so a function registered twice is heard
   * twice and each removal ends just one registration.
   */
  readonly #listeners = new Map<string, Set<{ hear: Listener }>>()
  /** The first events wait until the page's scripts have run and can listen. */
  #events = new Promise<void>((ready) => addEventListener("DOMContentLoaded", () => setTimeout(ready)))
  /** Files whose paths are asked for; the main process finds them under the holder's name. */
  readonly #files: Record<string, File[]> = {}
  /** Those that are asked for just now. */
  #asked: Asked | undefined
  #lastCall = 0
  #isLost = false

  constructor(settings: BridgeSettings) {
    // The property can be neither replaced nor enumerated, but its object stays open to change, as
    // batches come and go in it.
    Object.defineProperty(globalThis, settings.holder, { value: this.#files })
    const document = crypto.randomUUID()
    const query = new URLSearchParams({ document, address: location.href })
    const socket = new WebSocket(`ws://${settings.server}/-/line?${query}`, settings.key)
    const early: (string | Uint8Array<ArrayBuffer>)[] = []
    this.#exchange = new Exchange({
      socket: {
        // A socket that is still connecting throws on `send`, so frames wait in `early` and leave
        // in order once it opens. Binary frames are copied, so a later change to their buffer
        // can't alter what waits.
        send(frame) {
          if (socket.readyState !== WebSocket.CONNECTING) socket.send(frame)
          else early.push(typeof frame === "string" ? frame : frame.slice())
        },
      },
      hear: (message) => this.#hear(message),
    })
    socket.binaryType = "arraybuffer"
    socket.onopen = () => early.forEach((frame) => void socket.send(frame))
    socket.onmessage = ({ data }) => this.#exchange.receive(data)
    socket.onclose = () => this.#lose()
    // Large arrays come when people work, so the ring waits until the page stands.
    addEventListener("load", () => {
      requestIdleCallback(() => startRing(settings, document, this.#exchange), { timeout: 1000 })
    })
  }

  call(channel: string, values: unknown[]): Promise<unknown> {
    return this.#ask((call) => ({ call, channel, values }))
  }

  send(channel: string, values: unknown[]): void {
    this.#exchange.post({ send: channel, values })
  }

  on(event: string, hear: Listener): () => void {
    const listeners = this.#listeners.get(event) ?? new Set()
    const listener = { hear }
    this.#listeners.set(event, listeners.add(listener))
    return () => void listeners.delete(listener)
  }

  /** The browser tells a file's path only to the main process. Files that are asked for together go there together. */
  async pathOf(file: File): Promise<string> {
    // The first file opens a batch and others asked for in the same run join it: two files get
    // places 0 and 1 and share one call.
    this.#asked ??= this.#locateSoon()
    const { files, paths } = this.#asked
    const place = files.push(file) - 1
    return (await paths)[place]!
  }

  #locateSoon(): Asked {
    const files: File[] = []
    const key = crypto.randomUUID()
    const locate = async () => {
      // Closes the batch before it is sent. A file that joined later would have no path in the
      // answer.
      this.#asked = undefined
      this.#files[key] = files
      try {
        return (await this.#ask((locate) => ({ locate, key }))) as string[]
      } finally {
        delete this.#files[key]
      }
    }
    // Starting in a microtask lets more files join, and lets `pathOf` store the batch before
    // `locate` clears it.
    return { files, paths: Promise.resolve().then(locate) }
  }

  async #ask(message: (call: number) => FromPage): Promise<unknown> {
    if (this.#isLost) throw new Error(LOST)
    const call = ++this.#lastCall
    this.#exchange.post(message(call))
    return await new Promise((resolve, reject) => this.#calls.set(call, { resolve, reject }))
  }

  #hear(message: FromMain): void {
    if ("event" in message) {
      // Events keep their order, but answers don't queue here, so an answer can overtake an event
      // that came before it.
      this.#events = this.#events.then(() => this.#tell(message.event, message.values as never[]))
    } else if ("answer" in message) {
      this.#take(message.answer)?.resolve(message.value)
    } else {
      this.#take(message.failure)?.reject(errorFrom(message.error as ErrorFields))
    }
  }

  /**
   * Taking a call out settles it once; an unknown number is ignored.
   */
  #take(id: number): Call | undefined {
    const call = this.#calls.get(id)
    this.#calls.delete(id)
    return call
  }

  #tell(event: string, values: never[]): void {
    // Works on a copy, so listeners that come or go meanwhile don't change this round. Errors are
    // caught one by one: a throw would reject the chain and stop all later events.
    for (const { hear } of [...(this.#listeners.get(event) ?? [])]) {
      try {
        hear(...values)
      } catch (error) {
        reportError(error)
      }
    }
  }

  #lose(): void {
    this.#isLost = true
    for (const { reject } of this.#calls.values()) reject(new Error(LOST))
    this.#calls.clear()
  }
}
