import type { Caller, Page } from "../../../shell/shell"
import { FrameReader, type FrameRequest } from "./frame-reader"

// Exports and segmentation runs in the hidden worker read their clips' frames here, each clip under a key of its own:
// the job's id, then the clip's, with ":" between.

const readers = new Map<string, { reader: FrameReader; owner: Page }>()
const watched = new WeakSet<Page>()

export interface FrameReply {
  width: number
  height: number
  /** Red, green, blue and opacity of each pixel. */
  data: Uint8Array
}

/** Each reader belongs to the page that asked for it first. */
export const frameHandlers = {
  "media:frame": ({ page }: Caller, key: string, request: FrameRequest) => readFrame(page, key, request),
  "media:frames-close": (_caller: Caller, prefix: string) => closeReaders(prefix),
}

async function readFrame(owner: Page, key: string, request: FrameRequest): Promise<FrameReply | null> {
  const { reader } = readers.get(key) ?? openReader(owner, key)
  const data = await reader.read(request)
  return data && { width: request.width, height: request.height, data }
}

function openReader(owner: Page, key: string) {
  const opened = { reader: new FrameReader(), owner }
  readers.set(key, opened)
  if (!watched.has(owner)) {
    watched.add(owner)
    for (const event of ["closed", "crashed", "navigating"] as const) {
      owner.on(event, () => close((_key, reader) => reader.owner === owner))
    }
  }
  return opened
}

/** Closes the reader of that key and those below it: "job:1" takes "job:1:back" along, but never "job:12". */
export function closeReaders(prefix: string): void {
  const below = prefix.endsWith(":") ? prefix : `${prefix}:`
  close((key) => key === prefix || key.startsWith(below))
}

function close(isDone: (key: string, opened: { owner: Page }) => boolean): void {
  for (const [key, opened] of readers) {
    if (!isDone(key, opened)) continue
    readers.delete(key)
    opened.reader.close()
  }
}

/** How many readers there are whose keys begin with this text. */
export function openReaders(prefix = ""): number {
  return [...readers.keys()].filter((key) => key.startsWith(prefix)).length
}

/** What all readers hold: decoded bytes, and the process ids of their ffmpegs. */
export function readersHeld(): { bytes: number; pids: number[] } {
  const all = [...readers.values()].map(({ reader }) => reader)
  return {
    bytes: all.reduce((sum, { waiting }) => sum + waiting, 0),
    pids: all.flatMap(({ pid }) => pid ?? []),
  }
}
