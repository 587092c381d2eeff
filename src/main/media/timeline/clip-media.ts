import { readFile } from "node:fs/promises"
import { writeFileAtomic } from "../../files/write-file"
import { log } from "../../log/log"
import { ffmpegFailure } from "../ffmpeg"
import { grabMoments, type Moment } from "../frames/grab-frame"
import { pcmArgs } from "../sound/decode"
import { streamSamples, trackOf } from "../sound/samples"
import { cacheFile, cacheKey, decodingSlot, listeningSlot } from "./media-cache"

// What the timeline draws on its clips.

const PEAKS_RATE = 8000

/** How thumbnails are made. Another name makes them all anew, when pictures are turned or coloured by other rules. */
const LOOK = "upright, in the film's colours"

/** A PNG that was cut short lacks these last bytes. */
const PNG_END = Buffer.from([0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82])

/** A file's waveform, one byte for each moment; null for a file without sound. */
export async function clipPeaks(projectDir: string, path: string, perSecond = 50): Promise<Uint8Array | null> {
  const track = await trackOf(path)
  const cached = await cacheFile(
    projectDir,
    "peaks",
    `${await cacheKey(path, [perSecond, track || []].flat().join())}.u8`,
  )
  const kept = await readFile(cached).catch(() => undefined)
  if (kept) return kept
  const peaks = await listeningSlot(() => readPeaks(path, perSecond)).catch(() => undefined)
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

/**
 * A small picture of a clip at a time, as a data address; null where there is none. It may be so many
 * seconds earlier or later, where that is quicker.
 */
export async function clipThumbnail(
  projectDir: string,
  path: string,
  time: number,
  height = 48,
  [earlyS, lateS]: readonly [earlyS: number, lateS: number] = [0, 0],
): Promise<string | null> {
  // Filmstrips of every zoom share the pictures of a half-second grid.
  const at = Math.max(0, Math.round(time * 2) / 2)
  const name = [at, height, ...(earlyS + lateS > 0 ? [earlyS, lateS] : []), LOOK].join(":")
  const cached = await cacheFile(projectDir, "thumbs", `${await cacheKey(path, name)}.png`)
  const kept = await readFile(cached).catch(() => undefined)
  const isWhole = kept?.subarray(-PNG_END.length).equals(PNG_END)
  const png = isWhole ? kept : await newThumbnail(path, { time: at, earlyS, lateS }, height)
  if (!png) return null
  if (png !== kept) await writeFileAtomic(cached, png).catch(() => {})
  return `data:image/png;base64,${png.toString("base64")}`
}

async function newThumbnail(path: string, moment: Moment, maxHeight: number): Promise<Buffer | undefined> {
  const png = await grabWithOthers(path, moment, maxHeight)
  if (Buffer.isBuffer(png)) return png
  log("warn", `[thumb] ${path} @${moment.time}: ${png.message}`)
}

/** Pictures of a file that are read together once it is their turn. */
interface Batch {
  path: string
  maxHeight: number
  moments: Moment[]
  pngs: Promise<(Buffer | Error)[]>
}

const waiting = new Set<Batch>()

async function grabWithOthers(path: string, moment: Moment, maxHeight: number): Promise<Buffer | Error> {
  const fits = (batch: Batch) => batch.path === path && batch.maxHeight === maxHeight
  const batch = [...waiting].find(fits) ?? newBatch(path, maxHeight)
  const place = batch.moments.push(moment) - 1
  return (await batch.pngs)[place]!
}

function newBatch(path: string, maxHeight: number): Batch {
  const moments: Moment[] = []
  const pngs = decodingSlot(() => {
    waiting.delete(batch)
    return grabMoments(path, moments, { maxHeight, passesAtOnce: 1 })
  })
  const batch: Batch = { path, maxHeight, moments, pngs }
  waiting.add(batch)
  return batch
}
