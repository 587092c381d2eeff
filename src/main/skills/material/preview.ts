/*
 * Finds a project's latest exported film and turns it into a small video with a poster picture.
 * The poster is cut from the finished `preview.mp4`, not from the export, so the video has to be
 * written first. When ffmpeg fails, the caller gets an invalid input error that says what to do
 * next, while a cancelled signal surfaces as the cancellation itself.
 */
import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { audioEncoderArgs } from "../../export/codec/audio-encoder"
import { videoEncoder } from "../../export/codec/choose-encoder"
import { ifUnreadable } from "../../files/if-missing"
import { writeFileAtomic } from "../../files/writing/write-file"
import { ffmpeg } from "../../media/ffmpeg"
import { probe } from "../../media/probe"

// A short look at what a project became, for who has not opened it yet.

const EXPORT = /\.(mp4|mov|m4v|webm)$/i
const SHORT_SIDE = 720
/** Looks clean at that size, and a minute of it stays a few megabytes. */
const BITRATE = 2_500_000
const MADE_WITHIN_MS = 10 * 60_000
const PICTURE_WITHIN_MS = 60_000

/** The busiest of them is the picture, so that none shows an empty moment between two beats. */
const PICTURES_AT = [0.12, 0.25, 0.35, 0.45]

/**
 * Gives undefined when the folder can't be read or holds no film.
 */
export async function newestExport(project: string): Promise<string | undefined> {
  const folder = join(project, "exports")
  const names = (await readdir(folder).catch(ifUnreadable([]))).filter((name) => EXPORT.test(name))
  const found = await Promise.all(
    names.map(async (name) => ({ path: join(folder, name), entry: await stat(join(folder, name)) })),
  )
  // A folder may be named like a film, so the extension alone doesn't decide.
  const films = found.filter(({ entry }) => entry.isFile())
  return films.sort((a, b) => b.entry.mtimeMs - a.entry.mtimeMs)[0]?.path
}

/** Writes `preview.mp4` and `preview.jpg` into a folder. */
export async function makePreview(film: string, folder: string, signal: AbortSignal): Promise<void> {
  const video = join(folder, "preview.mp4")
  const { name, device = [], filter, args } = await videoEncoder("avc")
  // The shorter side is capped at 720 and never enlarged, and both sides come out even: -2 lets
  // ffmpeg derive the other from the ratio. A 1280×960 film becomes 960×720.
  const side = (own: string) => `trunc(min(${SHORT_SIDE},${own})/2)*2`
  const scale = `scale='if(gt(iw,ih),-2,${side("iw")})':'if(gt(iw,ih),${side("ih")},-2)'`
  const picture = ["-vf", [scale, filter].filter(Boolean).join(","), "-c:v", name]
  const settings = args({ bitrate: BITRATE, gop: 60, alpha: false, format: "mp4" })
  const sound = await audioEncoderArgs("aac", 96_000, 48_000)
  const order = ["-y", ...device, "-i", film, ...picture, ...settings, ...sound, "-movflags", "+faststart", video]
  await ffmpeg(order, { signal, timeoutMs: MADE_WITHIN_MS }).catch((error: Error) => {
    // Comes first, or a cancelled run would be reported as a bad export.
    signal.throwIfAborted()
    const why = error.message.replace(/^ffmpeg failed: /, "")
    throw invalidInput(
      `The preview could not be made from ${film} (${why}). Export the project again, then add the example.`,
    )
  })

  const { duration } = await probe(video, signal)
  let busiest: Uint8Array = new Uint8Array()
  for (const part of PICTURES_AT) {
    // Never earlier than 0.5 s: in a film of 3 s, 0.12 would give 0.36. An unknown or zero
    // duration counts as 4 s.
    const at = Math.max(0.5, part * (duration || 4)).toFixed(2)
    const jpeg = ["-frames:v", "1", "-q:v", "3", "-f", "image2pipe", "-c:v", "mjpeg", "pipe:1"]
    const picture = await ffmpeg(["-ss", at, "-i", video, ...jpeg], { signal, timeoutMs: PICTURE_WITHIN_MS }).catch(
      () => new Uint8Array(),
    )
    signal.throwIfAborted()
    // At the same JPEG quality a picture with more detail takes more bytes, so length stands for
    // busyness. A failed grab is empty and can't win.
    if (picture.length > busiest.length) busiest = picture
  }
  if (busiest.length === 0) {
    throw invalidInput("The preview's poster could not be made. Export the project again, then add the example.")
  }
  await writeFileAtomic(join(folder, "preview.jpg"), busiest)
}
