// Where a file really ends. Its header tells what was to be written, and of some kinds of sound there is only a guess.

import { open } from "node:fs/promises"
import type { Damage } from "../../shared/media/probe"
import { round } from "../../shared/numbers"
import { ffprobe } from "./ffmpeg"

/** Has ffprobe tell the packets behind the last key frame too. After so many of them the end stays unknown. */
export const READ_END = [
  ...["-show_packets", "-show_entries", "packet=pts_time,duration_time"],
  ...["-read_intervals", "9999999%+#20000"],
]

/** As much is missing at the end of many a whole file. */
export const SLACK_S = 0.5

/** To find out how much of a damaged film plays, all of it may have to be read. */
const MEASURE_MS = 20_000

interface ReadFile {
  path: string
  size: number
  /** As ffprobe names it. */
  container: string
  /** Seconds that the file states. */
  stated?: number
  start?: number
  packets: readonly Packet[]
  /** What ffprobe had to say about it. */
  remarks: string
}

export interface Packet {
  pts_time?: string
  duration_time?: string
}

/** How long a file plays, and what is wrong with one that ends before it should. */
export async function fileEnd(file: ReadFile): Promise<{ duration?: number; damage?: Damage }> {
  const { start = 0, container, remarks } = file
  const isMatroska = container.includes("matroska")
  const last = lastMoment(file.packets) - start
  let { stated } = file
  // Some recorders count on from when they were switched on, and tell when the film ends in place of its length. So do MP4
  // films whose first track begins late.
  if (
    /matroska|mp4/.test(container) &&
    stated !== undefined &&
    start > 0 &&
    stated - start > last - Math.min(SLACK_S, start / 2)
  ) {
    stated -= start
  }
  const isGuess = remarks.includes("Estimating duration from bitrate")
  if (stated === undefined || (isGuess && last > 0)) return { duration: last > 0 ? last : stated }
  if (file.packets.length === 0) {
    if (container.includes("mp4")) return { duration: stated, damage: endsEarly(stated, await readableEnd(file.path)) }
    return { duration: stated, ...((await isCutShort(file)) && { damage: endsEarly(stated) }) }
  }
  // In this container the last picture of a recorded screen can stand for minutes, and nothing tells for how long.
  const isWhole = last >= stated - SLACK_S || (isMatroska && !remarks.includes("ended prematurely"))
  return { duration: stated, ...(!isWhole && { damage: endsEarly(stated, Math.max(0, last)) }) }
}

function endsEarly(stated: number, until?: number): Damage {
  const early =
    until === undefined ? "It breaks off early" : `Only ${round(until, 1)} of its ${round(stated, 1)} s are there`
  return { reason: `${early}: it is damaged, or was copied only in part. Copy it again.`, until }
}

function lastMoment(packets: readonly Packet[]): number {
  let last = Number.NEGATIVE_INFINITY
  for (const { pts_time, duration_time } of packets) {
    const end = Number(pts_time) + (Number(duration_time) || 0)
    if (end > last) last = end
  }
  return last
}

/** Reads a film until it breaks off. Nothing when that takes too long. */
async function readableEnd(path: string): Promise<number | undefined> {
  const args = ["-v", "quiet", "-show_entries", "packet=pts_time,duration_time", "-of", "json=c=1"]
  try {
    const { stdout } = await ffprobe(path, args, { timeoutMs: MEASURE_MS })
    const { packets = [] } = JSON.parse(stdout.toString()) as { packets?: Packet[] }
    return Math.max(0, lastMoment(packets))
  } catch {
    return undefined
  }
}

/** Who writes sound as it comes can't state a length, and puts one that no file has. */
const UNSTATED = 0x7ffff000

/** Files of plain samples state their length in bytes, after four letters. */
async function isCutShort({ path, size }: ReadFile): Promise<boolean> {
  const file = await open(path)
  try {
    const head = Buffer.alloc(8)
    await file.read(head, 0, 8, 0)
    const name = head.toString("latin1", 0, 4)
    const stated = name === "RIFF" ? head.readUInt32LE(4) : name === "FORM" ? head.readUInt32BE(4) : 0
    return stated < UNSTATED && stated > size
  } finally {
    await file.close()
  }
}
