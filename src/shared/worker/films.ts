// What the hidden worker is asked of a film, and what it finds there.

import type { AudioClip, ExportRange } from "../export/plan"

/** Which film a call is about, and with whose eyes it is looked at. */
export interface FilmOrder {
  projectId: string
  /** The key of an agent that may not see every file. */
  reader?: string
}

export interface SceneRequest extends FilmOrder {
  /** The scene's. */
  id: string
  range?: ExportRange
}

export interface SceneSound {
  clips: AudioClip[]
  /** Where it begins in the scene. */
  start: number
  duration: number
}

/** What is heard in a scene whose captions show what it says. */
export interface SpokenScene {
  clips: AudioClip[]
  /** Every file that plays in it could be found. */
  isWhole: boolean
}

/** When a clip and what plays beside it begin, in seconds of their scene. */
export interface ClipSurroundings {
  /** Frames a second of its scene. */
  fps: number
  start: number
  /** Seconds of its file that the clip plays in one of the scene. */
  speed: number
  /** What doesn't go by the clip's own time, by address. A group stands for all that it holds. */
  beside: { source: string; start: number }[]
  /**
   * What `syncTo` ties to the clip as a whole, and the clip itself where it is tied to another. `start` says in their own
   * words where they lie.
   */
  synced: { source: string; start: number }[]
}

/** A transcript that is made from a scene's own sound. */
export interface Generation {
  /** The address of the captions that asked for it. */
  element?: string
  state: "running" | "done" | "failed"
  error?: string
  /** It failed because the scene has no words. */
  isNothingSaid?: boolean
}

/** What an agent should know of a project before it works on it. */
export interface FilmContext {
  fontFamilies: string[]
  generations: Generation[]
  scenes: SceneFacts[]
}

interface SceneFacts {
  id?: string
  name: NonNullable<unknown> | null
  width: unknown
  height: unknown
  fps: number
  duration: number
  active: boolean
  markers: { id: string | null; time: number; duration: number; name: string; comment: string; color: string }[]
}
