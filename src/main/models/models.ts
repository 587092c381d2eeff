import { EventEmitter } from "node:events"
import { join } from "node:path"
import { canceled, Failure } from "../../shared/failure"
import { reasonOf, sentenceOf } from "../../shared/text/plain-words"
import { toldPlainly } from "../files/writing/disk-errors"
import { log } from "../log/log"
import { untilAborted } from "../processes/until-aborted"
import { DownloadRate } from "./download-rate"
import { installModel } from "./install"
import { LANGUAGES_ONLY, type ModelManifest } from "./manifests"
import { type ModelStatus, modelStatus, totalBytes, verifyInstalled } from "./status"

/** Bytes, of all that was missing. */
export interface DownloadProgress {
  received: number
  total: number
}

/** The download of a model that something needs, as people see it. */
export interface NeededModel extends DownloadProgress {
  id: string
  label: string
}

/** The download of a set that somebody asked for. */
export interface InstallProgress extends DownloadProgress {
  model?: string
  /** Bytes a second, once it is known. */
  rate?: number
  languages: boolean
}

interface ModelEvents {
  /** Each piece that arrives; null once the download has ended. */
  needed: [download: NeededModel | null]
  /** The same of sets; null once the last one has ended. */
  install: [progress: InstallProgress | null]
}

type Hear = (progress: DownloadProgress | null) => void

/** One model on its way to be ready: downloaded where it is missing, and checked once in a run. */
interface Preparation {
  ready: Promise<void>
  isReady: boolean
  waiting: number
  cancel: AbortController
  heard: Hear[]
  progress?: DownloadProgress
}

interface Order {
  key: string
  models: readonly ModelManifest[]
  done: Promise<void>
  cancel: AbortController
}

/** The models on this machine. What has arrived of a download that was given up is kept for the next time. */
export class Models extends EventEmitter<ModelEvents> {
  /** The download of sets as it stands. */
  installing: InstallProgress | null = null
  /** Why the last set broke off, for whoever asked for it and does not wait. */
  failure: { message: string; languages: boolean } | null = null
  readonly #preparations = new Map<string, Preparation>()
  /** The sets that were asked for, one after another. */
  #orders: Order[] = []

  /** Every model has a folder of its own in `dir`. */
  constructor(readonly dir: string) {
    super()
  }

  folder = ({ id }: ModelManifest): string => join(this.dir, id)

  status = (model: ModelManifest): Promise<ModelStatus> => modelStatus(this.folder(model), model)

