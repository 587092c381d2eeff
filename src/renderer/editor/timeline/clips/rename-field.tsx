import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import { displayName } from "../../elements/names"
import { NameEdit } from "../../ui/fields/text/name-edit"
import type { Timeline } from "../timeline"
import styles from "./rename-field.module.css"

/** The clip's name, while it is typed in its place. `left` is how far that lies from the clip's start, in pixels. */
export function RenameField(props: { timeline: Timeline; node: SceneNode; left: number }) {
  const { timeline, node } = props
  const element = node instanceof CutPart ? node.cut : node
  const name = displayName(element)

  function end(typed = ""): void {
    timeline.marks.setRenaming(null)
    const next = typed.trim()
    if (next !== "" && next !== name) void timeline.project.edits.setProps(element, { name: next })
  }

  return (
    <div
      class={styles.field}
      style={{ left: `${props.left + 2}px` }}
      on:pointerdown={(event) => event.stopPropagation()}
    >
      <NameEdit isPlain name={name} onEnd={end} />
    </div>
  )
}
