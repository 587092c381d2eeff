import { constants, ReadStream } from "node:fs"
import { type FileHandle, open, readlink, realpath } from "node:fs/promises"
import { extname, isAbsolute, normalize } from "node:path"
import { Readable } from "node:stream"
import { isEndlessDrawing } from "../../../shared/media/endless-drawing"
import type { SchemeAnswer, SchemeRequest, Schemes } from "../../../shell/shell"
import { ifUnreadable } from "../../files/if-missing"
import { insideRoot } from "../../files/paths"
import { DRAWING_MAX } from "../drawing"
import { ffmpeg } from "../ffmpeg"
import { pictureAt } from "../frames/picture-input"
import { servedTypeOf } from "../media-types"
import { probe } from "../probe"

// The app's windows load media as `pelmor-media://file/<path>`, the path encoded as one part. Project code can name any
// path there, so what is no media is only served from the folders that are the app's own.

const MEDIA_SCHEME = "pelmor-media"

interface MediaAccess {
  /** The folders whose every file may be served. */
  roots(): readonly string[]
  /** The origins of the app's own pages. */
  origins: readonly string[]
}

export function installMediaProtocol(schemes: Schemes, access: MediaAccess): void {
  schemes.serve(MEDIA_SCHEME, (request) => serveMedia(request, access))
}

export function serveMedia(request: SchemeRequest, access: MediaAccess): Promise<SchemeAnswer> {
  return answer(request, access).catch(() => refusal(404, "Not found"))
}

async function answer(request: SchemeRequest, access: MediaAccess): Promise<SchemeAnswer> {
  const path = pathOf(request.address)
  if (!path || !(await mayServe(path, access))) return refusal(403, "Forbidden")
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK)
  let answer: SchemeAnswer | undefined
  try {
    answer = await answerWith(file, path, request, access)
    return answer
  } finally {
    // A stream closes it by itself.
    if (!(answer?.body instanceof ReadStream)) await file.close()
  }
}

/** What is judged is what was opened: another file may lie at the path by now. */
async function answerWith(
  file: FileHandle,
  path: string,
  request: SchemeRequest,
  access: MediaAccess,
): Promise<SchemeAnswer> {
  // What a link leads to is judged again: a linked "clip.mp4" can't stand in for a key file.
  if (!(await mayServe(await placeOf(file, path), access))) return refusal(403, "Forbidden")
  const found = await file.stat()
  if (!found.isFile()) return refusal(404, "Not found")
  const { size } = found
  const type = servedTypeOf(path)
  if (type === "image/tiff") return drawing(path, request, access)
  if (type === "image/svg+xml" && (size > DRAWING_MAX || isEndlessDrawing(await file.readFile("utf8")))) {
    return refusal(403, "It shows more than can be drawn")
  }

  const { origin = "", range } = request.headers
  const headers: Record<string, string> = {
    "content-type": type ?? "application/octet-stream",
    "accept-ranges": "bytes",
    "cache-control": "no-cache",
    ...readableFor(origin, access),
  }
  const part = readRange(range, size)
  if (part && part.start > part.end) {
    return refusal(416, "Range not satisfiable", { ...headers, "content-range": `bytes */${size}` })
  }
  const { start, end } = part ?? { start: 0, end: size - 1 }
  return {
    status: part ? 206 : 200,
    headers: {
      ...headers,
      "content-length": String(end - start + 1),
      ...(part && { "content-range": `bytes ${start}-${end}/${size}` }),
    },
    body: size === 0 || request.method === "HEAD" ? null : file.createReadStream({ start, end }),
  }
}

/** Where an open file lies. */
async function placeOf(file: FileHandle, path: string): Promise<string> {
  if (process.platform !== "linux") return realpath(path)
  // One that was replaced meanwhile has this behind its name.
  return (await readlink(`/proc/self/fd/${file.fd}`)).replace(/ \(deleted\)$/, "")
}

const readableFor = (origin: string, { origins }: MediaAccess): Record<string, string> =>
  origins.includes(origin) ? { "access-control-allow-origin": origin, vary: "Origin" } : {}

/** Browsers don't read this kind of picture, so they get another one of it. */
async function drawing(file: string, { headers }: SchemeRequest, access: MediaAccess): Promise<SchemeAnswer> {
  const { args, filters } = await pictureAt(file, 0)
  const png = ["-frames:v", "1", "-pix_fmt", "rgba", "-c:v", "png", "-compression_level", "1", "-f", "image2pipe"]
  return {
    status: 200,
    headers: { "content-type": "image/png", "cache-control": "no-cache", ...readableFor(headers.origin ?? "", access) },
    body: Readable.from([await ffmpeg(["-xerror", ...args, "-vf", filters.join(","), ...png, "pipe:1"])]),
  }
}

function pathOf(address: string): string | undefined {
  try {
    const { protocol, host, pathname } = new URL(address)
    const path = decodeURIComponent(pathname.slice(1))
    return protocol === `${MEDIA_SCHEME}:` && host === "file" && isAbsolute(path) ? normalize(path) : undefined
  } catch {
    return undefined
  }
}

async function mayServe(path: string, access: MediaAccess): Promise<boolean> {
  if (servedTypeOf(path)) return true
  const inside = await Promise.all(access.roots().map((root) => insideRoot(root, path)))
  return inside.includes(true) || isLottie(path)
}

/** Of a Lottie file the name says nothing: it ends as settings and keys do. */
const isLottie = async (path: string) =>
  extname(path).toLowerCase() === ".json" && (await probe(path).catch(ifUnreadable(undefined)))?.type === "lottie"

/** Both ends included; "bytes=-5" are the last five. Nothing for a request of the whole file. */
function readRange(header = "", size: number): { start: number; end: number } | undefined {
  const [asked, from = "", to = ""] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (!asked) return undefined
  if (from === "" && to !== "") return { start: Math.max(0, size - Number(to)), end: size - 1 }
  return { start: Number(from), end: to === "" ? size - 1 : Math.min(Number(to), size - 1) }
}

function refusal(status: number, body: string, headers: Record<string, string> = {}): SchemeAnswer {
  return { status, headers: { ...headers, "content-type": "text/plain" }, body }
}
