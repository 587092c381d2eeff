/*
 * Merges exports and publishes into one list sorted by start time, and draws each kind with its
 * own row. Both come from lists shared through the main process, so cancelling, retrying or
 * dismissing goes to the list and the rows follow from what it then holds. A clock signal, renewed
 * each second, is passed down to the export rows so that their time left moves without a new
 * report.
 */
import { createSignal, For, onCleanup, Show } from "solid-js"
import type { JobView } from "../../../../shared/export/job"
import type { EditorProject } from "../../project/editor-project"
import type { Main } from "../../project/main"
import { Button, IconButton } from "../../ui/buttons/button"
import { Empty } from "../../ui/notices/empty"
import { Progress } from "../../ui/notices/progress"
import { fileName, folderOf } from "../file-path"
import { publishing } from "../publish/account/accounts"
import { PublishRow } from "../publish/publish-row"
import { showInFolder } from "../show-in-folder"
import { exportJobs } from "./export-jobs"
import { isRunning, jobStatus, soundWarning } from "./job-status"
import styles from "./queue.module.css"

/** The project's exports and publishes, the newest first: how far each is, and what became of it. */
export function Queue(props: { project: EditorProject }) {
  const jobs = exportJobs(props.project.main)
  const publishes = publishing(props.project.main)
  // Records stay the same while they go on, so rows do, too.
  const rows = () => {
    // Both lists are spread into a new array before sorting, because sort works in place and would
    // otherwise reorder the shared ones.
    const sent = publishes.jobsOf(props.project.id)
    return [...jobs.of(props.project), ...sent].sort((a, b) => started(b) - started(a))
  }
  const [now, setNow] = createSignal(Date.now())
  // The time left moves on between reports.
  const ticking = setInterval(() => setNow(Date.now()), 1000)
  // Without this the interval would go on after the queue is closed, once more for each time it
  // was opened.
  onCleanup(() => clearInterval(ticking))
  // A jobId marks an export, and a record without one is drawn as a publish. For matches rows by
  // the identity of their records, so a re-sorted list moves rows instead of building them again.
  return (
    <section class={styles.queue} aria-label="Queue">
      <h2>Queue</h2>
      <Show when={rows().length > 0} fallback={<Empty>Exports you start appear here, with their progress.</Empty>}>
        <ul>
          <For each={rows()}>
            {(job) =>
              "jobId" in job ? (
                <Row job={job} now={now()} main={props.project.main} />
              ) : (
                <PublishRow job={job} main={props.project.main} />
              )
            }
          </For>
        </ul>
      </Show>
    </section>
  )
}

/**
 * Start times come as text or as milliseconds, and Date takes both: "1970-01-01T00:00:20.000Z" and
 * 20000 each give 20000, so the two kinds can be compared.
 */
const started = ({ startedAt }: { startedAt: string | number }) => new Date(startedAt).getTime()

/**
 * The record is taken out of props once, which holds because a row belongs to one record. The
 * clock is read as props.now where it is used, since a copy would stop ticking. While a stage is
 * reported, the bar follows that stage: 0.42 of the loudness measurement shows as 42% even if the
 * job itself stands at 0.5.
 */
function Row(props: { job: JobView; now: number; main: Main }) {
  const { job } = props
  const jobs = exportJobs(props.main)
  // Clips that were offline or a warning about the sound mark the row, even when the export is
  // done. Its status is then announced as an alert, just as a failure is.
  const isFlawed = () => Boolean(job.offline?.length) || soundWarning(job)
  // File and folder are cut at their start, where all of a project are alike.
  return (
    <li data-state={job.state} data-flawed={isFlawed() ? "" : undefined}>
      <header>
        <b data-tip={job.path}>
          <bdi>{fileName(job.path)}</bdi>
        </b>
        <Show when={!isRunning(job)}>
          <IconButton icon="close" iconSize={13} label="Dismiss" onClick={() => jobs.dismiss(job.jobId)} />
        </Show>
      </header>
      <small data-tip={folderOf(job.path)}>
        <bdi>{folderOf(job.path)}</bdi>
      </small>
      <Show when={isRunning(job)}>
        <Progress
          label={`Export of ${fileName(job.path)}`}
          value={job.stage?.progress ?? job.progress}
          isPreparing={job.stage !== undefined}
        />
      </Show>
      <p role={job.state === "failed" || isFlawed() ? "alert" : undefined}>{jobStatus(job, props.now)}</p>
      <footer>
        <Show when={isRunning(job)}>
          <Button kind="link" onClick={() => jobs.cancel(job.jobId)}>
            Cancel
          </Button>
        </Show>
        <Show when={job.state === "done"}>
          <Button kind="link" onClick={() => showInFolder(props.main, job.path)}>
            Show in Folder
          </Button>
        </Show>
        <Show when={job.state === "failed" || job.state === "canceled"}>
          <Button kind="link" onClick={() => jobs.retry(job)}>
            Retry
          </Button>
        </Show>
        <Show when={job.isRefused}>
          <Button kind="link" onClick={() => jobs.retry(job, true)}>
            Export Anyway
          </Button>
        </Show>
      </footer>
    </li>
  )
}
