// What can be chosen for a file, and what the choices are called.

import { videoBitrate } from "../../../../shared/export/bitrate"
import { outputSize } from "../../../../shared/export/picture"
import {
  type AudioCodec,
  type ExportFormat,
  type ExportVideo,
  normalizeExport,
  type ProresProfile,
  type Quality,
  type RateControl,
  takesBitrate,
  takesCbr,
  VIDEO_CODECS,
  type VideoCodec,
} from "../../../../shared/export/settings"
import { exactRate, fpsLabel } from "../../../../shared/frame-rate"
import { srcFileName } from "../../../../shared/media/src-name"
import type { SelectOption } from "../../ui/menu/select"

/** What this machine's ffmpeg writes beyond what every build does. */
export interface Capabilities {
  /**
   * Just an explicit false hides ProRes in videoCodecsFor. Null capabilities leave it on offer.
   */
  prores: boolean
  /**
   * Decides on the mp3 format alone, in formatsFor; the codec lists don't look at it.
   */
  mp3: boolean
}

/**
 * The order here is the order on offer, because formatsFor reads the keys as they stand.
 */
export const FORMAT_LABELS: Record<ExportFormat, string> = {
  mp4: "MP4",
  mov: "QuickTime",
  webm: "WebM",
  wav: "WAV (audio only)",
  mp3: "MP3 (audio only)",
  m4a: "AAC, M4A (audio only)",
  ogg: "Ogg Opus (audio only)",
}

export const CODEC_LABELS: Record<VideoCodec | AudioCodec, string> = {
  avc: "H.264",
  hevc: "HEVC (H.265)",
  av1: "AV1",
  vp9: "VP9",
  vp8: "VP8",
  prores: "Apple ProRes",
  aac: "AAC",
  opus: "Opus",
  mp3: "MP3",
  pcm: "PCM (uncompressed)",
}

/**
 * Look labels up by key and take no order from the keys: JavaScript lists whole-number keys first,
 * so "4444" would come before "422hq".
 */
export const PRORES_LABELS: Record<ProresProfile, string> = {
  "422": "ProRes 422",
  "422hq": "ProRes 422 HQ",
  "4444": "ProRes 4444",
}

export const RATE_LABELS: Record<RateControl, string> = {
  vbr: "Variable (VBR)",
  cbr: "Constant (CBR)",
  quality: "Quality",
}

export const RATE_NOTES: Record<RateControl, string> = {
  vbr: "An average to aim at: simple footage comes out smaller.",
  cbr: "Holds the bitrate exactly, for a delivery spec.",
  quality: "Holds a quality level; the size follows the footage.",
}

export const QUALITY_LABELS: Record<Quality, string> = { best: "Best", high: "High", medium: "Medium", low: "Low" }

export const SAMPLE_RATES = [44_100, 48_000]
export const AUDIO_BITRATES = [96_000, 128_000, 192_000, 256_000, 320_000]
export const BIT_DEPTHS = [16, 24] as const

const LOUDNESS_LABELS: Readonly<Record<number, string>> = {
  [-14]: "-14 LUFS: YouTube, TikTok, Instagram",
  [-16]: "-16 LUFS: Apple Podcasts",
  [-23]: "-23 LUFS: broadcast (EBU R128)",
}
export const LOUDNESS_TARGETS = [-14, -16, -23]

/**
 * Null and undefined both read as off. A level without a label of its own, such as -18, still gets
 * a plain "-18 LUFS".
 */
export function loudnessLabel(lufs: number | null | undefined): string {
  return lufs == null ? "Off: the level as mixed" : (LOUDNESS_LABELS[lufs] ?? `${lufs} LUFS`)
}

/** What can't be written here isn't offered; until that is known, everything is. */
export function formatsFor(can: Capabilities | null): ExportFormat[] {
  return (Object.keys(FORMAT_LABELS) as ExportFormat[]).filter((format) => format !== "mp3" || can?.mp3 !== false)
}

export function videoCodecsFor(format: ExportFormat, can: Capabilities | null): VideoCodec[] {
  return VIDEO_CODECS[format].filter((codec) => codec !== "prores" || can?.prores !== false)
}

/**
 * A codec that takes no bitrate gets an empty list, so there is no rate control to pick for it.
 * Constant is left out where the codec can't hold it.
 */
export function rateControlsFor(codec: VideoCodec | undefined): RateControl[] {
  if (!takesBitrate(codec)) return []
  return takesCbr(codec) ? ["vbr", "cbr", "quality"] : ["vbr", "quality"]
}

