import { For, Show } from "solid-js"
import { showExport } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { Button, IconButton } from "../../ui/buttons/button"
import { Progress } from "../../ui/notices/progress"
import { fileName } from "../file-path"
import { showInFolder } from "../show-in-folder"
import { exportJobs } from "./export-jobs"
import { isRunning, jobStatus } from "./job-status"
import styles from "./jobs.module.css"

const MOST_SHOWN = 8
/** The project's exports in brief, beside the tabs of Program: there they cover no picture. The queue tells all of it. */
export function Jobs(props: { project: EditorProject }) {
  const { project } = props
  const jobs = exportJobs(project.main)
  const shown = () => jobs.shownOverProgram(project).slice(0, MOST_SHOWN)
  return (
    <Show when={shown().length > 0}>
      <ul class={styles.jobs} aria-label="Exports">
        <For each={shown()}>
          {(job) => (
            <li data-state={job.state}>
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
