// Pictures of films for people and agents to look at.

import type { FilmOrder } from "./films"

export interface CaptureOrder extends FilmOrder {
  /** The scene's. */
  id: string
  /** Times from the work area's start, or back from its end. */
  times?: readonly (number | string)[]
  /** A picture for each time in place of sheets. */
  separate?: boolean
  perSheet?: number
  /** Values for the project's `@inspect` constants. */
  inspect?: Record<string, unknown>
}

export interface CapturedImage {
  /** "01s05f", or the first and the last one on a sheet: "01s-03s". */
  timecode: string
  png: Uint8Array
}

export interface MotionWindow {
  /** What moves it: "fade in". */
  what: string
  start: number
  end: number
}

export interface Motion {
  /** The element's address. */
  source: string | null
  /** The id of its scene. */
  scene: string
  /** When the element plays, in seconds of the scene. */
  start: number
  end: number
  windows: MotionWindow[]
  images: CapturedImage[]
}

export interface Sheet {
  png: Uint8Array
  /** The first and the last cell on it. */
  from: number
  to: number
}

export interface SheetOrder {
  images: readonly { png: Uint8Array; label?: string }[]
  /** The pictures' own size, where it is not that of the first. */
  frame?: { width: number; height: number }
  perSheet?: number
}

export interface FilmstripOrder {
  /** A PNG for each cell; one that is missing leaves its cell black. */
  frames: readonly (Uint8Array | null)[]
  scale: number
  /** The footage's width over its height. */
  aspect: number
  secPerCell: number
  /** The footage's rate. */
  fps: number
  /** The time of the first cell. */
  start: number
}

export interface WaveformOrder {
  /** Levels from 0 to 255, one for each bar. */
  peaks: Uint8Array
  /** Stretches of peaks, each without its end. */
  silences: readonly { start: number; end: number }[]
  scale: number
  /** The seconds that the picture covers. */
  duration: number
  /** The rate for the ruler. */
  fps: number
  /** The time of the first peak. */
  start: number
}
