// A scene as the hidden worker resolves it for other programs. Its times are seconds in the output, which starts at 0.

import type { OfflineMedia } from "../export/offline"

export interface HandoffPlan {
  scene: {
    id: string
    name: string
    width: number
    height: number
    fps: number
    duration: number
  }
  /** In the order in which the scene lists its elements. */
  clips: HandoffClip[]
  /** The words of all captions, by their start. */
  words: HandoffWord[]
  /** How many captions had a transcript, with or without words in this range. */
  captions: number
  /** The files that can't be read, where the timeline has gaps, and captions that can't be made. */
  offline: OfflineMedia[]
  /** The paths of all files that the film plays. */
  plays?: string[]
  /** How many elements no timeline file can hold, by the word for them: "text", "shapes". */
  left: Record<string, number>
}

export interface HandoffClip {
  /** The element's address. */
  element: string | null
  kind: "video" | "audio" | "image"
  /** The absolute path of its file. */
  path: string
  at: number
  duration: number
  /** Seconds in the file. */
  sourceIn: number
  /** Its picture there is that of so many seconds later, as the clip lies between frames. */
  pictureLead?: number
  /** Seconds of the file per second of output; 1 for stills. */
  rate: number
  hasVideo: boolean
  /** Muted clips have no sound. */
  hasAudio: boolean
  /** The clip's own volume. */
  volumeDb: number
  /** It gets louder or lower while it plays, by keyframes or fades: `volumeDb` is where it begins. */
  hasMovingLevel: boolean
  /** Moved, sized, cropped, faded or changed in its look, which a timeline file does not say. */
  styled: boolean
}

export interface HandoffWord {
  text: string
  start: number
  end: number
}
