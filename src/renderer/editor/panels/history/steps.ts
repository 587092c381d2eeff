import type { UndoState } from "../../../../shared/source/undo-state"
import type { IconName } from "../../ui/icon"

/** A state of the project that history leads to. */
export interface Step {
  label: string
  icon?: IconName
  /** How many steps lead there, back when negative; 0 is how the project stands now. */
  by: number
}

/** Every state that history keeps, the oldest first. */
export function stepsOf({ steps = [], redoSteps = [], trimmed }: UndoState): Step[] {
  const done = steps.map((label, i) => ({ label, icon: iconOf(label), by: i + 1 - steps.length }))
  const undone = redoSteps.map((label, i) => ({ label, icon: iconOf(label), by: i + 1 }))
  return [{ label: trimmed ? "Oldest kept step" : "Open", by: -steps.length || 0 }, ...done, ...undone]
}

/** The first pattern that fits a step's label gives its icon. */
const ICONS: readonly (readonly [label: RegExp, icon: IconName])[] = [
  [/^(split|add edit|razor)/i, "razor"],
  [/^(add|paste|insert|duplicate)/i, "plus"],
  [/^(delete|remove|clear|lift|extract|ripple delete)/i, "trash"],
  [/^(trim|ripple|roll|slip|slide|extend)/i, "ripple"],
  [/^(move|nudge|send|bring|arrange)/i, "cursor"],
  [/^(edit text|rename)/i, "type"],
  [/^(group|ungroup)/i, "folder"],
  [/marker/i, "marker"],
  [/keyframe/i, "diamond"],
]

export function iconOf(label: string): IconName {
  return ICONS.find(([pattern]) => pattern.test(label))?.[1] ?? "square"
}
