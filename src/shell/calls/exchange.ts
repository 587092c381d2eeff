import { type Copy, copyIn, copyOut } from "./copies"

// What a page and the main process say to each other on one socket. Both ends are of this kind. Messages arrive in the
// order in which they were posted, however their byte arrays travel.

export type FromPage =
  | { call: number; channel: string; values: unknown[] }
  | { send: string; values: unknown[] }
  | { locate: number; key: string }

export type FromMain =
  { answer: number; value: unknown } | { failure: number; error: unknown } | { event: string; values: unknown[] }

/** From here on an array is faster in the ring than on the socket, and so is the text of many records. */
const LARGE_BYTES = 64 << 10

export interface ExchangeEnd<Heard> {
  socket: { send(frame: string | Uint8Array<ArrayBuffer>): void }
  hear(message: Heard): void
}

export class Exchange<Posted, Heard> {
  /** Carries large arrays, once the ring is there. */
  bulk?: { send(bytes: Uint8Array): void }

  #inbox = Promise.resolve()
  #beside: Uint8Array[] = []
  #carried: Uint8Array[] = []
  #arrived?: () => void

  constructor(private readonly end: ExchangeEnd<Heard>) {}

  /**
   * The text says how many arrays come by the ring; without one they go ahead of it on the socket. A long text is the last
   * of them itself: the socket would take it bit by bit, between all else that the page does.
   */
  post(message: Posted): void {
    const { text, arrays } = copyOut(message)
    const isLong = this.bulk !== undefined && text.length >= LARGE_BYTES
    if (isLong) arrays.push(new TextEncoder().encode(text))
    const bulk = arrays.some((bytes) => bytes.length >= LARGE_BYTES) ? this.bulk : undefined
    for (const bytes of arrays) (bulk ?? this.end.socket).send(bytes as Uint8Array<ArrayBuffer>)
    this.end.socket.send(`${bulk ? arrays.length : 0}${isLong ? "" : text}`)
  }

  receive(frame: string | ArrayBuffer): void {
    if (typeof frame !== "string") return void this.#beside.push(new Uint8Array(frame))
    const count = Number.parseInt(frame, 10)
    const text = frame.slice(String(count).length)
    const beside = this.#beside
    this.#beside = []
    this.#inbox = this.#inbox.then(async () => {
      const arrays = count > 0 ? await this.#take(count) : beside
      const copy: Copy = { text: text || new TextDecoder().decode(arrays.pop()), arrays }
      this.end.hear(copyIn(copy) as Heard)
    })
  }

  /** An array has come by the ring. */
  carry(bytes: Uint8Array): void {
    this.#carried.push(bytes)
    this.#arrived?.()
  }

  async #take(count: number): Promise<Uint8Array[]> {
    while (this.#carried.length < count) {
      await new Promise<void>((arrived) => {
        this.#arrived = arrived
      })
    }
    return this.#carried.splice(0, count)
  }
}
