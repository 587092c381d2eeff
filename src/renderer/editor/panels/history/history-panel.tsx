import { createEffect, createMemo, Index, on, Show } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { Icon } from "../../ui/icon"
import styles from "./history-panel.module.css"
import { stepsOf } from "./steps"

/** What was done to the project, and the way back to each state. */
export function HistoryPanel({ project }: { project: Pick<EditorProject, "edits"> }) {
  const steps = createMemo(() => stepsOf(project.edits.undoState()))
  const current = createMemo(() => steps().findIndex(({ by }) => by === 0))
  let list!: HTMLOListElement
  createEffect(on(current, (at) => list.children[at]?.scrollIntoView({ block: "nearest" })))
  return (
    <ol ref={list} class={styles.steps}>
      {/* By place: a step that was pressed keeps the focus as the project moves there. */}
      <Index each={steps()}>
        {(step) => (
          <li>
            <button
              type="button"
              class={styles.step}
              aria-current={step().by === 0 ? "step" : undefined}
              data-undone={step().by > 0 ? "" : undefined}
              onClick={() => project.edits.jump(step().by)}
            >
              <span>
                <Show when={step().icon}>{(icon) => <Icon name={icon()} size={14} />}</Show>
              </span>
              {step().label}
            </button>
          </li>
        )}
      </Index>
    </ol>
  )
}
