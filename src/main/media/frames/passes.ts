import { timeLimit } from "../../processes/time-limit"
import { ffmpegFailure, outputAddress, streamOutputs } from "../ffmpeg"
import { framesAt, HOLD_LAST_FRAME, pictureAt } from "./picture-input"

export interface PictureSize {
  /** The picture is made to fit inside, never enlarged. */
  maxWidth?: number
  maxHeight?: number
  /** The picture fills exactly this size; what stands out is cut off. */
  cover?: { width: number; height: number }
}

/** Frames of a film that are read on one way through it. */
export interface Pass extends PictureSize {
  path: string
  /** From the earliest to the latest. */
  times: readonly number[]
  /** One beside it may show in its place. */
  isQuick?: boolean
}

/** To read on for longer takes longer than to open the file again at a key frame that lies behind. */
const MOST_READ_S = 1

/** Which times lie so near to each other that one pass reads them. `keys` are the film's key frames, where they are known. */
export function nearTimes(times: readonly number[], keys?: readonly number[]): number[][] {
  const isNear = (last: number, time: number) => {
    const key = keys ? (keys.findLast((key) => key <= time) ?? last) : time
    return key - last <= MOST_READ_S
  }
  const near: number[][] = []
  for (const time of [...new Set(times)].sort((a, b) => a - b)) {
    const last = near.at(-1)
    if (last && isNear(last.at(-1)!, time)) last.push(time)
    else near.push([time])
  }
  return near
}

/** Times from the earliest to the latest are told apart to a millisecond. */
const MOMENTS_PER_S = 1000

const TIMEOUT_MS = 30 * 60_000

/**
 * Has one ffmpeg read all of them, one after the other. `take` gets each picture as soon as it is there, as PNG. Of several
 * passes each has to be of a film with a single picture track.
 */
export async function readPasses<P extends Pass>(
  passes: readonly P[],
  take: (pass: P, time: number, png: Buffer) => void,
  signal?: AbortSignal,
): Promise<void> {
  const inputs = await Promise.all(passes.map(({ path, times }) => pictureAt(path, times[0]!)))
  const outputs = passes.map(({ times, ...size }, i) => {
    const { filters, colours } = inputs[i]!
    const moments = times.map((time) => Math.round((time - times[0]!) * MOMENTS_PER_S))
    const picked = [
      framesAt(times.length === 1 ? 1 : MOMENTS_PER_S),
      // The last frame is held for ever, and the passes behind would wait for its end.
      `trim=end_frame=${moments.at(-1)! + 1}`,
      `select='${moments.map((moment) => `eq(n,${moment})`).join("+")}'`,
    ]
    return [
      ...(passes.length > 1 ? ["-map", `${i}:V`] : []),
      ...["-vf", [HOLD_LAST_FRAME, ...filters, ...picked, ...scaling(size), ...colours].join(",")],
      ...["-frames:v", String(times.length), "-fps_mode", "passthrough"],
      // With more threads, pictures are held back until the last one.
      ...["-f", "image2pipe", "-c:v", "png", "-threads", "1", outputAddress(i)],
    ]
  })
  const args = [
    ...passes.flatMap(({ isQuick }, i) => [...(isQuick ? QUICK : []), ...inputs[i]!.args]),
    ...outputs.flat(),
  ]
  const reads = passes.map((pass) => {
    let taken = 0
    return eachPng((png) => take(pass, pass.times[taken++]!, png))
  })
  const late = timeLimit(TIMEOUT_MS)
  const { code, stderr } = await streamOutputs(args, reads, signal ? AbortSignal.any([signal, late]) : late)
  if (code !== 0) throw ffmpegFailure(stderr, code, 3)
}

/** More threads would only run ahead of the last frame that is wanted. */
const QUICK = ["-threads", "2", "-skip_frame", "noref"]

/** The last bytes of every PNG. */
export const PNG_END = Buffer.from([0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82])

/** Hands over pictures that come one behind the other, in pieces. */
function eachPng(take: (png: Buffer) => void): (piece: Buffer) => void {
  let pieces: Buffer[] = []
  let end: Buffer = Buffer.alloc(0)
  return (piece) => {
    pieces.push(piece)
    end = Buffer.concat([end, piece.subarray(-PNG_END.length)]).subarray(-PNG_END.length)
    if (!end.equals(PNG_END)) return
    const pngs = Buffer.concat(pieces)
    pieces = []
    let start = 0
    // Behind its signature, a PNG consists of parts: a length, a name, so many bytes and a sum.
    for (let at = 8; at + 8 <= pngs.length; ) {
      const isEnd = pngs.toString("latin1", at + 4, at + 8) === "IEND"
      at += 12 + pngs.readUInt32BE(at)
      if (!isEnd) continue
      take(pngs.subarray(start, at))
      start = at
      at += 8
    }
  }
}

function scaling({ maxWidth, maxHeight, cover }: PictureSize): string[] {
  if (cover) {
    const { width, height } = cover
    return [`scale=${width}:${height}:force_original_aspect_ratio=increase:flags=area`, `crop=${width}:${height}`]
  }
  if (!maxWidth && !maxHeight) return []
  const limit = (side: "iw" | "ih", max?: number) => (max ? `'if(gt(${side},${max}),${max},-2)'` : "-2")
  return [`scale=${limit("iw", maxWidth)}:${limit("ih", maxHeight)}:force_original_aspect_ratio=decrease`]
}
