/*
 * Holds the built-in export settings and finds one by its id. The entries for video sites go
 * through `platform`, which fixes format, codec and sound and leaves only size and bitrate to
 * choose; the others spell out their settings. Entries share their audio objects, so changing one
 * in place would change it for several presets.
 */
import type { ExportAudio, ExportConfig, ExportVideo } from "./settings"

/** Whole settings under a name that says where the file is going. */
export interface ExportPreset {
  id: string
  name: string
  /** One line on what it is for; empty for a person's own. */
  note: string
  settings: ExportConfig
}

/** A preset's menu line stays one line. */
export const PRESET_NAME_MAX = 60

const PLATFORM_AUDIO: ExportAudio = {
  enabled: true,
  codec: "aac",
  bitrate: 320_000,
  sampleRate: 48_000,
  loudness: -14,
  truePeak: -1,
}

/**
 * A `loudness` of null leaves the mix at its own level, so no peak limit is given either.
 */
const MASTER_AUDIO: ExportAudio = { enabled: true, codec: "pcm", bitDepth: 24, sampleRate: 48_000, loudness: null }

/**
 * `size` is either a `resolution`, the shorter side with the scene's shape kept, or a fixed
 * `width` and `height`. With 2160, a 1920x1080 scene is scaled by 2 to 3840x2160. The bitrate
 * given here takes precedence over the default that `videoBitrate` would pick by size.
 */
const platform = (bitrate: number, size: ExportVideo): ExportConfig => ({
  format: "mp4",
  video: { enabled: true, codec: "avc", ...size, rateControl: "vbr", bitrate },
  audio: PLATFORM_AUDIO,
})

/** The frame rate is the scene's in all of them. */
export const BUILTIN_PRESETS: readonly ExportPreset[] = [
  {
    id: "youtube-1080",
    name: "YouTube 1080p",
    note: "H.264 MP4, 1920x1080, 16 Mbps, AAC 320 kbps, -14 LUFS",
    settings: platform(16_000_000, { resolution: 1080 }),
  },
  {
    id: "youtube-4k",
    name: "YouTube 4K",
    note: "H.264 MP4, 3840x2160, 45 Mbps, AAC 320 kbps, -14 LUFS",
    settings: platform(45_000_000, { resolution: 2160 }),
  },
  {
    id: "vertical-1080",
    name: "Shorts, Reels, TikTok (9:16)",
    note: "H.264 MP4, 1080x1920, 16 Mbps, AAC 320 kbps, -14 LUFS",
    settings: platform(16_000_000, { width: 1080, height: 1920 }),
  },
  {
    id: "vimeo-1080",
    name: "Vimeo 1080p",
    note: "H.264 MP4, 1920x1080, 20 Mbps, AAC 320 kbps, -14 LUFS",
    settings: platform(20_000_000, { resolution: 1080 }),
  },
  {
    id: "master-prores-hq",
    name: "Master, ProRes 422 HQ",
    note: "QuickTime, scene size, 24-bit PCM, level as mixed",
    settings: { format: "mov", video: { enabled: true, codec: "prores", profile: "422hq" }, audio: MASTER_AUDIO },
  },
  {
    id: "audio-wav",
    name: "Audio only, WAV",
    note: "24-bit PCM, 48 kHz",
    settings: { format: "wav", video: { enabled: false }, audio: MASTER_AUDIO },
  },
  {
    id: "audio-mp3",
    name: "Audio only, MP3",
    note: "320 kbps, 48 kHz",
    settings: {
      format: "mp3",
      video: { enabled: false },
      audio: { enabled: true, codec: "mp3", bitrate: 320_000, sampleRate: 48_000, loudness: null },
    },
  },
]

/**
 * Gives undefined for an id that is not built in, so callers have to handle that case.
 */
export function builtinPreset(id: string): ExportPreset | undefined {
  return BUILTIN_PRESETS.find((preset) => preset.id === id)
}
