/*
 * Keeps one shared record per Main of the connected accounts and the publish jobs, and puts a
 * job's state into words. The listeners are set up before the first reads are sent, and a read
 * that answers late gives way to what events already brought. Cancelling and retrying only send a
 * request, and the job's change comes back as an event. Connecting and disconnecting take the new
 * state from the answer itself.
 */
import { type Accessor, createSignal } from "solid-js"
import { createStore, reconcile } from "solid-js/store"
import type { AccountsState } from "../../../../../main/publish/publishing"
import { hasEnded, type PublishJobView } from "../../../../../shared/publish/job"
import type { Main } from "../../../project/main"
import { askBeforeClosing } from "../../../ui/dialog/closing"
import { attempt, notify, notifyUntilSeen } from "../../../ui/toast"

/** The connected channel, and every publish of this window's app, the newest first. */
export interface Publishing {
  /** Nothing until it is read. */
  state: Accessor<AccountsState | null>
  account(): AccountsState["accounts"][number] | undefined
  jobs: Accessor<readonly PublishJobView[]>
  jobsOf(project: string): PublishJobView[]
  connect(): void
  cancelConnect(): void
  disconnect(): void
  openProfile(): void
  cancel(job: string): void
  retry(job: string): void
  dismiss(job: string): void
}

/**
 * Callers with the same Main share one object, so the listeners and the question before closing
 * are set up once for it. The weak key lets an entry go together with its Main.
 */
const lists = new WeakMap<Main, Publishing>()

export function publishing(main: Main): Publishing {
  const known = lists.get(main) ?? createPublishing(main)
  lists.set(main, known)
  return known
}

function createPublishing(main: Main): Publishing {
  const [state, setState] = createSignal<AccountsState | null>(null)
  // A job stays the same record while it goes on: a row that came anew with each step would lose the press on its button.
  const [jobs, setJobs] = createStore<PublishJobView[]>([])
  const drop = (ids: readonly string[]) => setJobs((now) => now.filter(({ id }) => !ids.includes(id)))
  // A known job is changed in place and keeps its position. An unknown one goes to the front,
  // which is what keeps the newest first.
  const keep = (job: PublishJobView) => {
    const at = jobs.findIndex(({ id }) => id === job.id)
    if (at < 0) setJobs((now) => [job, ...now])
    else setJobs(at, reconcile(job))
  }

  main.on("social:changed", setState)
  // Whoever comes back may have unlocked the keyring meanwhile, or mended what couldn't be read.
  globalThis.addEventListener?.("focus", () => {
    // Undefined before the first answer, so a failed first read is tried again on focus. No
    // accounts at all counts as settled, and one locked account is enough to read again.
    const isSettled = state()?.accounts.every(({ isLocked }) => !isLocked)
    if (!isSettled) void main.invoke("social:state").then(setState, () => {})
  })
  main.on("publish:update", (job) => {
    // Has to be read before `keep`, which overwrites the record. It limits the toast to the step
    // from running to ended, so a second update of an ended job says nothing.
    const wasRunning = jobs.some(({ id, state }) => id === job.id && !hasEnded({ state }))
    keep(job)
    // No page shows it any more.
    if (job.isOffList && wasRunning && hasEnded(job)) tellWhereItIs(job)
  })
  main.on("publish:removed", drop)
  // Fills in only where nothing is set yet: a "social:changed" that came first is newer than this
  // answer.
  void main.invoke("social:state").then(
    (first) => setState((now) => now ?? first),
    () => {},
  )
  // Jobs that an update already brought stay as they are, and the rest follow in reverse. With c
  // here and a, b, c answered, the list becomes c, b, a.
  void main.invoke("publish:list").then(
    (first) => setJobs((now) => [...now, ...first.filter(({ id }) => !now.some((job) => job.id === id)).reverse()]),
    () => {},
  )

  askBeforeClosing(() => {
    const list = jobs.filter(({ state }) => state === "queued" || state === "uploading").map(({ title }) => title)
    if (list.length === 0) return undefined
    const body = "What isn't on YouTube yet waits until Pelmor starts again, and then goes on from where it stopped."
    return { title: "Close during the upload?", body, list, confirm: "Close" }
  })

  // A link decides before the state does. A job that was cancelled without one passes silently.
  function tellWhereItIs({ title, url, state, error }: PublishJobView): void {
    const gone = "whose project is no longer on the list"
    if (url) {
      const go = () => void attempt(() => main.invoke("app:open-external", url))
      notifyUntilSeen(`"${title}", ${gone}, is on YouTube.`, { label: "Open on YouTube", go })
    } else if (state === "failed") notify(`"${title}", ${gone}, is not on YouTube: ${error}`, "error")
  }

  return {
    state,
    jobs: () => jobs,
    account: () => state()?.accounts.find(({ platform }) => platform === "youtube"),
    jobsOf: (project) => jobs.filter(({ projectId }) => projectId === project),
    connect: () => void attempt(async () => setState(await main.invoke("social:connect", "youtube"))),
    cancelConnect: () => void main.invoke("social:cancel").catch(() => {}),
    disconnect: () => void attempt(async () => setState(await main.invoke("social:disconnect", "youtube"))),
    openProfile: () => void main.invoke("social:open-profile").catch(() => {}),
    cancel: (job) => void attempt(() => main.invoke("publish:cancel", job)),
    retry: (job) => void attempt(() => main.invoke("publish:retry", job)),
    dismiss(job) {
      // The row goes at once, without waiting for main, and stays away if the request fails. A
      // later update of the same job would put it back in front.
      drop([job])
      main.invoke("publish:dismiss", job).catch(() => {})
    },
  }
}

