/*
 * Shows the queue, the preview and the settings of the open scene's export, with a form that
 * depends on the destination. The export form is looked up by scene id, and a change of form reads
 * its stored settings and checks for missing media. Later changes to the project repeat the media
 * check after a pause. Without a scene there is no form, and a notice stands in its place.
 */
import { createEffect, createMemo, Match, on, onCleanup, Show, Switch } from "solid-js"
import { normalizeExport } from "../../../shared/export/settings"
import type { EditorProject } from "../project/editor-project"
import { Tabs } from "../ui/buttons/tabs"
import { Empty } from "../ui/notices/empty"
import { DESTINATIONS, destination, setDestination } from "./destination"
import styles from "./export-page.module.css"
import { exportFormOf } from "./form/export-form"
import { FileForm } from "./form/file-form"
import { HandoffView } from "./handoff/handoff-view"
import { Queue } from "./jobs/queue"
import { ExportPreview } from "./preview/export-preview"
import { YouTubePanel } from "./publish/form/youtube-panel"

/** What missing media costs a look at the whole scene, so it waits for the end of a burst of changes. */
const CHECK_AFTER_MS = 400

/** From the open scene to a file: what is exported, how, and what became of it. */
export function ExportPage(props: { project: EditorProject }) {
  const { project } = props
  // By the scene's id: a new build makes another node, and a field that is being edited stays.
  const form = createMemo(() => {
    const id = project.picture.scene()?.id
    return id === undefined ? undefined : exportFormOf(project, id)
  })
  // Settings are null until they are read, and normalizing fills them in, so the preview has video
  // settings from the start.
  const video = () => normalizeExport(form()?.settings()).video
  let checking: ReturnType<typeof setTimeout> | undefined

  // Tracks the form alone: a signal read while reloading or checking doesn't run this again.
  createEffect(
    on(form, (form) => {
      void form?.reload()
      void form?.checkOffline()
    }),
  )

  function checkSoon(): void {
    clearTimeout(checking)
    // The form is looked up when the timer fires, so after a switch of scene the one now open is
    // checked.
    checking = setTimeout(() => form()?.checkOffline(), CHECK_AFTER_MS)
  }
  // Another project's change stops at the comparison and doesn't put off a check that is waiting.
  const isOurs = (id: string) => id === project.id && checkSoon()
  const stops = [
    project.main.on("project:changed", isOurs),
    project.main.on("project:assets-changed", isOurs),
    project.main.on("project:asset-library-changed", checkSoon),
  ]
  // Without this, a waiting timer and the three listeners would outlive the page.
  onCleanup(() => {
    clearTimeout(checking)
    for (const stop of stops) stop()
  })

  return (
    <section class={styles.page} aria-label="Export" data-part="export">
      <div>
        <Queue project={project} />
        <ExportPreview project={project} video={video()} />
        <section class={styles.settings} aria-label="Settings">
          <Tabs label="Destination" tabs={DESTINATIONS} chosen={destination()} onChoose={setDestination} />
          <Show when={form()} keyed fallback={<Empty>Open a scene to export it.</Empty>}>
            {(form) => (
              <Switch>
                <Match when={destination() === "file"}>
                  <FileForm project={project} form={form} />
                </Match>
                <Match when={destination() === "handoff"}>
                  <HandoffView project={project} scene={project.picture.scene()!} />
                </Match>
                <Match when={destination() === "youtube"}>
                  <YouTubePanel project={project} scene={project.picture.scene()!.id!} exporting={form} />
                </Match>
              </Switch>
            )}
          </Show>
        </section>
      </div>
    </section>
  )
}
