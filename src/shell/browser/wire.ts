import type { Readable, Writable } from "node:stream"
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping"

// The browser's debugging protocol over its pipe: JSON messages that each end in a zero byte. The browser itself
// and every page and frame that it runs in a process of its own have a session each.

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Message = {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}
type Answer = { sessionId: string | undefined; resolve: (result: never) => void; reject: (error: Error) => void }

const ENDED = "The browser has ended."

export class Wire {
  readonly browser = new Session(this)
  readonly #sessions = new Map<string | undefined, Session>([[undefined, this.browser]])
  readonly #answers = new Map<number, Answer>()
  #lastId = 0
  #part: Buffer[] = []
  #isCut = false

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
  ) {
    fromBrowser.on("data", (bytes: Buffer) => this.#read(bytes))
    fromBrowser.on("close", () => this.#cut())
    fromBrowser.on("error", () => this.#cut())
    toBrowser.on("error", () => this.#cut())
  }

  session(id: string): Session {
    const session = this.#sessions.get(id) ?? new Session(this, id)
    this.#sessions.set(id, session)
    return session
  }

  send(sessionId: string | undefined, method: string, params: unknown): Promise<never> {
    if (this.#isCut) return Promise.reject(new Error(ENDED))
    const id = ++this.#lastId
    this.toBrowser.write(`${JSON.stringify({ id, sessionId, method, params })}\0`)
    return new Promise((resolve, reject) => this.#answers.set(id, { sessionId, resolve, reject }))
  }

  #read(bytes: Buffer): void {
    let from = 0
    for (let end = bytes.indexOf(0); end >= 0; end = bytes.indexOf(0, from)) {
      this.#part.push(bytes.subarray(from, end))
      const text = Buffer.concat(this.#part).toString()
      this.#part = []
      from = end + 1
      this.#hear(JSON.parse(text))
    }
    if (from < bytes.length) this.#part.push(bytes.subarray(from))
  }

  #hear({ id, sessionId, method, params, result, error }: Message): void {
    if (method) {
      this.#sessions.get(sessionId)?.hear(method, params)
      if (method === "Target.detachedFromTarget") this.#end((params as { sessionId: string }).sessionId)
      return
    }
    const answer = this.#answers.get(id!)
    this.#answers.delete(id!)
    if (error) answer?.reject(new Error(error.message))
    else answer?.resolve(result as never)
  }

  /** The browser answers nothing more in a session that has ended. */
  #end(sessionId: string): void {
    this.#sessions.delete(sessionId)
    for (const [id, answer] of this.#answers) {
      if (answer.sessionId !== sessionId) continue
      this.#answers.delete(id)
      answer.reject(new Error("The window has closed."))
    }
  }

  #cut(): void {
    this.#isCut = true
    for (const { reject } of this.#answers.values()) reject(new Error(ENDED))
    this.#answers.clear()
  }
}

export class Session {
  readonly #listeners = new Map<string, ((detail: never) => void)[]>()

  constructor(
    private readonly wire: Wire,
    private readonly id?: string,
  ) {}

  /** The session of a frame or page that the browser attached to this one. */
  attached(sessionId: string): Session {
    return this.wire.session(sessionId)
  }

  ask<C extends keyof Commands>(method: C, ...[params]: Commands[C]["paramsType"]): Promise<Commands[C]["returnType"]> {
    return this.wire.send(this.id, method, params)
  }

  /** For what needs no answer: it fails only where its page is gone, and then nobody misses it. */
  tell<C extends keyof Commands>(method: C, ...[params]: Commands[C]["paramsType"]): void {
    this.wire.send(this.id, method, params).catch(() => {})
  }

  on<E extends keyof Events>(event: E, listener: (detail: Events[E][0]) => void): void {
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener])
  }

  hear(event: string, detail: unknown): void {
    for (const listener of this.#listeners.get(event) ?? []) {
      try {
        listener(detail as never)
      } catch (error) {
        // A faulty listener must not swallow the messages that came in the same piece of the pipe.
        queueMicrotask(() => {
          throw error
        })
      }
    }
  }
}
