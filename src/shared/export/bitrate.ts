import { exactRate } from "../frame-rate"
import { outputSize } from "./picture"
import { type AudioCodec, DEFAULT_SAMPLE_RATE, type Normalized, type ProresProfile } from "./settings"

// Bits per second of a file's picture and sound. The encoder is told these numbers, and the page estimates sizes with them.

/** By the picture's shorter side. */
const BITRATE_PRESETS: Readonly<Record<number, number>> = {
  720: 7_000_000,
  1080: 12_000_000,
  1440: 24_000_000,
  2160: 64_000_000,
}
const OTHER_BITRATE = 10_000_000

const DEFAULT_AUDIO_BITRATE = 320_000
const OPUS_BITRATE = 192_000

/** Of 1920x1080 at 29.97 frames a second. */
const PRORES_BITRATES: Record<ProresProfile, number> = {
  "422": 147_000_000,
  "422hq": 220_000_000,
  "4444": 330_000_000,
}

export function videoBitrate({ video }: Normalized, sceneWidth: number, sceneHeight: number): number {
  const { width, height } = outputSize(sceneWidth, sceneHeight, video)
  return video.bitrate ?? defaultBitrate(Math.min(width, height))
}

function defaultBitrate(resolution = 1080): number {
  return BITRATE_PRESETS[resolution] ?? OTHER_BITRATE
}

export function audioBitrate({ audio }: Normalized): number {
  const { codec, bitDepth = 24, sampleRate = DEFAULT_SAMPLE_RATE } = audio
  return codec === "pcm" ? bitDepth * 2 * sampleRate : (audio.bitrate ?? defaultAudioBitrate(codec))
}

function defaultAudioBitrate(codec?: AudioCodec): number {
  return codec === "opus" ? OPUS_BITRATE : DEFAULT_AUDIO_BITRATE
}

export function proresBitrate(profile: ProresProfile, width: number, height: number, fps: number): number {
  const pixels = (width * height) / (1920 * 1080)
  return PRORES_BITRATES[profile] * pixels * (exactRate(fps).value / exactRate(29.97).value)
}
