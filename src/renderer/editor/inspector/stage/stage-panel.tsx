/*
 * Lists the stage's background and, group by group, a field for each constant that asks for one.
 * The background goes straight into a source edit, while each `ControlField` writes for itself.
 * Without a single control a hint takes the place of the groups.
 */
import { For, Show } from "solid-js"
import { ColorField } from "../../ui/fields/colors/color-field"
import { useProperties } from "../properties"
import { Note, Section, Wide } from "../section"
import { ControlField } from "./control-field"
import { groupsOf } from "./control-groups"
import styles from "./stage-panel.module.css"

/** What shows while nothing is selected: the stage, and the constants of the source that ask for a control. */
export function StagePanel() {
  const { project, live, write } = useProperties()
  const stage = () => {
    // Called for its subscription: the mount is looked up again when the shape of the picture
    // changes.
    project.picture.shape()
    return project.picture.mount()?.world.stage
  }

  function setBackground(background: string | undefined): void {
    // The field exists only inside the `Show` for a mounted stage, so there is one here. A stage
    // without a source has nowhere to write to and stays as it is.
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
      <For each={groupsOf(project.build.controls())}>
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
      <Show when={project.build.controls().length === 0}>
        <div class={styles.hint}>
          <Note>Select a clip in the timeline or the Program monitor to see its properties.</Note>
        </div>
      </Show>
    </>
  )
}
