import { For, Show } from "solid-js"
import type { InspectControl } from "../../../../shared/source/inspect-control"
import { ColorField } from "../../ui/fields/color-field"
import { useProperties } from "../properties"
import { Note, Section, Wide } from "../section"
import { ControlField } from "./control-field"
import styles from "./stage-panel.module.css"

/** What shows while nothing is selected: the stage, and the constants of the source that ask for a control. */
export function StagePanel() {
  const { project, live, write } = useProperties()
  const stage = () => {
    project.shape()
    return project.mount()?.world.stage
  }

  function setBackground(background: string | undefined): void {
    const { source, keyed } = stage()!
    if (source) write([{ kind: "set", source, props: { background }, keyed }])
  }

  return (
    <>
      <header class={styles.title}>
        <h2>Stage</h2>
      </header>
      <Show when={stage()}>
        {(stage) => (
          <div class={styles.background}>
            <ColorField label="Background" value={live(stage()).background} onChange={setBackground} />
          </div>
        )}
      </Show>
      <For each={groupsOf(project.controls())}>
        {({ title, controls }) => (
          <Section title={title} hasLongLabels>
            <For each={controls}>
              {(control) => (
                <Wide>
                  <ControlField control={control} />
                </Wide>
              )}
            </For>
          </Section>
        )}
      </For>
      <Show when={project.controls().length === 0}>
        <div class={styles.hint}>
          <Note>Select a clip in the timeline or the Program monitor to see its properties.</Note>
        </div>
      </Show>
    </>
  )
}

/** In the order in which the first control of each comes. */
export function groupsOf(controls: readonly InspectControl[]) {
  const groups = new Map<string, InspectControl[]>()
  for (const control of controls) {
    const title = control.group ?? "Variables"
    groups.set(title, [...(groups.get(title) ?? []), control])
  }
  return Array.from(groups, ([title, controls]) => ({ title, controls }))
}
