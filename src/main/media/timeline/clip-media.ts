import { readFile } from "node:fs/promises"
import { writeFileAtomic } from "../../files/write-file"
import { log } from "../../log/log"
import { ffmpegFailure } from "../ffmpeg"
import { grabFrames } from "../frames/grab-frame"
import { pcmArgs } from "../sound/decode"
import { streamSamples, trackOf } from "../sound/samples"
import { cacheFile, cacheKey, decodingSlot } from "./media-cache"

// What the timeline draws on its clips.

const PEAKS_RATE = 8000

/** A PNG that was cut short lacks these last bytes. */
const PNG_END = Buffer.from([0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82])

/** A file's waveform, one byte for each stretch; null for a file without sound. */
export async function clipPeaks(projectDir: string, path: string, perSecond = 50): Promise<Uint8Array | null> {
  const track = await trackOf(path)
  const cached = await cacheFile(
    projectDir,
    "peaks",
    `${await cacheKey(path, [perSecond, track || []].flat().join())}.u8`,
  )
  const kept = await readFile(cached).catch(() => undefined)
  if (kept) return kept
  const peaks = await decodingSlot(() => readPeaks(path, perSecond)).catch(() => undefined)
  if (!peaks?.length) return null
  await writeFileAtomic(cached, peaks).catch(() => {})
  return peaks
}

async function readPeaks(path: string, perSecond: number): Promise<Uint8Array> {
  const window = Math.max(1, Math.round(PEAKS_RATE / perSecond))
  const peaks: number[] = []
  let count = 0
  let loudest = 0
  // The square root keeps quiet passages visible.
  const close = () => peaks.push(Math.min(255, Math.round(Math.sqrt(loudest / 32_768) * 255)))
  const args = await pcmArgs(path, { rate: PEAKS_RATE })
  const { code, stderr } = await streamSamples("s16", 1, args, (samples) => {
    for (const sample of samples) {
      loudest = Math.max(loudest, Math.abs(sample))
      if (++count % window > 0) continue
      close()
      loudest = 0
    }
  })
  if (code !== 0) throw ffmpegFailure(stderr, code, 2)
  if (count % window > 0) close()
  return Uint8Array.from(peaks)
}

/** A small picture of a clip at a time, as a data address; null where there is none. */
export async function clipThumbnail(
  projectDir: string,
  path: string,
  time: number,
  height = 48,
): Promise<string | null> {
  // Filmstrips of every zoom share the pictures of a half-second grid.
  const at = Math.max(0, Math.round(time * 2) / 2)
  const cached = await cacheFile(projectDir, "thumbs", `${await cacheKey(path, `${at}:${height}`)}.png`)
  const kept = await readFile(cached).catch(() => undefined)
  const isWhole = kept?.subarray(-PNG_END.length).equals(PNG_END)
  const png = isWhole ? kept : await newThumbnail(path, at, height)
  if (!png) return null
  if (png !== kept) await writeFileAtomic(cached, png).catch(() => {})
  return `data:image/png;base64,${png.toString("base64")}`
}

async function newThumbnail(path: string, time: number, maxHeight: number): Promise<Buffer | undefined> {
  const png = await grabWithNearby(path, time, maxHeight)
  if (Buffer.isBuffer(png)) return png
  log("warn", `[thumb] ${path} @${time}: ${png.message}`)
}

/** Moments of a file that are read together once it is their turn. */
interface Batch {
  path: string
  maxHeight: number
  times: number[]
  pngs: Promise<(Buffer | Error)[]>
}

const waiting = new Set<Batch>()

/** Moments so near to each other are read in the time of one. */
const NEARBY_S = 1

async function grabWithNearby(path: string, time: number, maxHeight: number): Promise<Buffer | Error> {
  const isNear = (batch: Batch) =>
    batch.path === path &&
    batch.maxHeight === maxHeight &&
    batch.times.some((other) => Math.abs(other - time) <= NEARBY_S)
  const batch = [...waiting].find(isNear) ?? newBatch(path, maxHeight)
  const place = batch.times.push(time) - 1
  return (await batch.pngs)[place]!
}

function newBatch(path: string, maxHeight: number): Batch {
  const times: number[] = []
  const pngs = decodingSlot(() => {
    waiting.delete(batch)
    return grabFrames(path, times, { maxHeight })
  })
  const batch: Batch = { path, maxHeight, times, pngs }
  waiting.add(batch)
  return batch
}
