import { onMount } from "solid-js"
import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import { displayName } from "../../elements/names"
import type { Timeline } from "../timeline"
import styles from "./rename-field.module.css"

/** The clip's name, while it is typed in its place. */
export function RenameField(props: { timeline: Timeline; node: SceneNode }) {
  const { timeline } = props
  const element = props.node instanceof CutPart ? props.node.cut : props.node
  const name = displayName(element)
  let field!: HTMLInputElement
  onMount(() => queueMicrotask(() => field.select()))

  function commit(): void {
    const typed = field.value.trim()
    if (timeline.renaming() === null) return
    timeline.setRenaming(null)
    if (typed !== "" && typed !== name) void timeline.project.setProps(element, { name: typed })
  }

  return (
    <input
      ref={field}
      class={styles.field}
      aria-label="Name"
      spellcheck={false}
      value={name}
      on:pointerdown={(event) => event.stopPropagation()}
      on:dblclick={(event) => event.stopPropagation()}
      on:keydown={(event) => {
        event.stopPropagation()
        if (event.key === "Escape") timeline.setRenaming(null)
        if (event.key === "Enter") field.blur()
      }}
      onBlur={commit}
    />
  )
}