export const KEYRING_LOCKED =
  "The system's keyring is locked, and the sign-in rests in it. Unlock the keyring to publish."

const PRIVACY: Readonly<Record<string, string>> = { public: "Public", unlisted: "Unlisted", private: "Private" }

export const privacyLabel = (privacy: string) => PRIVACY[privacy] ?? privacy

/**
 * Units are decimal: 2500000000 gives "2.50 GB", 250000000 gives "250 MB" and 12340000 gives "12.3
 * MB".
 */
function sizeOf(bytes: number): string {
  if (bytes >= 1e9) return `${(bytes / 1e9).toFixed(2)} GB`
  return `${(bytes / 1e6).toFixed(bytes >= 1e8 ? 0 : 1)} MB`
}

/** What a publish is at, in one line. */
export function publishStatus(job: PublishJobView, now = Date.now()): string {
  // Rounded down, so 0.999 reads 99% and 100% appears only once progress reaches 1. Values outside
  // 0 to 1 are clamped.
  const percent = `${Math.floor(Math.min(1, Math.max(0, job.progress)) * 100)}%`
  switch (job.state) {
    case "exporting":
      return "Exporting the file first"
    case "queued":
      return job.status ?? "Waiting to upload"
    case "uploading": {
      const sent = job.size ? ` · ${sizeOf(job.sent ?? 0)} of ${sizeOf(job.size)}` : ""
      return job.status ?? `Uploading · ${percent}${sent}`
    }
    case "finishing":
      return job.status ?? "Finishing on YouTube"
    case "processing":
      return `YouTube is processing it${job.progress > 0 ? ` · ${percent}` : ""}`
    case "done": {
      // A missing date parses to NaN, which is never later than `now`, so such a job falls through
      // to "Published".
      const at = Date.parse(job.keptPublishAt ?? "")
      if (job.draft.visibility === "scheduled" && job.privacy === "private" && at > now) {
        return `Scheduled · public ${momentLabel(at)}`
      }
      return job.privacy ? `Published · ${privacyLabel(job.privacy)}` : "Published"
    }
    case "canceled":
      return "Cancelled."
    case "failed":
      return job.error ?? "Failed."
  }
}

export const momentLabel = (at: number) =>
  new Intl.DateTimeFormat(undefined, { dateStyle: "medium", timeStyle: "short" }).format(at)

export const isPublishing = (job: PublishJobView) => !hasEnded(job)

/** Scenes whose last publish failed, and that nobody has looked after since. `jobs` has the newest first. */
export function failedPublishes(jobs: readonly PublishJobView[]): PublishJobView[] {
  const isSameScene = (one: PublishJobView, other: PublishJobView) =>
    one.projectId === other.projectId && one.sceneId === other.sceneId
  // Only entries before a job are newer than it. A newer publish of the same scene hides an older
  // failure whatever its own state, so two failures in a row count once, as the later one.
  return jobs.filter(
    (job, at) =>
      job.state === "failed" && !job.isOffList && !jobs.slice(0, at).some((newer) => isSameScene(newer, job)),
  )
}
