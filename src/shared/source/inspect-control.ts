/** The kinds of control that an `@inspect` comment may ask for. */
export const CONTROL_TYPES = ["number", "boolean", "color", "text", "font", "select"] as const

export type ControlType = (typeof CONTROL_TYPES)[number]

/** A control of the inspector that changes a constant of a project's source. */
export interface InspectControl {
  file: string
  /** The constant's name. */
  name: string
  /** `<file>:<name>`: the live value's key wherever it is passed on. */
  key: string
  type: ControlType
  /** What the source says. */
  value: number | boolean | string
  min?: number
  max?: number
  step?: number
  /** What a select offers. */
  options?: string[]
  label: string
  /** The folders that the control sits in, joined by " / ". */
  group?: string
}
