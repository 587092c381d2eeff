import { basename } from "node:path"
import pLimit from "p-limit"
import { Failure } from "../../../shared/failure"
import { keyFrames } from "./key-frames"
import { nearTimes, type Pass, type PictureSize, readPasses } from "./passes"

interface GrabOptions extends PictureSize {
  signal?: AbortSignal
}

/** The frame on screen at a time of the file, as PNG; past the end the last one. */
export async function grabFrame(
  path: string,
  time: number,
  { signal, ...size }: GrabOptions & Pick<Pass, "isQuick"> = {},
): Promise<Buffer> {
  let png: Buffer | undefined
  await readPasses([{ path, times: [time], ...size }], (_pass, _time, taken) => (png = taken), signal)
  if (!png) throw new Failure("failed", `No frame at ${time}s in ${basename(path)}`)
  return png
}

const PASSES_AT_ONCE = 4

/**
 * As `grabFrame` for many times, in any order; a frame that can't be had gives the reason in its place. Frames that lie
 * together are read in one pass.
 */
export async function grabFrames(
  path: string,
  times: readonly number[],
  { signal, ...size }: GrabOptions = {},
): Promise<(Buffer | Error)[]> {
  const keys = times.length > 1 ? await keyFrames(path) : undefined
  const grabbed = new Map<number, Buffer | Error>()
  await pLimit(PASSES_AT_ONCE).map(nearTimes(times, keys), async (near) => {
    const pass = { path, times: near, ...size }
    if (near.length > 1) await readPasses([pass], (_pass, time, png) => grabbed.set(time, png), signal).catch(() => {})
    // What a damaged file doesn't give on the way may still be had by itself, or tells why not.
    for (const time of near) {
      if (grabbed.has(time)) continue
      grabbed.set(time, await grabFrame(path, time, { signal, ...size }).catch((error: Error) => error))
    }
  })
  return times.map((time) => grabbed.get(time)!)
}
