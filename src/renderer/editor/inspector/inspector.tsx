import { createMemo, Match, Show, Switch } from "solid-js"
import type { SceneNode } from "../../../runtime/scene/node"
import type { EditorProject } from "../project/editor-project"
import { FieldGestures } from "../ui/fields/number-field"
import { ElementPanel } from "./element/element-panel"
import styles from "./inspector.module.css"
import { createProperties, PropertiesProvider } from "./properties"
import { SeveralPanel } from "./several/several-panel"
import { StagePanel } from "./stage/stage-panel"

/** Properties: shows and sets what is selected, or the stage while nothing is. */
export function Inspector(props: { project: EditorProject }) {
  const properties = createProperties(props.project)
  const nodes = props.project.selectedNodes
  /** Each build brings new nodes. While they stand for the same element, its panel stays, with its focus and scroll. */
  const only = createMemo(() => (nodes().length === 1 ? identity(nodes()[0]!) : undefined))
  const node = createMemo<SceneNode>((last) => nodes()[0] ?? last!)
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
          <Match when={only()}>
            <Show when={only()} keyed>
              <div class={styles.panel}>
                <ElementPanel node={node()} />
              </div>
            </Show>
          </Match>
        </Switch>
      </FieldGestures.Provider>
    </PropertiesProvider>
  )
}

const identity = ({ tag, source, uid }: SceneNode) => `${tag} ${source ?? uid}`
