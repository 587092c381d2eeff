// What probing says about a media file.

export type MediaType = "video" | "audio" | "image" | "transcript" | "lottie" | "other"

export interface ProbeResult {
  /** The file's name. */
  name: string
  path: string
  type: MediaType
  mimeType?: string
  /** Bytes. */
  size: number
  /** As shown, in pixels. */
  width?: number
  height?: number
  /** A Lottie's own rate; a video's is with its track. */
  fps?: number
  /** The container's name as the prober gives it. */
  format: string | null
  /** Seconds; images have none. */
  duration?: number
  /** Bits per second. */
  bitrate?: number
  tags?: Record<string, string>
  /** Of a film or sound that can't be played, or not to its end. */
  damage?: Damage
  /** In the file's order, without pictures that are only a cover. */
  tracks: ProbeTrack[]
}

/**
 * Colours that differ from a page's: hybrid log-gamma and the perceptual quantizer, for screens that are brighter, and the
 * wider ones of BT.2020 and of cinemas' and phones' screens.
 */
export type OtherColours = "hlg" | "pq" | "bt2020" | "p3"

export interface Damage {
  /** Sentences for people. */
  reason: string
  /** How many seconds of it can be played, where that is known. */
  until?: number
}

export interface ProbeTrack {
  id: number
  type: "video" | "audio" | "subtitle" | "data"
  codec: string | null
  language: string | null
  /** Seconds. */
  firstTimestamp: number
  duration: number | null
  /** Bits per second. */
  bitrate?: number
  /** How many frames the file says it has. */
  packetCount?: number
  /** As shown, once the picture is turned upright. */
  width?: number
  height?: number
  codedWidth?: number
  codedHeight?: number
  /** The average rate. */
  fps?: number
  /** The rate that the file names, which the average of one with changing rates can miss. */
  nominalFps?: number
  /** Degrees. */
  rotation?: number
  /** How a still was held, as Exif counts it: from 1 for upright to 8. */
  orientation?: number
  /** The matrix that players read the colours with: the one that the file names, or the one that they take for it. */
  colorSpace?: string
  otherColours?: OtherColours
  /** Its brightness goes from 0 to 255, not from 16 to 235. */
  isFullRange?: true
  /** The picture comes with a second one that holds its transparency. */
  alphaLayer?: true
  sampleRate?: number
  channels?: number
  /** Of several sound tracks, the one that plays. */
  isHeard?: true
}

/** The track that a file's sound is taken from. */
export function heardTrack(tracks: readonly ProbeTrack[]): ProbeTrack | undefined {
  return tracks.find(({ isHeard }) => isHeard) ?? tracks.find(({ type }) => type === "audio")
}

/** Its place among the file's sound tracks, from 0 on. */
export function heardPlace(tracks: readonly ProbeTrack[]): number {
  return Math.max(
    0,
    tracks.filter(({ type }) => type === "audio").findIndex(({ isHeard }) => isHeard),
  )
}

/** Sound may be stored with a run-up that is never heard, and some containers let it begin before the film does. */
const LONGEST_RUN_UP_S = 0.015

export const isMatroska = (format: string | null | undefined) => Boolean(format?.includes("matroska"))

/** How long before a film's first frame its file begins with nothing but such a run-up. */
export function runUpOf(format: string | null | undefined, tracks: readonly ProbeTrack[]): number {
  const video = tracks.find(({ type }) => type === "video")
  if (!video || !isMatroska(format)) return 0
  const early = video.firstTimestamp - Math.min(...tracks.map(({ firstTimestamp }) => firstTimestamp))
  return early <= LONGEST_RUN_UP_S ? early : 0
}

/** Players take footage that names no matrix for BT.709 from this size on, be it cut to a wide picture. */
export const isHighDefinition = (width: number, height: number) => width >= 1280 || height >= 720
