import { createMemo, Match, Show, Switch } from "solid-js"
import type { SceneNode } from "../../../runtime/scene/node"
import type { EditorProject } from "../project/editor-project"
import { FieldGestures } from "../ui/fields/numbers/number-field"
import { ElementPanel } from "./element/element-panel"
import styles from "./inspector.module.css"
import { createProperties, PropertiesProvider } from "./properties"
import { SeveralPanel } from "./several/several-panel"
import { StagePanel } from "./stage/stage-panel"

/** Properties: shows and sets what is selected, or the stage while nothing is. */
export function Inspector(props: { project: EditorProject }) {
  const properties = createProperties(props.project)
  const nodes = props.project.selection.nodes
  let panel: HTMLDivElement | undefined

  /**
   * The fields stay for the next element of the same kind: each build brings new ones, and each click another. But what
   * somebody is typing or dragging when something else is selected was meant for the element before.
   */
  const fields = createMemo<{ tag: string; element: string } | undefined>((last) => {
    if (nodes().length !== 1) return undefined
    const { tag, source, uid } = nodes()[0]!
    const element = source ?? String(uid)
    const isBusy = properties.isDragging() || panel?.contains(document.activeElement)
    if (last?.tag !== tag || (last.element !== element && isBusy)) return { tag, element }
    last.element = element
    return last
  })

  function Fields({ mine }: { mine: object }) {
    const node = createMemo<SceneNode>((last) => (fields() === mine ? nodes()[0]! : last!))
    return (
      <div ref={panel} class={styles.panel}>
        <ElementPanel node={node()} />
      </div>
    )
  }

  return (
    <PropertiesProvider value={properties}>
      <FieldGestures.Provider value={properties.gestures}>
        <Switch>
          <Match when={nodes().length === 0}>
            <div class={styles.panel}>
              <StagePanel />
            </div>
          </Match>
          <Match when={nodes().length > 1}>
            <div class={styles.panel}>
              <SeveralPanel nodes={nodes()} />
            </div>
          </Match>
          <Match when={fields()}>
            <Show when={fields()} keyed>
              {(mine) => <Fields mine={mine} />}
            </Show>
          </Match>
        </Switch>
      </FieldGestures.Provider>
    </PropertiesProvider>
  )
}
