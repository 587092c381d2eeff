import type { SceneNode } from "../../../runtime/scene/node"
import { round } from "../../../shared/numbers"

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

export interface Finding {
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

export const warning = (code: FindingCode, message: string, node?: SceneNode): Finding => ({
  code,
  severity: "warning",
  message,
  node: node?.source,
})

export const error = (code: FindingCode, message: string, node?: SceneNode): Finding => ({
  ...warning(code, message, node),
  severity: "error",
})

export const rounded = ({ start, end }: Range): Range => ({ start: round(start), end: round(end) })
