import { join } from "node:path"
import { canceled } from "../../shared/failure"
import { sentenceOf } from "../../shared/plain-words"
import { toldPlainly } from "../files/disk-errors"
import { log } from "../log/log"
import { DownloadRate } from "./download-rate"
import { installModel } from "./install"
import { CAMPPLUS, type ModelManifest, PYANNOTE_SEGMENTATION, WHISPER_BASE, WHISPER_SMALL } from "./manifests"
import { modelStatus, totalBytes } from "./status"

/** What is for languages and speakers. Both packs detect speech, so that tells nothing. */
export const LANGUAGES_ONLY: readonly ModelManifest[] = [WHISPER_BASE, WHISPER_SMALL, PYANNOTE_SEGMENTATION, CAMPPLUS]

/** The running download. */
export interface InstallProgress {
  /** Bytes, from the first model that was missing. */
  received: number
  total: number
  model?: string
  /** Bytes a second, once it is known. */
  rate?: number
  languages: boolean
}

interface Job {
  key: string
  models: readonly ModelManifest[]
  done: Promise<void>
  cancel: AbortController
}

/** Downloads sets of models, one after another. What has arrived of a canceled one is kept for the next time. */
export class Installs {
  progress: InstallProgress | null = null
  /** Why the last download broke off, for whoever asked for it and does not wait. */
  failure: { message: string; languages: boolean } | null = null
  #jobs: Job[] = []

  constructor(
    private readonly dir: string,
    private readonly tell: (progress: InstallProgress | null) => void,
  ) {}

  /** Asking again for the same set joins its download. */
  install(models: readonly ModelManifest[]): Promise<void> {
    const key = models.map(({ id }) => id).join()
    const same = this.#jobs.find((job) => job.key === key && !job.cancel.signal.aborted)
    if (same) return same.done
    // Whoever asks right afterwards sees it already.
    if (this.#jobs.length === 0) this.progress = startOf(models)
    const before = this.#jobs.at(-1)?.done ?? Promise.resolve()
    const cancel = new AbortController()
    this.failure = null
    const done = before
      .catch(() => {})
      .then(() => this.#download(models, cancel.signal))
      .catch((error) => {
        if (!cancel.signal.aborted) {
          this.failure = { message: sentenceOf(toldPlainly(error)), languages: holdsAny(models, LANGUAGES_ONLY) }
        }
        throw error
      })
      .finally(() => this.#leave(job))
    const job: Job = { key, models, done, cancel }
    this.#jobs.push(job)
    return done
  }

  /** Stops the downloads that have one of these, waiting ones too; all of them where none are named. */
  cancel(models?: readonly ModelManifest[]): void {
    for (const job of this.#jobs) if (!models || holdsAny(job.models, models)) job.cancel.abort()
  }

  /** Whether a download of one of these waits behind the running one. */
  isQueued(models: readonly ModelManifest[]): boolean {
    return this.#jobs.slice(1).some((job) => !job.cancel.signal.aborted && holdsAny(job.models, models))
  }

  /** Once all that were asked for have ended, however they did. */
  async settled(): Promise<void> {
    while (this.#jobs.length > 0) await this.#jobs.at(-1)!.done.catch(() => {})
  }

  #leave(job: Job): void {
    this.#jobs = this.#jobs.filter((other) => other !== job)
    if (this.#jobs.length === 0) this.#report(null)
  }

  async #download(models: readonly ModelManifest[], signal: AbortSignal): Promise<void> {
    const folder = ({ id }: ModelManifest) => join(this.dir, id)
    const all = await Promise.all(models.map((model) => modelStatus(folder(model), model)))
    const missing = models.filter((_, i) => !all[i]!.installed)
    if (signal.aborted) throw canceled()
    if (missing.length === 0) return
    const start = startOf(missing)
    this.#report(start)
    const rate = new DownloadRate()
    let before = 0
    for (const model of missing) {
      log("info", `[transcribe] downloading ${model.label}`)
      const report = (bytes: number) => {
        const received = before + bytes
        this.#report({ ...start, received, model: model.id, rate: rate.after(received, performance.now()) })
      }
      await installModel(folder(model), model, report, signal).catch((error) => {
        throw signal.aborted ? canceled() : error
      })
      before += totalBytes(model.files)
    }
  }

  #report(progress: InstallProgress | null): void {
    this.progress = progress
    this.tell(progress)
  }
}

const startOf = (models: readonly ModelManifest[]): InstallProgress => ({
  received: 0,
  total: models.reduce((sum, { files }) => sum + totalBytes(files), 0),
  model: models[0]?.id,
  languages: holdsAny(models, LANGUAGES_ONLY),
})

const holdsAny = (models: readonly ModelManifest[], wanted: readonly ModelManifest[]) =>
  models.some((model) => wanted.includes(model))
