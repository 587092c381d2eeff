import type { Accessor } from "solid-js"
import type { Props } from "../../../../runtime/scene/node"
import type { KeyCtl } from "../../ui/fields/key-toggle"
import type { ValueGesture } from "../../ui/fields/value-gesture"

/** What the controls of the panel read of the grade, and their way to change it. */
export interface Grading {
  /** As they are at the playhead. */
  props: Accessor<Readonly<Props>>
  /** Takes hold of values; `label` names the step of history. */
  begin(label: string): ValueGesture<Readonly<Props>>
  set(values: Readonly<Props>, label: string): void
  /** The keyframes of a number. */
  keys(prop: string): KeyCtl
  /** The pixels that curves and wheels have. */
  plotWidth: Accessor<number>
}
