/*
 * Turns lengths, byte counts, codec names and probe results into short texts. What isn't known
 * becomes an empty text, so callers can show the results without checking them first. `mediaFacts`
 * gathers the texts about one file from its tracks, and falls back on the probe's own size and
 * rate.
 */
import { heardPlace, heardTrack, type ProbeResult } from "../../../shared/media/probe"
import { round } from "../../../shared/numbers"

// What people read of a media file.

/** A length: "4:24", and from an hour on "1:04:24". */
export function shortDuration(seconds: number | undefined): string {
  if (seconds === undefined || !Number.isFinite(seconds)) return ""
  // Part seconds are cut off, not rounded, and a negative length reads "0:00".
  const whole = Math.max(0, Math.floor(seconds))
  const two = (value: number) => String(value).padStart(2, "0")
  const minutes = Math.floor(whole / 60)
  if (minutes < 60) return `${minutes}:${two(whole % 60)}`
  // For 3864 seconds `minutes` is 64, which gives 1 hour, "04" and "24".
  return `${Math.floor(minutes / 60)}:${two(minutes % 60)}:${two(whole % 60)}`
}

/**
 * The largest comes first, because `formatBytes` takes the first unit that the count reaches. 1536
 * passes over GB and MB and reads "1.5 KB"; below 1024 none fits and plain bytes are shown.
 */
const UNITS = [
  { bytes: 2 ** 30, digits: 2, name: "GB" },
  { bytes: 2 ** 20, digits: 1, name: "MB" },
  { bytes: 2 ** 10, digits: 1, name: "KB" },
]

export function formatBytes(bytes: number | undefined): string {
  if (bytes === undefined) return ""
  const unit = UNITS.find((unit) => bytes >= unit.bytes)
  return unit ? `${(bytes / unit.bytes).toFixed(unit.digits)} ${unit.name}` : `${bytes} bytes`
}

const CODECS: Readonly<Record<string, string>> = {
  h264: "H.264",
  hevc: "HEVC",
  prores: "ProRes",
  vp8: "VP8",
  vp9: "VP9",
  av1: "AV1",
  mpeg4: "MPEG-4",
  mjpeg: "JPEG",
  png: "PNG",
  webp: "WebP",
  gif: "GIF",
  aac: "AAC",
  mp3: "MP3",
  opus: "Opus",
  vorbis: "Vorbis",
  flac: "FLAC",
  alac: "ALAC",
  ac3: "AC-3",
}

/** A codec as people call it, by the name that the prober gives it. */
export function codecName(codec: string | undefined): string {
  if (!codec) return ""
  // Every PCM variant reads the same. A codec missing from the table is put in capitals: "dnxhd"
  // reads "DNXHD".
  return codec.startsWith("pcm_") ? "PCM" : (CODECS[codec] ?? codec.toUpperCase())
}

/** Texts about a file; one that isn't known is empty. */
export interface MediaFacts {
  frameRate: string
  size: string
  videoCodec: string
  audio: string
  audioCodec: string
  format: string
  bitrate: string
}

/** A still has no frame rate, whatever its one frame says. */
export function mediaFacts(probe: ProbeResult | undefined, isStill = false): MediaFacts {
  const video = probe?.tracks.find(({ type }) => type === "video")
  const tracks = probe?.tracks ?? []
  const audio = heardTrack(tracks)
  // Counted only to tell whether the heard track needs naming: the first of two adds "track 1 of
  // 2".
  const sounds = tracks.filter(({ type }) => type === "audio").length
  const [width, height] = [video?.width ?? probe?.width, video?.height ?? probe?.height]
  const fps = video?.fps ?? probe?.fps
  // A rate, width or height of zero counts as unknown. The codecs keep the prober's names, such as
  // "h264", and don't go through `codecName` here.
  return {
    frameRate: fps && !isStill ? `${round(fps, 2)} fps` : "",
    size: width && height ? `${width} x ${height}` : "",
    videoCodec: video?.codec ?? "",
    audio: [
      audio?.sampleRate && `${audio.sampleRate} Hz`,
      audio?.channels && `${audio.channels} ch`,
      sounds > 1 && `track ${heardPlace(tracks) + 1} of ${sounds}`,
    ]
      .filter(Boolean)
      .join(" - "),
    audioCodec: audio?.codec ?? "",
    format: probe?.format ?? "",
    bitrate: probe?.bitrate ? `${(probe.bitrate / 1e6).toFixed(2)} Mbit/s` : "",
  }
}
