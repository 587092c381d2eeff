import { randomUUID } from "node:crypto"
import { Failure, invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import type { Platform, YouTubeDraft } from "../../../shared/publish/draft"
import type { PublishJobView, PublishRecord } from "../../../shared/publish/job"
import { readAppState, writeAppState } from "../../files/app-state/app-state"
import { log } from "../../log/log"
import type { Cipher } from "../../secrets"
import { KEYRING_LOCKED } from "../accounts"
import { reasonOf } from "../youtube/errors"
import {
  isOver,
  type JobState,
  type Lost,
  nextTry,
  type OwnVideo,
  type Parts,
  type PublishJob,
  partsOf,
  type SessionAddress,
  type Underway,
  viewOf,
} from "./job"
import { revivedJob, storedJob } from "./stored-job"
import type { FilmFile } from "./wait-for-export"

export interface RunContext {
  signal: AbortSignal
  /** What the job has by now; what it had before goes. */
  go(now: Underway): void
  note(text: string): void
  /** Waits until what was last told is on disk. */
  kept(): Promise<void>
  /** Waits until no other file is being sent; gives the turn back. */
  uploadTurn(): Promise<() => void>
  record(record: PublishRecord): Promise<void>
}

/** What a platform does for a job. */
export interface Runner {
  run(job: PublishJob, context: RunContext): Promise<OwnVideo>
  /**
   * Removes what a canceled job has left; gives what to tell of it. `isLate` where the person didn't cancel just now, and
   * others may have seen it since.
   */
  cleanup(job: PublishJob, context: Pick<RunContext, "record">, isLate: boolean): Promise<string | undefined>
}

export interface PublisherOptions {
  file: string
  cipher: Cipher
  runners: Record<Platform, Runner>
  /** Gives the exported file once it is whole. */
  waitForExport(exportJobId: string): Promise<FilmFile>
  record(job: PublishJob, record: PublishRecord): Promise<void>
  changed(job: PublishJobView): void
  gone(ids: string[]): void
  now?: () => number
}

/** The film as it is by now: a file, or an export that will write it. */
export interface Source extends FilmFile {
  exportJobId?: string
  film?: PublishJob["film"]
}

export interface NewPublish extends Source {
  platform: Platform
  projectId: string
  sceneId?: string
  dir?: string
  draft: YouTubeDraft
  account: { id: string; name: string }
  replaces?: PublishRecord[]
  notes?: string[]
  /** It is on the channel with this film already: only what is said of it changes. */
  video?: OwnVideo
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
    return [...this.#jobs.values()].sort((a, b) => a.startedAt - b.startedAt).map(viewOf)
  }

  /** The job itself, which no window sees. */
  get(id: string): PublishJob | undefined {
    return this.#jobs.get(id)
  }

  active(platform: Platform): PublishJob[] {
    return [...this.#jobs.values()].filter((job) => job.platform === platform && !isOver(job))
  }

  start({ notes = [], replaces = [], exportJobId, stamp, video, ...given }: NewPublish): PublishJobView {
    const sending: Underway = exportJobId ? { state: "exporting", exportJobId } : { state: "queued", chosen: stamp }
    const job: PublishJob = {
      id: randomUUID(),
      ...given,
      startedAt: this.#now(),
      ...{ notes, replaces, unnamed: [] },
      now: video ? { state: "finishing", video } : sending,
    }
    if (video) this.dismiss(this.#jobsWith(video.postId).map(({ id }) => id))
    this.#jobs.set(job.id, job)
    this.trim()
    this.#tell(job)
    void this.#go(job)
    return viewOf(job)
  }

  cancel(id: string): boolean {
    const job = this.#jobs.get(id)
    if (!job || isOver(job)) return false
    if (job.now.state === "canceling") return true
    this.#to(job, { state: "canceling", from: job.now as Underway })
    const running = this.#running.get(id)
    if (running) running.abort(CANCEL)
    else void this.#finishCancel(job)
    return true
  }

  /** Takes ended jobs off the queue. On the channel all stays as it is: their notes have told what may be left there. */
  dismiss(ids: readonly string[]): string[] {
    const gone = ids.filter((id) => {
      const job = this.#jobs.get(id)
      return job !== undefined && isOver(job) && this.#jobs.delete(id)
    })
    if (gone.length > 0) {
      this.#options.gone(gone)
      this.#save()
    }
    return gone
  }

  /**
   * A failed one goes on where it stopped; a canceled one, whose video is gone, begins anew. The draft and the film may be
   * others by now.
   */
  retry(id: string, { draft, source }: { draft?: YouTubeDraft; source?: Source } = {}): PublishJobView {
    const job = this.#jobs.get(id)
    if (!job) throw new Failure("not-found", "That publish is no longer in the queue.")
    const { state } = job.now
    if (state !== "failed" && state !== "canceled") {
      throw invalidInput("Only a failed or cancelled publish can be retried.")
    }
    const next = nextTry(job, draft ?? job.draft, source, this.#now())
    const { file = job.file, film = job.film } = source ?? {}
    Object.assign(job, { draft: draft ?? job.draft, file, film, notes: [] })
    this.#to(job, next)
    void this.#go(job)
    return viewOf(job)
  }

  /** What became of a video after its publish shows there, too: it was moved, went public, or gave way to another. */
  follow({ postId, status, publishAt, privacy }: PublishRecord): void {
    for (const job of this.#jobsWith(postId)) {
      const { now } = job
      // A failed one's second try would bring back what another video has taken the place of.
      if (status === "deleted" && isOver(job)) this.dismiss([job.id])
      else if (now.state === "done") {
        this.#to(job, { ...now, video: { ...now.video, keptPublishAt: publishAt ?? null, privacy } })
      }
    }
  }

  /** A video as its publish left it, for as long as that is on the list. */
  videoOf(postId: string): OwnVideo | undefined {
    return this.#jobsWith(postId).flatMap((job) => partsOf(job).video ?? [])[0]
  }

  #jobsWith(postId: string): PublishJob[] {
    return [...this.#jobs.values()].filter((job) => partsOf(job).video?.postId === postId)
  }

  trim(): void {
    const oldest = this.#now() - KEPT_JOB_MS
    const ended = [...this.#jobs.values()].filter(isOver).sort((a, b) => b.startedAt - a.startedAt)
    const isOld = ({ now }: PublishJob) => "endedAt" in now && now.endedAt < oldest
    this.dismiss(ended.filter((job, place) => place >= KEPT_JOBS || isOld(job)).map(({ id }) => id))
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
      signal,
      record: (record) => this.#options.record(job, record),
      // What comes to be while somebody cancels has to go, too.
      go: (now) => this.#to(job, job.now.state === "canceling" ? { state: "canceling", from: now } : now),
      note: (text) => this.#note(job, text),
      kept: () => this.#flush(),
      uploadTurn: () => this.#uploadTurn(job, context),
    }
    const name = `${job.platform} publish of ${job.file}`
    try {
      if (job.now.state === "exporting") {
        const { file, stamp } = await untilAborted(this.#options.waitForExport(job.now.exportJobId), signal)
        job.file = file
        context.go({ state: "queued", chosen: stamp })
      }
      // Or the channel would have the video twice.
      if (job.left) {
        const note = await this.#runnerOf(job).cleanup(job, context, true)
        delete job.left
        if (note) context.note(note)
      }
      const video = await this.#runnerOf(job).run(job, context)
      // A cancel that came in its last moments counts too.
      signal.throwIfAborted()
      this.#to(job, { state: "done", video, endedAt: this.#now() })
      log("info", `[publish] ${name} done: ${video.postId}`)
    } catch (error) {
      if (signal.aborted) {
        if (signal.reason === CANCEL) await this.#finishCancel(job)
        return
      }
      const { message, help, lost } = error as Error & { help?: string; lost?: Lost }
      log("warn", `[publish] ${name} failed: ${message}`)
      const sentence = /[.!?)]$/.test(message) ? message : `${message}.`
      const from = job.now as Underway
      this.#to(job, { state: "failed", from, error: sentence, help, lost, endedAt: this.#now() })
    } finally {
      if (this.#running.get(job.id) === controller) this.#running.delete(job.id)
    }
  }

  /** One line for all: first come, first served. */
  async #uploadTurn({ now }: PublishJob, { signal, go }: RunContext): Promise<() => void> {
    if (this.#inLine > 0) go({ ...(now as Underway), status: "Waiting for the upload before it to finish." })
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

  async #finishCancel(job: PublishJob, isLate = false): Promise<void> {
    const { session, video } = partsOf(job)
    job.left ??= video ? { video } : session && { session }
    const context = { record: (record: PublishRecord) => this.#options.record(job, record) }
    const cleanUp = async () => this.#runnerOf(job).cleanup(job, context, isLate)
    const note = await cleanUp().then(
      (note) => {
        delete job.left
        return note
      },
      (error) => `Pelmor could not remove what was uploaded: ${reasonOf(error)}. Delete it in the platform's own app.`,
    )
    job.notes = note ? [note] : []
    log("info", `[publish] ${job.platform} publish of ${job.file} cancelled${note ? `: ${note}` : ""}`)
    this.#to(job, { state: "canceled", endedAt: this.#now() })
  }

  async #load(): Promise<void> {
    const stored = await readAppState<unknown[]>(this.#options.file, [], Array.isArray)
    for (const job of stored.flatMap((element) => this.#revive(element) ?? [])) {
      if (!this.#jobs.has(job.id)) this.#jobs.set(job.id, job)
    }
    for (const job of this.#jobs.values()) {
      if (isOver(job) || this.#running.has(job.id)) continue
      if (job.now.state === "canceling") {
        void this.#finishCancel(job, true)
        continue
      }
      log("info", `[publish] ${job.platform} publish of ${job.file} carries on after a restart (${job.now.state})`)
      this.#to(job, { ...(job.now as Underway), status: RESUMED })
      void this.#go(job)
    }
    this.trim()
  }

  #revive(element: unknown): PublishJob | undefined {
    if (!isRecord(element) || !Object.hasOwn(this.#options.runners, String(element.platform))) return undefined
    return revivedJob(element, (address) => this.#opened(address))
  }

  #opened(rests: SessionAddress): SessionAddress | undefined {
    const { cipher } = this.#options
    try {
      return { address: rests.isSealed ? cipher.decrypt(Buffer.from(rests.address, "base64")) : rests.address }
    } catch {
      return cipher.available() ? undefined : rests
    }
  }

  /** What acts for a job. Without the address of its upload, that would begin anew and leave half a video behind. */
  #runnerOf(job: PublishJob): Runner {
    const holder: Parts = job.left ?? partsOf(job)
    const { session } = holder
    if (session?.isSealed) {
      const opened = this.#opened(session)
      if (opened?.isSealed) throw new Failure("unavailable", KEYRING_LOCKED)
      if (opened) holder.session = { ...session, isSealed: false, ...opened }
      else if (job.left) delete job.left
      else delete holder.session
    }
    return this.#options.runners[job.platform]
  }

  #to(job: PublishJob, now: JobState): void {
    job.now = now
    this.#tell(job)
  }

  /** After a restart some things are found out again. */
  #note(job: PublishJob, text: string): void {
    if (job.notes.includes(text)) return
    job.notes = [...job.notes, text]
    this.#tell(job)
  }

  /** Says how a job stands, and keeps that. */
  #tell(job: PublishJob): void {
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
      const { cipher } = this.#options
      const seal = ({ address, isSealed }: SessionAddress) => {
        if (isSealed) return address
        return cipher.available() ? Buffer.from(cipher.encrypt(address)).toString("base64") : undefined
      }
      const stored = [...this.#jobs.values()].map((job) => storedJob(job, seal))
      await writeAppState(this.#options.file, JSON.stringify(stored)).catch((error) => {
        log("warn", `[publish] could not keep the publish queue: ${error.message}`)
      })
    }
    this.#written = this.#written.then(write)
    return this.#written
  }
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