/** What the exporter takes where none is set. */
export function defaultVideoBitrate(width: number, height: number, { bitrate: _, ...video }: ExportVideo = {}): number {
  // A bitrate that is already set is taken out first, or it would come back as its own default.
  // The codec and the other video settings still count.
  return videoBitrate(normalizeExport({ video }), width, height)
}

/** By the shorter side. */
const RESOLUTIONS = [720, 1080, 1440, 2160]
/** For upright and square players: a scene of another shape gets bars. */
const SIZES = [
  [1080, 1920, "9:16"],
  [1080, 1350, "4:5"],
  [1080, 1080, "1:1"],
] as const

const sizeText = ({ width, height }: { width: number; height: number }) => `${width}x${height}`

export function resolutionOptions(width: number, height: number, video: ExportVideo = {}): SelectOption[] {
  const short = Math.min(width, height)
  // The current side joins the list even when it is unusual, so that a stored choice keeps an
  // entry. The scene's own side is left out, because "scene" stands for it, unless it was chosen
  // outright: a 1280x720 scene lists 720 only when the resolution is set to 720.
  const current = video.resolution ?? short
  const sides = [...new Set([...RESOLUTIONS, current])].filter((side) => side !== short || side === video.resolution)
  return [
    { value: "scene", label: `Scene, ${sizeText(outputSize(width, height))}` },
    ...sides
      .sort((a, b) => a - b)
      .map((resolution) => ({ value: String(resolution), label: sizeText(outputSize(width, height, { resolution })) })),
    ...SIZES.filter(([w, h]) => w !== width || h !== height).map(([w, h, shape]) => ({
      value: `${w}x${h}`,
      label: `${w}x${h} (${shape})`,
    })),
    { value: "custom", label: "Custom size" },
  ]
}

export function resolutionValue(width: number, height: number, video: ExportVideo = {}): string {
  // A missing or zero width or height means no fixed size, so the resolution decides, and without
  // one the scene does.
  if (!video.width || !video.height) return String(video.resolution ?? "scene")
  const size = `${video.width}x${video.height}`
  // Must agree with the values in resolutionOptions. A size equal to the scene's is not listed
  // there, so 1080x1920 in a 1080x1920 scene reads as "custom".
  return resolutionOptions(width, height, video).some(({ value }) => value === size) ? size : "custom"
}

const FRAME_RATES = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60]

export function frameRateOptions(sceneFps: number, current?: number): SelectOption[] {
  // A rate outside the list is added in its place, so 48 lands between 30 and 50 and the menu can
  // show it.
  const isListed = current === undefined || FRAME_RATES.some((fps) => isSameRate(fps, current))
  const rates = isListed ? FRAME_RATES : [...FRAME_RATES, current].sort((a, b) => a - b)
  return [
    { value: "scene", label: `Scene (${fpsLabel(sceneFps)} fps)` },
    ...rates.map((fps) => ({ value: String(fps), label: `${fpsLabel(fps)} fps` })),
  ]
}

export function frameRateValue(current?: number): string {
  if (current === undefined) return "scene"
  // Gives the list's own spelling of a rate: 30000/1001 becomes "29.97", which matches an option
  // where the long fraction would not.
  return String(FRAME_RATES.find((fps) => isSameRate(fps, current)) ?? current)
}

/**
 * The margin takes in different spellings of one rate, yet keeps 23.976 and 24 apart.
 */
const isSameRate = (a: number, b: number) => Math.abs(exactRate(a).value - exactRate(b).value) < 0.001

export interface RateAdvice {
  text: string
  /** The footage's own rate. */
  fps: number
}

/** What a file loses that runs at another rate than the footage. */
export function rateAdvice(fps: number, footage: { fps: number; src: string } | undefined): RateAdvice | null {
  // Equal rates leave here, which also keeps the division below from dividing by zero.
  if (!footage || isSameRate(fps, footage.fps)) return null
  const more = exactRate(fps).value - exactRate(footage.fps).value
  // Seconds between two repeated or dropped frames. A 30 fps file from 29.97 footage gains 0.03
  // frames a second, so one repeats about every 33 s. At 24 fps the gap is far below 2 s, and the
  // text names no interval.
  const every = 1 / Math.abs(more)
  const verb = more > 0 ? "repeats" : "drops"
  const how = every >= 2 ? `${verb} a frame about every ${Math.round(every)} s` : `${verb} frames`
  return {
    fps: footage.fps,
    text: `The footage (${srcFileName(footage.src)}) is ${fpsLabel(footage.fps)} fps, so a ${fpsLabel(fps)} fps file ${how} and drifts from the source's timing.`,
  }
}
