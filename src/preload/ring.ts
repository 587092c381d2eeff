import { type BridgeSettings, RING_WORKER } from "../shell/calls/bridge-settings"
import type { Exchange } from "../shell/calls/exchange"
import { type Notice, partsOf, RING_BYTES, RING_READY, Ring, SLOT_BYTES } from "../shell/calls/ring"

// Only a worker may read and write a page's private file as fast as the ring needs it.

type Start = Pick<BridgeSettings, "server" | "key"> & { document: string }
type Part = { memory: ArrayBuffer; length: number; of: number }
/** An array that has arrived, or the memory of a part that is on its way. */
type FromWorker = typeof RING_READY | Uint8Array | ArrayBuffer

/** How much memory waits for the next large array. */
const SPARE_PARTS = 8

/** Gives the page's exchange a ring, or leaves it as it is where the browser refuses the file. */
export function startRing(
  { server, key }: BridgeSettings,
  document: string,
  exchange: Pick<Exchange<never, never>, "bulk" | "carry">,
): void {
  const worker = new Worker(RING_WORKER)
  const spare: ArrayBuffer[] = []
  worker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
    if (data instanceof Uint8Array) exchange.carry(data)
    else if (data instanceof ArrayBuffer) spare.length < SPARE_PARTS && spare.push(data)
    else exchange.bulk = { send }
  }
  /** Copies into memory that comes back from the worker: to fill fresh memory takes four times as long. */
  function send(bytes: Uint8Array): void {
    for (const part of partsOf(bytes)) {
      const memory = spare.pop() ?? new ArrayBuffer(SLOT_BYTES)
      new Uint8Array(memory).set(part)
      worker.postMessage({ memory, length: part.length, of: bytes.length } satisfies Part, [memory])
    }
  }
  worker.postMessage({ server, key, document } satisfies Start)
}

/** What the worker does with its first message. */
export async function serveRing({ server, key, document }: Start): Promise<void> {
  const file = await openRingFile()
  const mark = crypto.getRandomValues(new Uint8Array(16))
  file.write(mark, { at: 0 })
  const query = new URLSearchParams({
    document,
    mark: [...mark].map((byte) => byte.toString(16).padStart(2, "0")).join(""),
  })
  const socket = new WebSocket(`ws://${server}/-/ring?${query}`, key)
  const ring = new Ring({
    side: "page",
    file: { read: (into, at) => file.read(into, { at }), write: (from, at) => file.write(from, { at }) },
    tell: (notice: Notice) => socket.send(JSON.stringify(notice)),
    room: (size) => new Uint8Array(size),
    deliver: (bytes) => postMessage(bytes, { transfer: [bytes.buffer] }),
    fail: () => socket.close(),
  })
  socket.onclose = () => close()
  socket.onmessage = ({ data }: MessageEvent<string>) => {
    if (data !== RING_READY) return ring.hear(JSON.parse(data))
    self.onmessage = async ({ data: { memory, length, of } }: MessageEvent<Part>) => {
      await ring.sendPart(new Uint8Array(memory, 0, length), of)
      postMessage(memory, { transfer: [memory] })
    }
    postMessage(RING_READY)
  }
}

interface SyncFile {
  read(into: Uint8Array, options: { at: number }): number
  write(from: Uint8Array, options: { at: number }): number
}

async function openRingFile(): Promise<SyncFile> {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle("ring", { create: true })
  const handle = await navigator.locks.request("ring", async () => {
    // Documents that are gone left their files; one that is in use can't be removed.
    for await (const name of folder.keys()) await folder.removeEntry(name).catch(() => {})
    const file = await folder.getFileHandle(crypto.randomUUID(), { create: true })
    return await (file as unknown as { createSyncAccessHandle(): Promise<SyncFile> }).createSyncAccessHandle()
  })
  // Filled at once, so that a full disk shows now and not in the middle of a call.
  if (handle.write(new Uint8Array(RING_BYTES), { at: 0 }) < RING_BYTES) throw new Error("The disk is full.")
  return handle
}
