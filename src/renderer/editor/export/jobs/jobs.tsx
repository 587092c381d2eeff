/*
 * Shows a single export in a compact strip, with actions that depend on its state. The job list
 * shared through the main process supplies the candidates, and one of them is picked whenever that
 * list or a state changes. A running job gets a progress bar and Cancel; an ended one gets its
 * status, a link that suits the outcome, and Dismiss. Further jobs are merely counted, and the
 * count leads to the export page.
 */
import { Show } from "solid-js"
import { showExport } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { Button, IconButton } from "../../ui/buttons/button"
import { Progress } from "../../ui/notices/progress"
import { fileName } from "../file-path"
import { showInFolder } from "../show-in-folder"
import { exportJobs } from "./export-jobs"
import { isRunning, jobStatus } from "./job-status"
import styles from "./jobs.module.css"

/** The export at work, else the newest, beside the tabs of Program: there it covers no picture. The queue tells all. */
export function Jobs(props: { project: EditorProject }) {
  const { project } = props
  const jobs = exportJobs(project.main)
  const listed = () => jobs.shownOverProgram(project)
  // A job at work wins over a newer one that still waits: with b queued in front of a rendering, a
  // is shown. If none is at work, the first of the list is taken, and an empty list gives
  // undefined, which hides the strip.
  const shown = () => listed().find((job) => isRunning(job) && job.state !== "queued") ?? listed()[0]
  // Being keyed, the section is built anew when another record is picked, so job can be used as a
  // plain value inside. Progress within the same record updates in place.
  return (
    <Show when={shown()} keyed>
      {(job) => (
        <section class={styles.job} aria-label="Exports" data-state={job.state}>
          <b data-tip={job.path}>{fileName(job.path)}</b>
          <Show
            when={isRunning(job)}
            fallback={
              <>
                <p data-tip={jobStatus(job, Date.now())}>{jobStatus(job, Date.now())}</p>
                <Show when={job.state === "done"}>
                  <Button kind="link" onClick={() => showInFolder(project.main, job.path)}>
                    Show
                  </Button>
                </Show>
                <Show when={job.state === "failed"}>
                  <Button kind="link" onClick={showExport}>
                    Details
                  </Button>
                </Show>
              </>
            }
          >
            <Progress label={`Export of ${fileName(job.path)}`} value={job.progress} />
            <Button kind="link" onClick={() => jobs.cancel(job.jobId)}>
              Cancel
            </Button>
          </Show>
          <Show when={listed().length > 1}>
            <Button kind="link" tip="Show all exports" onClick={showExport}>
              {`+${listed().length - 1}`}
            </Button>
          </Show>
          <Show when={!isRunning(job)}>
            <IconButton icon="close" iconSize={13} label="Dismiss" onClick={() => jobs.dismiss(job.jobId)} />
          </Show>
        </section>
      )}
    </Show>
  )
}