  async areInstalled(models: readonly ModelManifest[]): Promise<boolean> {
    return (await this.#missing(models)).length === 0
  }

  /** Has a model ready. Whoever needs the same one waits for the same download, which goes on as long as anybody does. */
  prepare(model: ModelManifest, signal?: AbortSignal): Promise<void> {
    const { id, label } = model
    return this.#prepare(model, (progress) => this.emit("needed", progress && { id, label, ...progress }), signal)
  }

  /** How far the download of a model is; nothing while there is none. */
  progress({ id }: ModelManifest): DownloadProgress | undefined {
    return this.#preparations.get(id)?.progress
  }

  /** Ends the download of a model for all who wait for it. */
  cancel(id: string): void {
    const preparation = this.#preparations.get(id)
    if (!preparation || preparation.isReady) return
    // It takes a moment to end, and whoever asks again by then wants another one.
    this.#preparations.delete(id)
    preparation.cancel.abort()
  }

  /** Downloads a set, after those before it. Asking again for the same one joins its download. */
  install(models: readonly ModelManifest[]): Promise<void> {
    const key = models.map(({ id }) => id).join()
    const same = this.#orders.find((order) => order.key === key && !order.cancel.signal.aborted)
    if (same) return same.done
    // Whoever asks right afterwards sees it already.
    if (this.#orders.length === 0) this.installing = startOf(models)
    const before = this.#orders.at(-1)?.done ?? Promise.resolve()
    const cancel = new AbortController()
    this.failure = null
    const done = before
      .catch(() => {})
      .then(() => this.#installAll(models, cancel.signal))
      .catch((error) => {
        if (!cancel.signal.aborted) {
          this.failure = { message: sentenceOf(toldPlainly(error)), languages: holdsAny(models, LANGUAGES_ONLY) }
        }
        throw error
      })
      .finally(() => {
        this.#orders = this.#orders.filter((other) => other !== order)
        if (this.#orders.length === 0) this.#tellOfSet(null)
      })
    const order: Order = { key, models, done, cancel }
    this.#orders.push(order)
    return done
  }

  /** Stops the sets that have one of these, waiting ones too. */
  cancelInstall(models: readonly ModelManifest[]): void {
    for (const order of this.#orders) if (holdsAny(order.models, models)) order.cancel.abort()
  }

  /** Whether a set with one of these waits behind the running one. */
  isQueued(models: readonly ModelManifest[]): boolean {
    return this.#orders.slice(1).some((order) => !order.cancel.signal.aborted && holdsAny(order.models, models))
  }

  async #installAll(models: readonly ModelManifest[], signal: AbortSignal): Promise<void> {
    const missing = await this.#missing(models)
    if (signal.aborted) throw canceled()
    if (missing.length === 0) return
    const start = startOf(missing)
    this.#tellOfSet(start)
    const rate = new DownloadRate()
    let before = 0
    for (const model of missing) {
      // Its files were there once in this run.
      if (this.#preparations.get(model.id)?.isReady) this.#preparations.delete(model.id)
      const hear: Hear = (progress) => {
        if (!progress || signal.aborted) return
        const received = before + progress.received
        this.#tellOfSet({ ...start, received, model: model.id, rate: rate.after(received, performance.now()) })
      }
      await this.#prepare(model, hear, signal)
      before += totalBytes(model.files)
    }
  }

  async #prepare(model: ModelManifest, hear: Hear, signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) throw canceled()
    const preparation = this.#preparations.get(model.id) ?? this.#start(model)
    if (!preparation.isReady) preparation.heard.push(hear)
    preparation.waiting++
    try {
      await untilAborted(preparation.ready, signal)
    } finally {
      preparation.waiting--
      if (preparation.waiting === 0 && !preparation.isReady) {
        this.#forget(model, preparation)
        preparation.cancel.abort()
      }
    }
  }

  #start(model: ModelManifest): Preparation {
    const cancel = new AbortController()
    const preparation: Preparation = { ready: Promise.resolve(), isReady: false, waiting: 0, cancel, heard: [] }
    this.#preparations.set(model.id, preparation)
    preparation.ready = this.#makeReady(model, preparation)
    // The next one who needs it starts over.
    preparation.ready.catch(() => this.#forget(model, preparation))
    return preparation
  }

  async #makeReady(model: ModelManifest, preparation: Preparation): Promise<void> {
    const { heard, cancel } = preparation
    const tell = (progress: DownloadProgress | undefined) => {
      preparation.progress = progress
      for (const hear of heard) hear(progress ?? null)
    }
    const folder = this.folder(model)
    if (!(await this.status(model)).installed) {
      log("info", `[models] downloading ${model.label}`)
      try {
        await installModel(folder, model, (received, total) => tell({ received, total }), cancel.signal)
      } catch (error) {
        throw cancel.signal.aborted ? canceled() : error
      } finally {
        tell(undefined)
      }
    }
    await verifyInstalled(folder, model)
    preparation.isReady = true
  }

  #forget({ id }: ModelManifest, preparation: Preparation): void {
    if (this.#preparations.get(id) === preparation) this.#preparations.delete(id)
  }

  async #missing(models: readonly ModelManifest[]): Promise<ModelManifest[]> {
    const statuses = await Promise.all(models.map(this.status))
    return models.filter((_, i) => !statuses[i]!.installed)
  }

  #tellOfSet(progress: InstallProgress | null): void {
    this.installing = progress
    this.emit("install", progress)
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

/** Says which model is missing, and what helps. */
export const setUpFailure = (model: string) => (error: Error) => {
  if (error instanceof Failure && error.code === "canceled") throw error
  const reason = reasonOf(error)
  throw new Failure(
    "unavailable",
    `The ${model} model could not be set up: ${reason}. Check the connection and try again; the download resumes.`,
  )
}
