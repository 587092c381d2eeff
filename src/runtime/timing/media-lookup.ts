import type { ResolvedInfo } from "../../shared/media/resolved-media"
import type { Transcript } from "../captions/transcript"
import type { SceneNode } from "../scene/node"

/** What timing asks of its host about media. It never waits: a later resolution hears what is unknown now. */
export interface MediaLookup {
  /** Nothing while the file is not known yet. */
  info(src: string, node: SceneNode): MediaInfo | undefined
  /** The transcript that a `<captions>` shows, once it is loaded. */
  transcript?(node: SceneNode): Transcript | null
  /** Where one recording lies in another; null while it is being measured. */
  sync?(reference: string, clip: string): SyncResult | null
}

/** The facts of a file. */
export type MediaInfo = Omit<ResolvedInfo, "type" | "frameFiles"> & {
  error?: string
  /** The file is in the library but can't be reached; the other facts are what it was. */
  offline?: boolean
}

/** `offset` is how many seconds into the reference the clip's own second 0 falls. */
export type SyncResult = { offset: number; confidence: number } | { error: string }
