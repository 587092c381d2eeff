import { randomUUID } from "node:crypto"
import { Failure, invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import type { Platform, YouTubeDraft } from "../../shared/publish/draft"
import { hasEnded, type PublishJobView, type PublishRecord } from "../../shared/publish/job"
import { readAppState, writeAppState } from "../files/app-state"
import { log } from "../log/log"
import type { Cipher } from "../secrets"
import { reasonOf } from "./youtube/errors"

/** A publish with all that carries it on after a restart; windows see a part of it. */
export interface PublishJob extends PublishJobView {
  /** The address of the upload's session. Whoever has it can write there. */
  session?: string
  /** Its project's folder, for when the project isn't on the list any more. */
  dir?: string
  /** It began with an export: what it sends is the scene, and not a file that the person chose. */
  film?: { allowOffline?: boolean }
  /** The person took it off the queue, and what it left on the platform has yet to go. */
  isDismissed?: boolean
  /** The file as it was when the session opened. */
  stamp?: { size: number; mtimeMs: number }
  /** What is done of what follows the upload. */
  steps?: string[]
  /** Videos that sessions made, as far as the channel has listed them. */
  pending?: string[]
  /** The video is there with other details than the draft has now. */
  isRevised?: boolean
  /** Its video is gone, or YouTube can't play it: a second try makes another one. */
  isLost?: "gone" | "unplayable"
  /** What its sessions' videos were called before the person changed that. */
  earlierTitles?: string[]
  /** When each session was asked for. */
  openings?: number[]
  /** What a canceled publish left couldn't be removed yet. */
  isLeft?: boolean
}

export interface RunContext {
  signal: AbortSignal
  update(patch: Partial<PublishJob>): void
  /** Waits until what was last told is on disk. */
  kept(): Promise<void>
  /** Waits until no other file is being sent; gives the turn back. */
  uploadTurn(): Promise<() => void>
  record(record: PublishRecord): Promise<void>
  /** Videos of other jobs, which are never this one's. */
  others(): Set<string>
  /** Another job of the same title has made a video, and nobody knows yet which. */
  hasUnknownTwin(): boolean
}

type CleanupContext = Pick<RunContext, "record" | "others" | "hasUnknownTwin">

/** What a platform does for a job. */
export interface Runner {
  run(job: PublishJob, context: RunContext): Promise<void>
  /** Removes what a canceled job left on the platform; gives what to tell of it. */
  cleanup(job: PublishJob, context: CleanupContext): Promise<string | undefined>
}

export interface PublisherOptions {
  file: string
  cipher: Cipher
  runners: Record<Platform, Runner>
  /** Gives the exported file once it is whole. */
  waitForExport(exportJobId: string): Promise<string>
  record(job: PublishJob, record: PublishRecord): Promise<void>
  changed(job: PublishJobView): void
  gone(ids: string[]): void
  now?: () => number
}

export interface NewPublish {
  platform: Platform
  projectId: string
  sceneId?: string
  file: string
  exportJobId?: string
  film?: PublishJob["film"]
  dir?: string
  draft: YouTubeDraft
  account: { id: string; name: string }
  replaces?: PublishRecord[]
  notes?: string[]
}

const KEPT_JOBS = 100
/** Ended jobs hold what was read from the platform, which may be kept no longer. */
const KEPT_JOB_MS = 30 * 86_400_000
const SAVE_MS = 500
const RESUMED = "Carrying on after Pelmor restarted."
const CANCEL = "cancel"
const QUIT = "quit"

/** Every publish of the app. Each survives a restart, and only one file is sent at a time. */
export class Publisher {
  readonly #options: PublisherOptions
  readonly #now: () => number
  readonly #jobs = new Map<string, PublishJob>()
  readonly #running = new Map<string, AbortController>()
  #turns: Promise<void> = Promise.resolve()
  #inLine = 0
  #loaded: Promise<void> = Promise.resolve()
  #saveTimer: NodeJS.Timeout | undefined
  #written: Promise<void> = Promise.resolve()

  constructor(options: PublisherOptions) {
    this.#options = options
    this.#now = options.now ?? Date.now
  }

  /** Reads the jobs of earlier runs, and carries on with those that hadn't ended. */
  load(): Promise<void> {
    this.#loaded = this.#load()
    return this.#loaded
  }

  async list(): Promise<PublishJobView[]> {
    await this.#loaded.catch(() => {})
    return [...this.#jobs.values()]
      .filter(({ isDismissed }) => !isDismissed)
      .sort((a, b) => a.startedAt - b.startedAt)
      .map(viewOf)
  }

  /** The job itself, which no window sees. */
  get(id: string): PublishJob | undefined {
    return this.#jobs.get(id)
  }

  active(platform: Platform): PublishJob[] {
    return [...this.#jobs.values()].filter((job) => job.platform === platform && !hasEnded(job))
  }

  start({ notes = [], ...given }: NewPublish): PublishJobView {
    const job: PublishJob = {
      id: randomUUID(),
      ...given,
      title: given.draft.title.trim(),
      state: given.exportJobId ? "exporting" : "queued",
      progress: 0,
      startedAt: this.#now(),
      notes,
    }
    this.#jobs.set(job.id, job)
    this.trim()
    this.#tell(job)
    void this.#go(job)
    return viewOf(job)
  }

  cancel(id: string): boolean {
    const job = this.#jobs.get(id)
    if (!job || hasEnded(job)) return false
    if (job.cancelling) return true
    Object.assign(job, { cancelling: true, status: "Cancelling…" })
    this.#tell(job)
    const running = this.#running.get(id)
    if (running) running.abort(CANCEL)
    else void this.#finishCancel(job)
    return true
  }

  /** Takes ended jobs off the queue. What a failed one left on the platform goes with it. */
  dismiss(ids: readonly string[]): string[] {
    const gone = ids.filter((id) => {
      const job = this.#jobs.get(id)
      if (!job || !hasEnded(job) || job.isDismissed) return false
      if (hasLeftovers(job)) void this.#clear(job)
      else this.#jobs.delete(id)
      return true
    })
    if (gone.length > 0) {
      this.#options.gone(gone)
      this.#save()
    }
    return gone
  }

  /**
   * A failed one goes on where it stopped; a canceled one, whose video is gone, begins anew. `change` is what the person
   * has said otherwise since.
   */
  retry(id: string, change: Partial<PublishJob> = {}): PublishJobView {
    const job = this.#jobs.get(id)
    if (!job) throw new Failure("not-found", "That publish is no longer in the queue.")
    if (job.state !== "failed" && job.state !== "canceled") {
      throw invalidInput("Only a failed or cancelled publish can be retried.")
    }
    if ((job.state === "canceled" && !job.isLeft) || job.isLost) startOver(job)
    const { error, help, status, endedAt, ...rest } = { ...job, ...change }
    // An export that never ended left no new file: an older cut may lie at its place.
    const state = rest.exportJobId ? "exporting" : "queued"
    replaceFields(job, { ...rest, state, progress: 0, notes: [] })
    this.#tell(job)
    void this.#go(job)
    return viewOf(job)
  }

  /** What became of a video after its publish shows there, too: it was moved, went public, or gave way to another. */
  follow({ postId, status, publishAt, privacy }: PublishRecord): void {
    for (const job of [...this.#jobs.values()].filter((job) => job.postId === postId)) {
      // A failed one's second try would bring back what another video has taken the place of.
      if (status === "deleted" && (job.state === "done" || job.state === "failed")) this.dismiss([job.id])
      else if (job.state === "done") {
        Object.assign(job, { keptPublishAt: publishAt ?? null, privacy })
        this.#tell(job)
      }
    }
  }

  trim(): void {
    const ended = [...this.#jobs.values()].filter(hasEnded).sort((a, b) => b.startedAt - a.startedAt)
    const isOver = (job: PublishJob, place: number) => place >= KEPT_JOBS || this.#isTooOld(job)
    this.dismiss(ended.filter(isOver).map(({ id }) => id))
  }

  #isTooOld({ endedAt, startedAt }: PublishJob): boolean {
    return (endedAt ?? startedAt) < this.#now() - KEPT_JOB_MS
  }

  /** Jobs halt where they are, and go on at the next start. */
  async stop(): Promise<void> {
    for (const controller of this.#running.values()) controller.abort(QUIT)
    await this.#flush()
  }

  async #go(job: PublishJob): Promise<void> {
    const controller = new AbortController()
    const { signal } = controller
    this.#running.set(job.id, controller)
    const context: RunContext = {
      ...this.#contextOf(job),
      signal,
      update: (patch) => {
        Object.assign(job, patch)
        this.#tell(job)
      },
      kept: () => this.#flush(),
      uploadTurn: () => this.#uploadTurn(job, signal),
    }
    const name = `${job.platform} publish of ${job.file}`
    try {
      if (job.exportJobId && job.state === "exporting") {
        const file = await untilAborted(this.#options.waitForExport(job.exportJobId), signal)
        context.update({ file, exportJobId: undefined, state: "queued" })
      }
      const runner = this.#options.runners[job.platform]
      // Or the channel would have the video twice.
      if (job.isLeft) {
        await runner.cleanup(job, context)
        startOver(job)
      }
      await runner.run(job, context)
      // A cancel that came in its last moments counts too.
      signal.throwIfAborted()
      context.update({ state: "done", progress: 1, status: undefined })
      log("info", `[publish] ${name} done: ${job.postId ?? "no post id"}`)
    } catch (error) {
      if (signal.aborted) {
        if (signal.reason === CANCEL) await this.#finishCancel(job)
        return
      }
      const { message, help } = error as Error & { help?: string }
      log("warn", `[publish] ${name} failed: ${message}`)
      const sentence = /[.!?)]$/.test(message) ? message : `${message}.`
      context.update({ state: "failed", error: sentence, help, status: undefined })
    } finally {
      if (this.#running.get(job.id) === controller) this.#running.delete(job.id)
    }
  }

  #contextOf(job: PublishJob): CleanupContext {
    const others = () => [...this.#jobs.values()].filter((other) => other !== job)
    return {
      record: (record) => this.#options.record(job, record),
      others: () => new Set(others().flatMap(({ postId, pending = [] }) => [...(postId ? [postId] : []), ...pending])),
      hasUnknownTwin: () =>
        others().some(({ title, session, pending }) => title === job.title && session && !pending?.length),
    }
  }

  /** One line for all: first come, first served. */
  async #uploadTurn(job: PublishJob, signal: AbortSignal): Promise<() => void> {
    if (this.#inLine > 0) {
      Object.assign(job, { state: "queued", status: "Waiting for the upload before it to finish." })
      this.#tell(job)
    }
    this.#inLine++
    const before = this.#turns
    let next = () => {}
    this.#turns = new Promise((resolve) => {
      next = resolve
    })
    const release = () => {
      this.#inLine--
      next()
    }
    try {
      await untilAborted(before, signal)
      return release
    } catch (error) {
      // Those behind keep their place.
      void before.then(release)
      throw error
    }
  }

  async #finishCancel(job: PublishJob): Promise<void> {
    Object.assign(job, { cancelling: true, status: "Cancelling…" })
    this.#tell(job)
    const note = await this.#options.runners[job.platform].cleanup(job, this.#contextOf(job)).then(
      (note) => {
        delete job.session
        delete job.isLeft
        return note
      },
      (error) => {
        job.isLeft = true
        return `Pelmor could not remove what was uploaded: ${reasonOf(error)}. Delete it in the platform's own app.`
      },
    )
    const { status, cancelling, ...rest } = job
    replaceFields(job, { ...rest, state: "canceled", notes: note ? [note] : [] })
    log("info", `[publish] ${job.platform} publish of ${job.file} cancelled${note ? `: ${note}` : ""}`)
    this.#tell(job)
  }

  async #clear(job: PublishJob): Promise<void> {
    job.isDismissed = true
    try {
      await this.#options.runners[job.platform].cleanup(job, this.#contextOf(job))
      this.#jobs.delete(job.id)
    } catch (error) {
      log(
        "warn",
        `[publish] what "${job.title}" left on ${job.platform} stays until the next start: ${reasonOf(error)}`,
      )
      if (this.#isTooOld(job)) this.#jobs.delete(job.id)
    }
    this.#save()
  }

  async #load(): Promise<void> {
    const stored = await readAppState<unknown[]>(this.#options.file, [], Array.isArray)
    for (const job of stored.flatMap((element) => this.#revive(element) ?? [])) {
      if (!this.#jobs.has(job.id)) this.#jobs.set(job.id, job)
    }
    for (const job of this.#jobs.values()) {
      if (job.isDismissed) void this.#clear(job)
      if (hasEnded(job) || this.#running.has(job.id)) continue
      if (job.cancelling) {
        void this.#finishCancel(job)
        continue
      }
      job.status = RESUMED
      log("info", `[publish] ${job.platform} publish of ${job.file} carries on after a restart (${job.state})`)
      this.#tell(job)
      void this.#go(job)
    }
    this.trim()
  }

  #revive(element: unknown): PublishJob | undefined {
    if (!isRecord(element) || typeof element.id !== "string" || typeof element.file !== "string") return undefined
    if (!Object.hasOwn(this.#options.runners, String(element.platform))) return undefined
    const { session, sealed, ...rest } = element
    const job = { ...rest, notes: Array.isArray(rest.notes) ? rest.notes : [] } as unknown as PublishJob
    const opened = typeof session === "string" && session ? this.#open(session, sealed === true) : undefined
    return opened ? { ...job, session: opened } : job
  }

  #open(session: string, isSealed: boolean): string | undefined {
    try {
      return isSealed ? this.#options.cipher.decrypt(Buffer.from(session, "base64")) : session
    } catch {
      return undefined
    }
  }

  /** Says how a job stands, and keeps that. */
  #tell(job: PublishJob): void {
    if (hasEnded(job)) job.endedAt ??= this.#now()
    else delete job.endedAt
    this.#options.changed(viewOf(job))
    this.#save()
  }

  #save(): void {
    this.#saveTimer ??= setTimeout(() => void this.#flush(), SAVE_MS).unref()
  }

  #flush(): Promise<void> {
    clearTimeout(this.#saveTimer)
    this.#saveTimer = undefined
    const write = async () => {
      await this.#loaded.catch(() => {})
      const stored = [...this.#jobs.values()].map((job) => this.#stored(job))
      await writeAppState(this.#options.file, JSON.stringify(stored)).catch((error) => {
        log("warn", `[publish] could not keep the publish queue: ${error.message}`)
      })
    }
    this.#written = this.#written.then(write)
    return this.#written
  }

  #stored({ session, ...job }: PublishJob): object {
    const { cipher } = this.#options
    if (!session || !cipher.available()) return job
    return { ...job, session: Buffer.from(cipher.encrypt(session)).toString("base64"), sealed: true }
  }
}

