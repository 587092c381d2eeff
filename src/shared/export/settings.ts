// What an export's settings may hold, and how they are filled. Whoever reads a scene's settings reads them through
// `normalizeExport`, so the page shows exactly what the encoder will be told.

import { clamp } from "../numbers"

export const FORMAT_IDS = ["mp4", "mov", "webm", "ogg", "wav", "mp3", "m4a"] as const
export const PRORES_PROFILES = ["422", "422hq", "4444"] as const
const RATE_CONTROLS = ["vbr", "cbr", "quality"] as const
/** Best first: each encoder has a scale of its own in this order. */
export const QUALITIES = ["best", "high", "medium", "low"] as const

export type ExportFormat = (typeof FORMAT_IDS)[number]
export type VideoCodec = "avc" | "hevc" | "av1" | "prores" | "vp9" | "vp8"
export type AudioCodec = "aac" | "pcm" | "opus" | "mp3"
export type ProresProfile = (typeof PRORES_PROFILES)[number]
export type RateControl = (typeof RATE_CONTROLS)[number]
export type Quality = (typeof QUALITIES)[number]

/** What a person or a preset chose; whatever is absent has a default. */
export interface ExportConfig {
  format?: ExportFormat
  video?: ExportVideo
  audio?: ExportAudio
}

export interface ExportVideo {
  /** Absent counts as on. */
  enabled?: boolean
  codec?: VideoCodec
  profile?: ProresProfile
  rateControl?: RateControl
  /** Bits per second, unless a quality level is held. */
  bitrate?: number
  quality?: Quality
  fps?: number
  /** The shorter side in pixels; the scene keeps its shape. */
  resolution?: number
  /** An exact size, into which the scene is fitted. */
  width?: number
  height?: number
}

export interface ExportAudio {
  /** Absent counts as on. */
  enabled?: boolean
  codec?: AudioCodec
  sampleRate?: number
  /** Bits per second. */
  bitrate?: number
  bitDepth?: 16 | 24
  /** The level to reach, in LUFS; null leaves the mix at its own. */
  loudness?: number | null
  /** What no peak may pass where there is a level to reach, in dBTP. */
  truePeak?: number
}

export type Normalized = Required<ExportConfig>

/** The codecs that each container holds, its own choice first. */
export const VIDEO_CODECS: Record<ExportFormat, readonly VideoCodec[]> = {
  mp4: ["avc", "hevc", "av1"],
  mov: ["avc", "hevc", "prores"],
  webm: ["vp9", "vp8", "av1"],
  ogg: [],
  wav: [],
  mp3: [],
  m4a: [],
}

export const AUDIO_CODECS: Record<ExportFormat, readonly [AudioCodec, ...AudioCodec[]]> = {
  mp4: ["aac"],
  mov: ["aac", "pcm"],
  webm: ["opus"],
  ogg: ["opus"],
  wav: ["pcm"],
  mp3: ["mp3"],
  m4a: ["aac"],
}

export const DEFAULT_QUALITY: Quality = "high"
export const DEFAULT_SAMPLE_RATE = 48_000
const DEFAULT_LOUDNESS = -14
export const DEFAULT_TRUE_PEAK = -1
const LOUDNESS_RANGE = [-30, -5] as const
const TRUE_PEAK_RANGE = [-9, 0] as const

export const audioOnly = (format: ExportFormat) => VIDEO_CODECS[format].length === 0
/** Only these encoders fill up to a constant rate. */
export const takesCbr = (codec: VideoCodec | undefined) => codec === "avc" || codec === "hevc"
/** ProRes sets its rate by its profile. */
export const takesBitrate = (codec: VideoCodec | undefined) => codec !== "prores"
export const lossyAudio = (codec: AudioCodec | undefined) => codec === "aac" || codec === "opus" || codec === "mp3"

/** The settings with every default filled, and every choice replaced that the container can't hold. */
export function normalizeExport(settings?: ExportConfig | null): Normalized {
  const format = oneOf(FORMAT_IDS, settings?.format) ?? "mp4"
  const video = normalVideo(format, settings?.video)
  return { format, video, audio: normalAudio(format, video, settings?.audio) }
}

function normalVideo(format: ExportFormat, given?: ExportVideo): ExportVideo {
  const { profile, rateControl, quality, ...video }: ExportVideo = { ...given }
  if (audioOnly(format)) video.enabled = false
  else video.codec = oneOf(VIDEO_CODECS[format], video.codec) ?? VIDEO_CODECS[format][0]
  if (video.codec === "prores") return { ...video, profile: oneOf(PRORES_PROFILES, profile) ?? "422hq" }
  if (video.enabled === false) return video

  const asked = oneOf(RATE_CONTROLS, rateControl) ?? "vbr"
  if (asked === "quality") {
    return { ...video, rateControl: asked, quality: oneOf(QUALITIES, quality) ?? DEFAULT_QUALITY }
  }
  const held = asked === "cbr" && !takesCbr(video.codec) ? "vbr" : asked
  return { ...video, rateControl: held, ...(quality && { quality }) }
}

/** A file for viewers is levelled as platforms play it; a master, or sound alone, is the mix as made. */
function normalAudio(format: ExportFormat, video: ExportVideo, given?: ExportAudio): ExportAudio {
  const { bitDepth, loudness, truePeak, ...others }: ExportAudio = { ...given }
  const audio: ExportAudio = others
  const isShown = video.enabled !== false
  const isMaster = video.codec === "prores"
  const codecs = AUDIO_CODECS[format]
  audio.codec = oneOf(codecs, audio.codec ?? (isShown && isMaster ? "pcm" : undefined)) ?? codecs[0]
  if (audio.codec === "pcm") audio.bitDepth = bitDepth === 16 ? 16 : 24

  const target = loudness === undefined && isShown && !isMaster ? DEFAULT_LOUDNESS : loudness
  if (!isNumber(target)) return { ...audio, loudness: null }
  return {
    ...audio,
    loudness: clamp(target, ...LOUDNESS_RANGE),
    truePeak: isNumber(truePeak) ? clamp(truePeak, ...TRUE_PEAK_RANGE) : DEFAULT_TRUE_PEAK,
  }
}

/** Settings come from files that people edit, so any value may stand where one of a list belongs. */
function oneOf<T>(list: readonly T[], value: unknown): T | undefined {
  return list.find((item) => item === value)
}

const isNumber = (value: unknown): value is number => Number.isFinite(value)
