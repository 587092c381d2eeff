import { createSignal } from "solid-js"
import { createStore, reconcile } from "solid-js/store"
import type { JobView } from "../../../../shared/export/job"
import type { EditorProject } from "../../project/editor-project"
import type { Main } from "../../project/main"
import { askBeforeClosing } from "../../ui/dialog/closing"
import { errText, notify } from "../../ui/toast"
import { fileName } from "../file-path"
import { isRunning, startFailure } from "./job-status"

/** How long an export that has ended shows over Program; the queue of the Export page keeps it. */
const SETTLED_SHOWN_MS = 8000

/** All exports that the main process knows of, the newest first. A job stays the same record while it goes on. */
export interface ExportJobs {
  all(): readonly JobView[]
  of(project: Pick<EditorProject, "id">): JobView[]
  /** Under way, just ended, or failed and not yet dismissed. */
  shownOverProgram(project: Pick<EditorProject, "id">): JobView[]
  cancel(id: string): void
  dismiss(id: string): void
  /** Exports again as it was asked for the first time; `isAnyway` also without what it lacks. */
  retry(job: JobView, isAnyway?: boolean): Promise<void>
}

const lists = new WeakMap<Main, ExportJobs>()

/** The window's one list; it begins with whoever looks first. */
export function exportJobs(main: Main): ExportJobs {
  const jobs = lists.get(main) ?? createExportJobs(main)
  lists.set(main, jobs)
  return jobs
}

export function createExportJobs(main: Main): ExportJobs {
  const [list, setList] = createStore<JobView[]>([])
  const [faded, setFaded] = createSignal<ReadonlySet<string>>(new Set())
  const retrying = new Set<string>()
  const fade = (ids: readonly string[]) => setFaded((now) => new Set([...now, ...ids]))

  async function read(): Promise<void> {
    const known = await main.invoke("jobs:list").catch(() => [])
    // What was told meanwhile is newer.
    const missing = known.filter(({ jobId }) => !list.some((job) => job.jobId === jobId)).reverse()
    // What had ended before the window opened is no news.
    fade(missing.filter((job) => !isRunning(job)).map(({ jobId }) => jobId))
    setList((now) => [...now, ...missing])
  }

  main.on("jobs:update", (job) => {
    const at = list.findIndex(({ jobId }) => jobId === job.jobId)
    if (at < 0) setList((now) => [job, ...now])
    else setList(at, reconcile(job))
    if (job.state === "done" || job.state === "canceled") setTimeout(() => fade([job.jobId]), SETTLED_SHOWN_MS)
  })
  main.on("jobs:removed", drop)
  void read()
  // The app ends with its window, and what it is exporting with it.
  askBeforeClosing(() => {
    const files = list.filter(isRunning).map(({ path }) => fileName(path))
    if (files.length === 0) return undefined
    const body = "Pelmor is still exporting. What isn't finished when it closes is not kept."
    return { title: "Stop the export and close?", body, list: files, confirm: "Stop and Close", danger: true }
  })

  function drop(ids: readonly string[]): void {
    setList((now) => now.filter(({ jobId }) => !ids.includes(jobId)))
  }

  const of = ({ id }: Pick<EditorProject, "id">) => list.filter(({ projectId }) => projectId === id)
  return {
    all: () => list,
    of,
    shownOverProgram: (project) => of(project).filter(({ jobId }) => !faded().has(jobId)),
    cancel: (id) => void main.invoke("jobs:cancel", id).catch(() => {}),
    dismiss(id) {
      drop([id])
      main.invoke("jobs:dismiss", id).catch(() => {})
    },
    async retry({ jobId, path }, isAnyway) {
      if (retrying.has(jobId)) return
      retrying.add(jobId)
      try {
        const next = await main.invoke("jobs:retry", jobId, isAnyway)
        if (next.path !== path) {
          notify(`${fileName(path)} is there already, so this export is ${fileName(next.path)}.`)
        }
      } catch (error) {
        notify(startFailure(errText(error)), "error")
      } finally {
        retrying.delete(jobId)
      }
    },
  }
}
