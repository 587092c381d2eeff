// What a check of a film tells.

export type FindingCode =
  | "no-visuals"
  | "black-frames"
  | "zero-duration"
  | "never-visible"
  | "timing-warning"
  | "transparent"
  | "source-error"
  | "source-warning"
  | "grade-warning"
  | "shader-error"
  | "frame-rate-mismatch"
  | "sync-failed"
  | "cut-warning"

/** A finding as it is told. */
export interface Issue {
  code: FindingCode
  severity: "warning" | "error"
  message: string
  /** The address of the element that it is about. */
  node?: string
  /** In seconds. */
  ranges?: Range[]
}

export interface Range {
  start: number
  end: number
}

export interface FilmCheck {
  stats: CheckStats
  issues: Issue[]
}

interface CheckStats {
  nodes: number
  byKind: Record<string, number>
  depth: number
  /** Seconds. */
  duration: number
  /** Of a scene: its rate, where that comes from, and the footage that gives it. */
  frameRate?: { fps: number; from: "scene" | "footage" | "default"; footage?: string }
  /** Clips that were placed by their sound, by address. */
  sync?: { node?: string; to?: string; offset: number; confidence: number; start: number }[]
}
