import {
  type ExportFormat,
  type ProresProfile,
  QUALITIES,
  type Quality,
  type RateControl,
} from "../../../shared/export/settings"

/** What a file's picture asks of its encoder. */
export interface EncoderSettings {
  /** Bits per second. */
  bitrate: number
  /** Frames from one key frame to the next. */
  gop: number
  /** The picture is to keep its transparency, if the codec can. */
  alpha: boolean
  format: ExportFormat
  rate?: RateControl
  quality?: Quality
  profile?: ProresProfile
}

export interface VideoEncoder {
  /** ffmpeg's name for it. */
  name: string
  /** What stands before the inputs: the hardware that it runs on. */
  device?: string[]
  /** Hands it frames in the form that it takes. */
  filter?: string
  /** It keeps one colour for every four pixels, in eight bits and as high-definition video has them. */
  isPlanar?: boolean
  /** How players turn its colours back, where that is not as for high-definition video. */
  matrix?: string
  /** Whether it writes transparency; of ProRes only one profile does. */
  keepsAlpha?(settings: EncoderSettings): boolean
  args(settings: EncoderSettings): string[]
}

/**
 * How an encoder is told what to aim at, in its own words: B stands for the bitrate, 2B for twice as much, and Q for the
 * quality on its own scale.
 */
export interface RateArguments {
  vbr: string
  /** One without it aims at an average. */
  cbr?: string
  quality: string
  /** The scale, from the best quality to the lowest. */
  levels: readonly [number, number, number, number]
}

export function rateArgs({ vbr, cbr = vbr, quality, levels }: RateArguments, settings: EncoderSettings): string[] {
  const { bitrate, rate = "vbr", quality: level = "high" } = settings
  const values: Record<string, number> = {
    B: bitrate,
    "1.5B": 1.5 * bitrate,
    "2B": 2 * bitrate,
    "4B": 4 * bitrate,
    Q: levels[QUALITIES.indexOf(level)] ?? levels[0],
  }
  return words({ vbr, cbr, quality }[rate]).map((word) => (word in values ? String(Math.round(values[word]!)) : word))
}

export const words = (text: string) => text.split(" ").filter(Boolean)
