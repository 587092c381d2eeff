import type { Point } from "../../../../runtime/draw/matrix"

/** The pointer on the monitor, and the keys that are held with it. */
export interface Pointer extends Point {
  shift: boolean
  alt: boolean
  /** Cmd or Ctrl. */
  mod: boolean
}

/** What a press on the picture has begun. */
export interface Drag {
  cursor?: string
  /** Follows from the first pixel on; others wait until the press is no click any more. */
  isImmediate?: boolean
  move(to: Pointer): void
  /** The button is let go, or the pointer leaves the picture. */
  drop(hasMoved: boolean, at: Pointer): void
  cancel(): void
}
