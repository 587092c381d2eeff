import { For, Show } from "solid-js"
import type { JobView } from "../../../../shared/export/job"
import type { EditorProject } from "../../project/editor-project"
import { Button, IconButton } from "../../ui/buttons/button"
import { Progress } from "../../ui/notices/progress"
import { fileName } from "../file-path"
import { showInFolder } from "../show-in-folder"
import { exportJobs } from "./export-jobs"
import { isRunning, jobStatus } from "./job-status"
import styles from "./jobs.module.css"

const MOST_SHOWN = 8
/** The longest status that fits beside a name. */
const SHORT = 40

const isLong = (job: JobView) => !isRunning(job) && jobStatus(job, Date.now()).length > SHORT

/** The project's exports in brief, beside the tabs of Program: there they cover no picture. */
export function Jobs(props: { project: EditorProject }) {
  const { project } = props
  const jobs = exportJobs(project.main)
  const shown = () => jobs.shownOverProgram(project).slice(0, MOST_SHOWN)
  return (
    <Show when={shown().length > 0}>
      <ul class={styles.jobs} aria-label="Exports">
        <For each={shown()}>
          {(job) => (
            <li data-state={job.state} data-long={isLong(job) ? "" : undefined}>
              <b data-tip={job.path}>{fileName(job.path)}</b>
              <Show
                when={isRunning(job)}
                fallback={
                  <>
                    <p>{jobStatus(job, Date.now())}</p>
                    <Show when={job.state === "done"}>
                      <Button kind="link" onClick={() => showInFolder(project.main, job.path)}>
                        Show
                      </Button>
                    </Show>
                    <IconButton icon="close" iconSize={13} label="Dismiss" onClick={() => jobs.dismiss(job.jobId)} />
                  </>
                }
              >
                <Progress label={`Export of ${fileName(job.path)}`} value={job.progress} />
                <Button kind="link" onClick={() => jobs.cancel(job.jobId)}>
                  Cancel
                </Button>
              </Show>
            </li>
          )}
        </For>
      </ul>
    </Show>
  )
}
