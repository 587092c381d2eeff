import type { Damage, MediaType } from "./probe"

/** What a `src` names, as the main process found it. */
export interface ResolvedMedia {
  /** The file's absolute path, or a web address. */
  abs: string
  /** Changes when the file is replaced; absent where there is none. */
  stamp?: string
  /** Why the file can't be reached; the facts are then what it was last. */
  offline?: string
  info: ResolvedInfo
}

export interface ResolvedInfo {
  type: MediaType | "sequence" | "remote"
  damage?: Damage
  /** Seconds; images have none. */
  duration?: number
  width?: number
  height?: number
  hasAudio?: boolean
  /** Channels of the sound track that plays. */
  audioChannels?: number
  /** Which of the file's sound tracks plays, where it isn't the first. */
  audioTrack?: number
  hasVideo?: boolean
  /** The average rate. */
  fps?: number
  nominalFps?: number
  /** Seconds until its first frame, where the sound begins before it. */
  firstFrame?: number
  /** What a browser's player shows as the time where the film begins: some recorders' clocks run on from film to film. */
  clockStart?: number
  /** A browser's player doesn't show it as an export does, in its colours or in time. */
  playsOtherwise?: boolean
  /** An image sequence's pictures: how many, and their paths in order. */
  frames?: number
  frameFiles?: string[]
}
