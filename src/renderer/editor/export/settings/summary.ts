// What the file will hold, and about how large it will be.

import { audioBitrate, proresBitrate, videoBitrate } from "../../../../shared/export/bitrate"
import { type OfflineMedia, offlineFiles, offlineSentence } from "../../../../shared/export/offline"
import { outputSize } from "../../../../shared/export/picture"
import {
  audioOnly,
  DEFAULT_QUALITY,
  DEFAULT_SAMPLE_RATE,
  DEFAULT_TRUE_PEAK,
  type ExportConfig,
  type Normalized,
  normalizeExport,
  takesCbr,
} from "../../../../shared/export/settings"
import { fpsLabel } from "../../../../shared/frame-rate"
import { clock } from "../clock"
import { CODEC_LABELS, PRORES_LABELS, QUALITY_LABELS } from "./choices"

/** What the summary needs of the scene. */
export interface SceneFacts {
  /**
   * The scene's own size in pixels, before the settings scale it.
   */
  width: number
  height: number
  /**
   * Used where the settings name no rate of their own.
   */
  fps: number
  /** Seconds that the export covers. */
  duration: number
  /** They are a part of the scene. */
  workArea: boolean
  /**
   * Also false when the sound there is can't be read; the offline list then supplies the reason.
   */
  hasAudio: boolean
  /** Media in them that can't be read. */
  offline?: readonly OfflineMedia[]
}

export interface Summary {
  video: string
  audio: string
  range: string
  /**
   * Worked out from the bitrates even where the size text says that it depends on the footage.
   */
  bytes: number
  size: string
  sizeNote: string
  /** Why there is nothing to write. */
  empty: string | null
}

/**
 * The settings are filled in once, and the rows and the size all read that same copy, so they
 * can't disagree about a default.
 */
export function summary(settings: ExportConfig | null | undefined, scene: SceneFacts): Summary {
  const filled = normalizeExport(settings)
  const { format, video, audio } = filled
  // A missing flag counts as on. A sound format has no picture, whatever the flag says.
  const hasVideo = video.enabled !== false && !audioOnly(format)
  const hasAudio = audio.enabled !== false && scene.hasAudio
  // Bits per second, where a stream that isn't written adds nothing. 12 Mbps and 320 kbps over 10
  // s give 123.2 million bits, or 15,400,000 bytes.
  const rate = (hasVideo ? videoRate(filled, scene) : 0) + (hasAudio ? audioBitrate(filled) : 0)
  const bytes = Math.round((rate * scene.duration) / 8)
  return {
    video: hasVideo ? videoRow(filled, scene) : "None",
    audio: hasAudio ? audioRow(filled) : noAudio(scene),
    range: `${scene.workArea ? "Work area" : "Entire scene"} · ${clock(scene.duration)}`,
    bytes,
    ...sizeRow(filled, hasVideo, bytes),
    empty: scene.duration > 0 && (hasVideo || hasAudio) ? null : whyEmpty(scene),
  }
}

/**
 * In bits per second. videoBitrate gets the scene's size along with the settings, but
 * proresBitrate knows no settings, so the output size and rate are worked out for it first.
 */
function videoRate(filled: Normalized, { width, height, fps }: SceneFacts): number {
  const { video } = filled
  if (video.codec !== "prores") return videoBitrate(filled, width, height)
  const size = outputSize(width, height, video)
  return proresBitrate(video.profile ?? "422hq", size.width, size.height, video.fps ?? fps)
}

function videoRow(filled: Normalized, scene: SceneFacts): string {
  const { codec, profile, rateControl, quality, fps } = filled.video
  const { width, height } = outputSize(scene.width, scene.height, filled.video)
  // ProRes is asked about first, since its profile takes the place of a rate. A quality level
  // shows no bitrate, because none is aimed at.
  const rate = () => {
    if (codec === "prores") return PRORES_LABELS[profile ?? "422hq"]
    if (rateControl === "quality") return `${QUALITY_LABELS[quality ?? DEFAULT_QUALITY]} quality`
    return `${megabits(videoRate(filled, scene))} ${rateControl === "cbr" ? "CBR" : "VBR"}`
  }
  // Called only when there is video, so the codec is expected to be filled in.
  const name = codec === "prores" ? "ProRes" : CODEC_LABELS[codec!]
  return [`${width}x${height}`, `${fpsLabel(fps ?? scene.fps)} fps`, name, rate()].join(" · ")
}

