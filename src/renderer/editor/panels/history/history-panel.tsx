import { For, Show } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { Icon } from "../../ui/icon"
import styles from "./history-panel.module.css"
import { stepsOf } from "./steps"

/** What was done to the project, and the way back to each state. */
export function HistoryPanel(props: { project: Pick<EditorProject, "undoState" | "jump"> }) {
  return (
    <ol class={styles.steps}>
      <For each={stepsOf(props.project.undoState())}>
        {({ label, icon, by }) => (
          <li>
            <button
              type="button"
              class={styles.step}
              aria-current={by === 0 ? "step" : undefined}
              data-undone={by > 0 ? "" : undefined}
              onClick={() => props.project.jump(by)}
            >
              <span>
                <Show when={icon}>{(icon) => <Icon name={icon()} size={14} />}</Show>
              </span>
              {label}
            </button>
          </li>
        )}
      </For>
    </ol>
  )
}
