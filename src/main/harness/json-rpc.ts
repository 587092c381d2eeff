/*
 * Matches calls with their answers over a text connection: the owner supplies a function that
 * writes lines and passes incoming ones to `handle`. `request` keeps a pending call under a new id
 * until `#settle` finds the answer to it, while requests from the other side go to `onRequest` and
 * are answered under their own id. `end` fails whatever is still pending, and nothing is written
 * after it.
 */
import { isRecord } from "../../shared/is-record"
import { within } from "../../shared/within"

const METHOD_NOT_FOUND = -32601
const INTERNAL_ERROR = -32603

/** An error that one side of the connection answered with. */
export class RpcError extends Error {
  override readonly name = "RpcError"

  constructor(
    readonly code: number,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
  }
}

export const unknownMethod = (sentence: string) => new RpcError(METHOD_NOT_FOUND, sentence)

interface Call {
  succeed(result: unknown): void
  fail(error: Error): void
}

/** JSON-RPC 2.0 in both directions, one message a line. */
export class JsonRpcPeer {
  onNotification: (method: string, params: unknown) => void = () => {}
  /**
   * May return a value or a promise. What it throws goes back as an error, with its own code only
   * if it is an `RpcError`.
   */
  onRequest: (method: string, params: unknown) => unknown = (method) => {
    throw unknownMethod(`Method not found: ${method}`)
  }
  onClose: (code?: number) => void = () => {}

  readonly #write: (line: string) => void
  /**
   * Holds only calls made from this side. Ids are compared as they come, so an answer with id
   * `"1"` doesn't settle call `1`.
   */
  readonly #calls = new Map<unknown, Call>()
  #lastId = 0
  #closed = false

  constructor(write: (line: string) => void) {
    this.#write = write
  }

  get closed(): boolean {
    return this.#closed
  }

  /** Gives the answer's result; 0 ms is no limit. */
  request(method: string, params: object = {}, timeoutMs = 0): Promise<unknown> {
    if (this.#closed) return Promise.reject(new Error(`Cannot call ${method}: the connection is closed.`))
    const id = ++this.#lastId
    // Registered before sending, so that even an answer that arrives during the write finds its
    // call.
    const answer = new Promise((succeed, fail) => this.#calls.set(id, { succeed, fail }))
    this.#send({ id, method, params })
    if (timeoutMs === 0) return answer
    return within(timeoutMs, answer, () => {
      // An answer that comes after the limit then finds no call and is dropped.
      this.#calls.delete(id)
      throw new Error(`${method} got no answer within ${timeoutMs / 1000} s.`)
    })
  }

  notify(method: string, params: object = {}): void {
    if (!this.#closed) this.#send({ method, params })
  }

  /** Takes one incoming line. */
  handle(line: string): void {
    let message: unknown
    try {
      message = JSON.parse(line)
    } catch {
      // A line that is no JSON is skipped and doesn't end the connection.
      return
    }
    if (!isRecord(message)) return
    const { id, method, params } = message
    if (typeof method !== "string") this.#settle(message)
    else if (id === undefined || id === null) this.onNotification(method, params)
    else void this.#answer(id, method, params)
  }

  /** Ends the connection, with the exit code of the program at the other end if it had one. */
  end(code?: number): void {
    if (this.#closed) return
    // Set first, so that a `request` made from `onClose` is rejected instead of waiting forever.
    this.#closed = true
    const sentence = code === undefined ? "The process exited." : `The process exited with code ${code}.`
    for (const { fail } of this.#calls.values()) fail(new Error(sentence))
    this.#calls.clear()
    this.onClose(code)
  }

  #settle({ id, result, error }: Record<string, unknown>): void {
    const call = this.#calls.get(id)
    if (!call) return
    this.#calls.delete(id)
    if (error === undefined || error === null) call.succeed(result)
    else {
      // An error that is no object becomes the message: `"busy"` gives code -32603 and the text
      // `busy`.
      const { code, message, data } = isRecord(error) ? error : { message: error }
      call.fail(new RpcError(typeof code === "number" ? code : INTERNAL_ERROR, String(message ?? ""), data))
    }
  }

  /** A slow answer holds up nothing: each leaves when it is there. */
  async #answer(id: unknown, method: string, params: unknown): Promise<void> {
    try {
      // JSON leaves out an undefined `result`, which would make the answer invalid, so undefined
      // and null become `{}`; `0` and `false` stay.
      this.#send({ id, result: (await this.onRequest(method, params)) ?? {} })
    } catch (error) {
      const { code, data } = error instanceof RpcError ? error : { code: INTERNAL_ERROR, data: undefined }
      const message = error instanceof Error ? error.message : String(error)
      this.#send({ id, error: { code, message, data } })
    }
  }

  #send(message: object): void {
    if (!this.#closed) this.#write(JSON.stringify({ jsonrpc: "2.0", ...message }))
  }
}