function audioRow(filled: Normalized): string {
  const { codec, sampleRate = DEFAULT_SAMPLE_RATE, bitDepth = 24, loudness, truePeak } = filled.audio
  const detail = codec === "pcm" ? `${bitDepth}-bit` : kilobits(audioBitrate(filled))
  const row = [`${sampleRate} Hz`, "Stereo", CODEC_LABELS[codec!], detail]
  // Null and undefined both mean that the level stays as mixed, and the row then says nothing of
  // loudness or peaks.
  if (loudness != null) row.push(`${loudness} LUFS, peaks under ${truePeak ?? DEFAULT_TRUE_PEAK} dBTP`)
  return row.join(" · ")
}

function noAudio({ hasAudio, offline = [] }: SceneFacts): string {
  // The scene can be heard, so it was the settings that turned the sound off.
  if (hasAudio) return "None"
  const files = offlineFiles(offline)
  return files.length > 0 ? `None: ${offlineSentence(files)}` : "None (the scene is silent)"
}

/** What encodes a file decides how much of its bitrate is spent. */
function sizeRow({ video, audio }: Normalized, hasVideo: boolean, bytes: number): Pick<Summary, "size" | "sizeNote"> {
  // Has to come before the answers that print bytes, as a quality level fixes no bitrate to count
  // from.
  if (hasVideo && video.rateControl === "quality") {
    return {
      size: "Depends on the footage",
      sizeNote: "A quality level spends what each picture needs, so the size is only known once it is written.",
    }
  }
  const upTo = (sizeNote: string) => ({ size: `Up to about ${byteText(bytes)}`, sizeNote })
  if (hasVideo && video.codec === "prores") {
    return upTo("ProRes spends less on simple pictures, so the file is often smaller.")
  }
  if (hasVideo && video.rateControl === "vbr") {
    const advice = takesCbr(video.codec) ? " Choose Constant bitrate to hold it." : ""
    return upTo(
      `The encoder aims at the bitrate as an average and spends less on simple pictures, so the file is often smaller.${advice}`,
    )
  }
  // Sound alone, since beside a picture the video's rate control words the answer.
  if (!hasVideo && audio.codec === "aac") return upTo("AAC spends less on simple sounds, so the file is often smaller.")
  // What remains is video at a constant bitrate, or sound alone in a codec other than AAC.
  return { size: `About ${byteText(bytes)}`, sizeNote: "From the bitrates." }
}

function whyEmpty({ duration, hasAudio, offline = [] }: SceneFacts): string {
  // The length comes first: with no clip in the scene, advice about video or audio wouldn't help.
  if (duration <= 0) return "This scene has no length yet. Add a clip to it, then export."
  if (hasAudio) return "Turn on video or audio: with both off there is nothing to export."
  // From here on the scene gives no sound, either because it has none or because the files are
  // offline.
  const files = offlineFiles(offline)
  if (files.length === 0) {
    return "This scene has no sound, so an audio-only file would be empty. Choose a video format."
  }
  return `${offlineSentence(files)}, and it is the only sound, so an audio-only file would be empty. Relink or restore it, or choose a video format.`
}

export const kilobits = (rate: number) => `${Math.round(rate / 1000)} kbps`
/**
 * A trailing ".0" is cut, so 12 million reads "12 Mbps" and 12.5 million keeps its decimal.
 */
const megabits = (rate: number) => `${(rate / 1e6).toFixed(1).replace(/\.0$/, "")} Mbps`

function byteText(bytes: number): string {
  // Never shows less than 1 KB. Below 10 MB one decimal is kept: 9,500,000 reads "9.5 MB" and
  // 15,400,000 reads "15 MB".
  if (bytes < 1e6) return `${Math.max(1, Math.round(bytes / 1000))} KB`
  if (bytes < 1e9) return `${(bytes / 1e6).toFixed(bytes < 1e7 ? 1 : 0)} MB`
  return `${(bytes / 1e9).toFixed(1)} GB`
}
