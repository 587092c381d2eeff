import { round } from "../numbers"
import { heardTrack, type ProbeResult } from "./probe"

// The files of an asset library, by what they can be used as.

export const ASSET_KINDS = ["video", "audio", "image", "transcript", "lottie", "sequence", "other"] as const

export type AssetKind = (typeof ASSET_KINDS)[number]

/** The length in seconds of a new still: a dropped image, and the texts and shapes that the editor adds. */
export const STILL_SECONDS = 5

const EXTENSIONS: Partial<Record<AssetKind, string[]>> = {
  // Cameras write the last ones. ".ts" is code here.
  video: [".mp4", ".mov", ".m4v", ".webm", ".mkv", ".avi", ".ogv", ".mxf", ".mts", ".m2ts", ".mpg"],
  audio: [".mp3", ".m4a", ".aac", ".wav", ".ogg", ".opus", ".flac"],
  image: [".png", ".jpg", ".jpeg", ".webp", ".gif", ".bmp", ".avif", ".svg", ".tif", ".tiff"],
  transcript: [".srt", ".vtt", ".json"],
}

/** Of every file that a library knows what to do with, without the dot. */
export const MEDIA_EXTENSIONS: readonly string[] = Object.values(EXTENSIONS)
  .flat()
  .map((extension) => extension.slice(1))

/** A file's kind by its name alone; whether a ".json" is a Lottie animation only its content tells. */
export function kindOf(name: string): AssetKind {
  const extension = /[^/\\](\.[^./\\]*)$/.exec(name)?.[1]?.toLowerCase() ?? ""
  return ASSET_KINDS.find((kind) => EXTENSIONS[kind]?.includes(extension)) ?? "other"
}

/** What a library keeps of a file's probe, so that it can be listed, and its clips placed, without the file. */
export interface AssetProbe {
  duration?: number
  width?: number
  height?: number
  hasAudio?: true
  /** How many frames a sequence has. */
  frames?: number
  fps?: number
  codec?: string
  audioCodec?: string
  sampleRate?: number
  channels?: number
}

export function assetProbe(kind: AssetKind, { duration, width, height, tracks }: ProbeResult): AssetProbe {
  const video = kind === "video" ? tracks.find(({ type }) => type === "video") : undefined
  const audio = heardTrack(tracks)
  const facts = {
    duration,
    width,
    height,
    hasAudio: audio && true,
    fps: video?.fps && round(video.fps),
    codec: video?.codec,
    audioCodec: audio?.codec,
    sampleRate: audio?.sampleRate,
    channels: audio?.channels,
  }
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => value !== undefined && value !== null))
}