function viewOf(job: PublishJob): PublishJobView {
  const { dir, film, isDismissed, isLeft, isLost, isRevised, earlierTitles, ...rest } = job
  const { session, stamp, steps, pending, openings, ...view } = rest
  return view
}

/** Whether there may be something on the platform that nobody wants: a video that never got its whole file. */
const hasLeftovers = ({ isLeft, state, postId, session, pending, openings }: PublishJob): boolean =>
  isLeft === true || (state === "failed" && !postId && Boolean(session || pending?.length || openings?.length))

/** Its video is gone, so the job begins anew. */
function startOver(job: PublishJob): void {
  const { postId, url, session, privacy, pending, openings, keptPublishAt, isLeft, isLost, isRevised, ...rest } = job
  replaceFields(job, { ...rest, steps: [], sent: 0 })
}

/** A field that is left out goes. */
function replaceFields(job: PublishJob, next: PublishJob): void {
  for (const key of Object.keys(job)) if (!(key in next)) delete job[key as keyof PublishJob]
  Object.assign(job, next)
}

/** Ends with the signal's reason, which tells a cancel from the app's end. */
function untilAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason)
    if (signal.aborted) stop()
    signal.addEventListener("abort", stop)
    work.then(resolve, reject).finally(() => signal.removeEventListener("abort", stop))
  })
}
