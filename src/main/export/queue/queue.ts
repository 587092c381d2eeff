import { existsSync } from "node:fs"
import { rm } from "node:fs/promises"
import { basename, dirname } from "node:path"
import { isEnded } from "../../../shared/export/job"
import { readAppState, writeAppState } from "../../files/app-state/app-state"
import { realFolderNow } from "../../files/paths"
import { serial } from "../../files/serial"
import { log } from "../../log/log"
import { partialPath } from "../target"
import { kept, revive, trimHistory } from "./history"
import type { Job } from "./job"

const HISTORY_SAVE_MS = 1000

/** All exports that the app knows of, running and ended, in the order in which they were asked for. */
export class ExportQueue {
  #jobs = new Map<string, Job>()
  readonly #jobListeners = new Set<(job: Job) => void>()
  readonly #goneListeners = new Set<(ids: string[]) => void>()
  #file: string | undefined
  #isRead = Promise.resolve()
  #timer: NodeJS.Timeout | undefined
  /** The state of each job when it was last told of: progress alone is not worth a save. */
  readonly #told = new WeakMap<Job, Job["state"]>()

  get jobs(): ReadonlyMap<string, Job> {
    return this.#jobs
  }

  /** Hears of every change of a job; gives the operation that stops that. */
  onJob(listener: (job: Job) => void): () => void {
    this.#jobListeners.add(listener)
    return () => this.#jobListeners.delete(listener)
  }

  /** Hears which jobs have left the queue. */
  onJobsGone(listener: (ids: string[]) => void): () => void {
    this.#goneListeners.add(listener)
    return () => this.#goneListeners.delete(listener)
  }

  add(job: Job): void {
    this.#jobs.set(job.id, job)
    this.emit(job)
  }

  emit(job: Job): void {
    if (job.scratch) return
    if (isEnded(job)) job.endedAt ??= Date.now()
    for (const listener of this.#jobListeners) listener(job)
    if (this.#told.get(job) === job.state) return
    this.#told.set(job, job.state)
    this.#saveSoon()
  }

  exportJobs(): Job[] {
    return [...this.#jobs.values()].filter((job) => !job.scratch)
  }

  exportWriting(path: string): Job | undefined {
    return [...this.#jobs.values()].find((job) => !isEnded(job) && isOneFile(job.path, path))
  }

  /** The jobs that wrote there before; some may yet have to settle. */
  endedAt(path: string): Job[] {
    return [...this.#jobs.values()].filter((job) => isEnded(job) && isOneFile(job.path, path))
  }

  isExported(projectId: string): boolean {
    return [...this.#jobs.values()].some((job) => job.projectId === projectId && !isEnded(job))
  }

  readonly pathTaken = (path: string): boolean => existsSync(path) || !!this.exportWriting(path)

  /** Drops ended jobs; a running one stays. Gives the ids that went. */
  forgetJobs(ids: readonly string[]): string[] {
    const gone = ids.filter((id) => {
      const job = this.#jobs.get(id)
      return job && !job.scratch && isEnded(job) && this.#jobs.delete(id)
    })
    if (gone.length === 0) return gone
    for (const listener of this.#goneListeners) listener(gone)
    this.#saveSoon()
    return gone
  }

  /** Drops the ended jobs that wrote this one's file before it: they would speak of the new one. */
  forgetOlder(job: Job): void {
    const older = this.exportJobs().filter((other) => other !== job && isOneFile(other.path, job.path))
    this.forgetJobs(older.map(({ id }) => id))
  }

  /** Drops the jobs of projects that are no more. */
  forgetProjects(isKnown: (projectId: string) => boolean): void {
    const orphans = this.exportJobs().filter(({ projectId }) => !isKnown(projectId))
    this.forgetJobs(orphans.map(({ id }) => id))
  }

  /** Follows projects that have moved to another folder. */
  rebaseJobPaths(move: (path: string) => string): void {
    for (const job of this.#jobs.values()) {
      const path = move(job.path)
      if (path === job.path) continue
      job.path = path
      this.emit(job)
      this.#saveSoon()
    }
  }

  /** Brings back the jobs of earlier runs, and keeps all of them in this file from now on. */
  keepHistory(file: string): Promise<void> {
    this.#file = file
    this.#isRead = this.#read(file)
    return this.#isRead
  }

  historyReady(): Promise<void> {
    return this.#isRead
  }

  /** Writes the queue's file now. */
  async flushHistory(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const file = this.#file
    if (!file) return
    // Written any earlier, the file would lose what it still holds.
    await this.#isRead.catch(() => {})
    const write = () => writeAppState(file, JSON.stringify(trimHistory(this.exportJobs()).map(kept)))
    await serial(file, write).catch((error) => {
      log("warn", `[export] could not keep the export queue: ${error.message}`)
    })
  }

  async #read(file: string): Promise<void> {
    const list = await readAppState<unknown[]>(file, [], Array.isArray)
    const revived = await revive(list)
    const known = trimHistory(revived.map(({ job }) => job))
    const cutOff = new Set(revived.filter(({ wasCutOff }) => wasCutOff).map(({ job }) => job))
    const interrupted = known.filter(({ failure }) => failure?.why === "interrupted")
    for (const job of interrupted) {
      const { id, path, progress } = job
      if (cutOff.has(job)) {
        const done = Math.round(progress * 100)
        log("warn", `[export] ${id} (${path}) was cut off when Pelmor stopped, ${done}% done`)
      }
      if (!this.exportWriting(path)) await rm(partialPath(path), { force: true }).catch(() => {})
    }
    // In one step, so that nobody meets the queue without a job that was started while the file was read.
    this.#jobs = new Map([...known.map((job) => [job.id, job] as const), ...this.#jobs])
    if (known.length < list.length || interrupted.length > 0) this.#saveSoon()
  }

  #saveSoon(): void {
    if (this.#file) this.#timer ??= setTimeout(() => this.flushHistory(), HISTORY_SAVE_MS).unref()
  }
}

/** Links can lead several ways to a folder. It doesn't wait, so that no other export takes the name meanwhile. */
const isOneFile = (a: string, b: string) =>
  a === b || (basename(a) === basename(b) && realFolderNow(dirname(a)) === realFolderNow(dirname(b)))
