import { basename } from "node:path"
import pLimit from "p-limit"
import { Failure } from "../../../shared/failure"
import { ffmpeg } from "../ffmpeg"
import { keyFrames } from "./key-frames"
import { framesAt, HOLD_LAST_FRAME, pictureAt } from "./picture-input"

interface GrabOptions {
  /** The picture is made to fit inside, never enlarged. */
  maxWidth?: number
  maxHeight?: number
  /** The picture fills exactly this size; what stands out is cut off. */
  cover?: { width: number; height: number }
  signal?: AbortSignal
  /** One beside it may show in its place. */
  isQuick?: boolean
  passesAtOnce?: number
}

/** The frame on screen at a time of the file, as PNG; past the end the last one. */
export async function grabFrame(path: string, time: number, options: GrabOptions = {}): Promise<Buffer> {
  const [png] = await grabTogether(path, [time], options)
  if (!png) throw new Failure("failed", `No frame at ${time}s in ${basename(path)}`)
  return png
}

/** To read on for longer takes longer than to open the file again at a key frame that lies behind. */
const MOST_READ_S = 1
const PASSES_AT_ONCE = 4

/**
 * As `grabFrame` for many times, in any order; a frame that can't be had gives the reason in its place. Frames that lie
 * together are read in one pass.
 */
export async function grabFrames(
  path: string,
  times: readonly number[],
  options: GrabOptions = {},
): Promise<(Buffer | Error)[]> {
  const { passesAtOnce = PASSES_AT_ONCE } = options
  const keys = times.length > 1 ? await keyFrames(path) : undefined
  const isNear = (last: number, time: number) => {
    const key = keys ? (keys.findLast((key) => key <= time) ?? last) : time
    return key - last <= MOST_READ_S
  }
  const passes: number[][] = []
  for (const time of [...new Set(times)].sort((a, b) => a - b)) {
    const pass = passes.at(-1)
    if (pass && isNear(pass.at(-1)!, time)) pass.push(time)
    else passes.push([time])
  }
  const grabbed = new Map<number, Buffer | Error>()
  await pLimit(passesAtOnce).map(passes, async (pass) => {
    const pngs = pass.length > 1 ? await grabTogether(path, pass, options).catch(() => []) : []
    // What a damaged file doesn't give on the way may still be had by itself, or tells why not.
    for (const [i, time] of pass.entries()) {
      grabbed.set(time, pngs[i] ?? (await grabFrame(path, time, options).catch((error: Error) => error)))
    }
  })
  return times.map((time) => grabbed.get(time)!)
}

/** A time in a film, and how many seconds earlier or later its picture may be, if that is quicker to have. */
export interface Moment {
  time: number
  earlyS: number
  lateS: number
}

/** Entered here, a film begins with the key frame that lies just before. */
const BEHIND_KEY_S = 0.12

/** As `grabFrames`, with the nearest key frame for each moment that one will do for, or a frame that soon follows it. */
export async function grabMoments(
  path: string,
  moments: readonly Moment[],
  options: GrabOptions = {},
): Promise<(Buffer | Error)[]> {
  const keys = (await keyFrames(path)) ?? []
  const times = moments.map(({ time, earlyS, lateS }) => {
    const near = keys.filter((key) => key >= time - earlyS && key <= time + lateS)
    const [nearest] = near.sort((a, b) => Math.abs(a - time) - Math.abs(b - time))
    return nearest === undefined ? time : nearest + BEHIND_KEY_S
  })
  return grabFrames(path, times, { ...options, isQuick: true })
}

/** Times from the earliest to the latest are told apart to a millisecond. */
const MOMENTS_PER_S = 1000

async function grabTogether(path: string, times: readonly number[], { signal, isQuick, ...size }: GrabOptions) {
  const first = times[0]!
  const { args, filters, colours } = await pictureAt(path, first)
  const moments = times.map((time) => `eq(n,${Math.round((time - first) * MOMENTS_PER_S)})`)
  const picked = times.length === 1 ? [framesAt(1)] : [framesAt(MOMENTS_PER_S), `select='${moments.join("+")}'`]
  const all = [HOLD_LAST_FRAME, ...filters, ...picked, ...scaling(size), ...colours].join(",")
  const count = String(times.length)
  const output = ["-frames:v", count, "-fps_mode", "passthrough", "-f", "image2pipe", "-c:v", "png", "pipe:1"]
  // More threads would only run ahead of the last frame that is wanted.
  const skipped = isQuick ? ["-threads", "2", "-skip_frame", "noref"] : []
  return eachPng(await ffmpeg([...skipped, ...args, "-vf", all, ...output], { signal }))
}

/** Pictures that came one behind the other. */
function eachPng(pngs: Buffer): Buffer[] {
  const found: Buffer[] = []
  let start = 0
  // Behind its signature, a PNG consists of parts: a length, a name, so many bytes and a sum.
  for (let at = 8; at + 8 <= pngs.length; ) {
    const isEnd = pngs.toString("latin1", at + 4, at + 8) === "IEND"
    at += 12 + pngs.readUInt32BE(at)
    if (!isEnd) continue
    found.push(pngs.subarray(start, at))
    start = at
    at += 8
  }
  return found
}

function scaling({ maxWidth, maxHeight, cover }: Omit<GrabOptions, "signal">): string[] {
  if (cover) {
    const { width, height } = cover
    return [`scale=${width}:${height}:force_original_aspect_ratio=increase:flags=area`, `crop=${width}:${height}`]
  }
  if (!maxWidth && !maxHeight) return []
  const limit = (side: "iw" | "ih", max?: number) => (max ? `'if(gt(${side},${max}),${max},-2)'` : "-2")
  return [`scale=${limit("iw", maxWidth)}:${limit("ih", maxHeight)}:force_original_aspect_ratio=decrease`]
}
