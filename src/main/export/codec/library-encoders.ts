import type { ProresProfile, VideoCodec } from "../../../shared/export/settings"
import type { SystemCodec } from "./system-encoders"
import { type EncoderSettings, type RateArguments, rateArgs, type VideoEncoder, words } from "./video-encoder"

// Codecs that every build of ffmpeg can write by itself.

const PRORES: Record<ProresProfile, { number: number; pixels: string }> = {
  "422": { number: 2, pixels: "yuv422p10le" },
  "422hq": { number: 3, pixels: "yuv422p10le" },
  "4444": { number: 4, pixels: "yuv444p10le" },
}

/** Faster than real time at 1080p. */
const av1: RateArguments = { vbr: "-b:v B", quality: "-crf Q", levels: [24, 30, 36, 42] }
const vp9: RateArguments = { vbr: "-b:v B", quality: "-crf Q -b:v 0", levels: [20, 28, 34, 40] }
/** Its quality holds only below a bitrate, and 0 means a very low one. */
const vp8: RateArguments = { ...vp9, quality: "-crf Q -b:v 100M" }

const vpxPixels = ({ alpha }: EncoderSettings) => (alpha ? "yuva420p" : "yuv420p")

export const LIBRARY_ENCODERS: Record<Exclude<VideoCodec, SystemCodec>, VideoEncoder> = {
  av1: {
    name: "libsvtav1",
    isPlanar: true,
    args: (settings) => [...words(`-preset 8 -pix_fmt yuv420p -g ${settings.gop}`), ...rateArgs(av1, settings)],
  },
  vp9: {
    name: "libvpx-vp9",
    isPlanar: true,
    keepsAlpha: () => true,
    args: (settings) => [
      ...words(`-pix_fmt ${vpxPixels(settings)} -deadline good -cpu-used 4 -row-mt 1 -g ${settings.gop}`),
      ...rateArgs(vp9, settings),
    ],
  },
  vp8: {
    name: "libvpx",
    // Older than high definition: players know it in these colours only, whatever the file says.
    matrix: "smpte170m",
    keepsAlpha: () => true,
    args: (settings) => [
      ...words(`-pix_fmt ${vpxPixels(settings)} -deadline good -cpu-used 4 -g ${settings.gop}`),
      // Frames that are never shown can't have transparency.
      ...(settings.alpha ? ["-auto-alt-ref", "0"] : []),
      ...rateArgs(vp8, settings),
    ],
  },
  prores: {
    name: "prores_ks",
    keepsAlpha: ({ profile }) => profile === "4444",
    args: ({ profile = "422hq", alpha }) => {
      const { number, pixels } = PRORES[profile]
      const form = profile === "4444" && alpha ? "yuva444p10le" : pixels
      return words(`-profile:v ${number} -vendor apl0 -pix_fmt ${form}`)
    },
  },
}
