/*
 * Shows one child node of an element in short: a button with its name that selects it, a button
 * that removes it, and the fields handed in. The fields take no node themselves. Each item wraps
 * them in a provider with a shown element of its own, so that they edit this child and not the
 * element whose panel stands around it.
 */
import { For, type JSX } from "solid-js"
import type { SceneNode } from "../../../../../runtime/scene/node"
import type { Edit } from "../../../../../shared/source/edits"
import { IconButton } from "../../../ui/buttons/button"
import { useProperties } from "../../properties"
import type { Prop } from "../../props/prop"
import { PropField } from "../../props/prop-field"
import { createShownElement, ShownElementProvider } from "../../props/shown-element"
import styles from "./child-item.module.css"

/** An effect, a style or an animation of the element, with what is set of it most. The rest shows once it is selected. */
export function ChildItem(props: {
  node: SceneNode
  name: string
  fields?: readonly Prop[]
  /** Stands beside the name. */
  aside?: JSX.Element
  children?: JSX.Element
}) {
  const panel = useProperties()
  const { project, write } = panel
  const { source } = props.node
  // A node without a source has no place in the code to remove it from, so the list of edits is
  // empty.
  const remove = (): Edit[] => (source ? [{ kind: "remove", source }] : [])
  return (
    <div class={styles.item}>
      <header>
        <button
          type="button"
          class={styles.name}
          data-hidden={props.node.props.hidden ? "" : undefined}
          data-tip="Show all of its properties"
          onClick={() => project.selection.select(source)}
        >
          {props.name}
        </button>
        {props.aside}
        <IconButton icon="close" label="Remove" iconSize={14} onClick={() => write(remove())} />
      </header>
      <ShownElementProvider value={createShownElement(panel, () => props.node)}>
        <For each={props.fields}>{(prop) => <PropField prop={prop} />}</For>
      </ShownElementProvider>
      {props.children}
    </div>
  )
}
