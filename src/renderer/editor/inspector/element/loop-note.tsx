/*
 * Offers to unroll a loop when all the given nodes come from the same one, and shows nothing
 * otherwise. The mark they share is also what the button hands to unroll.
 */
import { Show } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { Button } from "../../ui/buttons/button"
import { useProperties } from "../properties"
import { Note } from "../section"
import styles from "./loop-note.module.css"
import { unroll } from "./unroll"

/** Tells why elements of one loop can't all be set one by one, and how they could. */
export function LoopNote(props: { nodes: readonly SceneNode[] }) {
  const { project } = useProperties()
  const loop = () => {
    const [first, ...others] = props.nodes.map((node) => node.props.__loop)
    // With a single node there are no others, so its own mark is enough. Without nodes first is
    // undefined and no note shows.
    return typeof first === "string" && others.every((loop) => loop === first) ? first : undefined
  }
  return (
    <Show when={loop()}>
      {(loop) => (
        <div class={styles.loop}>
          <Note>Rendered by a loop: edits to one iteration go to overrides (keyed ids) or need the loop unrolled.</Note>
          <Button onClick={() => unroll(project, loop())}>Unroll loop</Button>
        </div>
      )}
    </Show>
  )
}
