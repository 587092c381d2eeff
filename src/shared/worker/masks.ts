// How an object is followed through a video, and what is drawn of its mask.

import type { Findings } from "../mask/findings"

/** The graphs that the model is made of. */
export type SamGraph = "visionEncoder" | "maskDecoder" | "memoryEncoder" | "memoryAttention" | "pointerTpos"
export type SamFile = "constants" | SamGraph

/** On WebAssembly the processor does the work, which any machine can. */
export type Backend = "webgpu" | "wasm"

/** A point on the frame, from 0 to 1 across and down. */
export interface Prompt {
  x: number
  y: number
  /** 1 is on the object, 0 is not; 2 and 3 are the top left and the bottom right of a box around it. */
  label: number
}

/** What this machine can run the model on. */
export interface SamDevice {
  webgpu: boolean
  adapter: { vendor: string; architecture: string; f16: boolean } | null
  backend: Backend
}

export interface SamModelFiles {
  /** The model's release, which tells it from all others. */
  repo: string
  /** The side of the square that it sees. */
  imageSize: number
  /** Where it has to run; without it, where it runs best. */
  backend?: Backend
  /** Absolute paths. */
  files: Record<SamFile, string>
}

export interface SegmentOrder {
  spec: SamModelFiles
  /** The absolute path of the video, and what whoever asked calls it. */
  path: string
  source: string
  /** Of the video. Its frame `i` is on screen at `i / fps`. */
  fps: number
  width: number
  height: number
  /** What shows the object, on one frame. */
  points: Prompt[]
  seedFrame: number
  /** The frames in which it is followed. */
  first: number
  count: number
  /** Finds the object on that one frame, and follows it nowhere. */
  preview?: boolean
  /** Names a track, for reports of how far it is. */
  jobId?: string
}

export interface Segmented extends Findings {
  backend: Backend
  /** The cells of a mask, across and down. */
  grid: number
  /** Some of the frames, for people and agents to look at. */
  frames: { index: number; field: Int8Array }[]
  /** The mask file of a track. */
  mask?: Uint8Array
}

export interface Masked {
  png: Uint8Array
  /** The mask's cells, `grid` across and down; null for a frame without one. */
  field: Int8Array | null
}

/** What showed the object, from 0 to 1 across and down. */
export interface PromptMarks {
  points?: readonly Point[]
  exclude?: readonly Point[]
  box?: readonly [left: number, top: number, right: number, bottom: number]
}

export interface Point {
  x: number
  y: number
}
