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

export type HdrTransfer = "hlg" | "pq"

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
  /** The matrix that players read the colours with: the one that the file names, or the one that they take for it. */
  colorSpace?: string
  /** It was made for screens that are brighter than a page: hybrid log-gamma, or the perceptual quantizer. */
  hdr?: HdrTransfer
  /** Its brightness goes from 0 to 255, not from 16 to 235. */
  isFullRange?: true
  /** The picture comes with a second one that holds its transparency. */
  alphaLayer?: true
  sampleRate?: number
  channels?: number
}
