import { join } from "node:path"
import { canceled, Failure } from "../../shared/failure"
import { reasonOf } from "../../shared/plain-words"
import { untilAborted } from "../hosts/until-aborted"
import { log } from "../log/log"
import { installModel } from "./install"
import type { ModelManifest } from "./manifests"
import { modelStatus, verifyInstalled } from "./status"

export interface DownloadProgress {
  received: number
  total: number
}

/** A download as people see it. */
export interface RunningDownload extends DownloadProgress {
  id: string
  label: string
}

interface Preparation {
  ready: Promise<void>
  isReady: boolean
  waiting: number
  cancel: AbortController
  progress?: DownloadProgress
}

/**
 * Has single models ready when something needs them: each is downloaded where it is missing, and checked once in a run.
 * Whoever needs the same one waits for the same download, which goes on as long as anybody does.
 */
export class Preparer {
  readonly #preparations = new Map<string, Preparation>()
  readonly #listeners: ((download: RunningDownload | null) => void)[] = []

  /** Every model has a folder of its own in `dir`. */
  constructor(private readonly dir: string) {}

  async prepare(manifest: ModelManifest, signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) throw canceled()
    const preparation = this.#preparations.get(manifest.id) ?? this.#start(manifest)
    preparation.waiting++
    try {
      await untilAborted(preparation.ready, signal)
    } finally {
      preparation.waiting--
      if (preparation.waiting === 0 && !preparation.isReady) {
        this.#forget(manifest, preparation)
        preparation.cancel.abort()
      }
    }
  }

  /** Hears of each piece that arrives; null once a download has ended. */
  onDownload = (hear: (download: RunningDownload | null) => void): void => void this.#listeners.push(hear)

  /** Ends a download for all who wait for it. What has arrived is kept for the next time. */
  cancel(id: string): void {
    this.#preparations.get(id)?.cancel.abort()
  }

  /** How far the download of a model is; nothing while there is none. */
  progress({ id }: ModelManifest): DownloadProgress | undefined {
    return this.#preparations.get(id)?.progress
  }

  #start(manifest: ModelManifest): Preparation {
    const cancel = new AbortController()
    const preparation: Preparation = { ready: Promise.resolve(), isReady: false, waiting: 0, cancel }
    this.#preparations.set(manifest.id, preparation)
    preparation.ready = this.#install(manifest, preparation)
    // The next one who needs it starts over.
    preparation.ready.catch(() => this.#forget(manifest, preparation))
    return preparation
  }

  async #install(manifest: ModelManifest, preparation: Preparation): Promise<void> {
    const folder = join(this.dir, manifest.id)
    if (!(await modelStatus(folder, manifest)).installed) {
      log("info", `[models] downloading ${manifest.label}`)
      const { signal } = preparation.cancel
      const report = (received: number, total: number) => {
        preparation.progress = { received, total }
        this.#tell({ id: manifest.id, label: manifest.label, received, total })
      }
      try {
        await installModel(folder, manifest, report, signal)
      } catch (error) {
        throw signal.aborted ? canceled() : error
      } finally {
        preparation.progress = undefined
        this.#tell(null)
      }
    }
    await verifyInstalled(folder, manifest)
    preparation.isReady = true
  }

  #tell(download: RunningDownload | null): void {
    for (const hear of this.#listeners) hear(download)
  }

  #forget({ id }: ModelManifest, preparation: Preparation): void {
    if (this.#preparations.get(id) === preparation) this.#preparations.delete(id)
  }
}

/** Says which model is missing, and what helps. */
export const setUpFailure = (model: string) => (error: Error) => {
  if (error instanceof Failure && error.code === "canceled") throw error
  const reason = reasonOf(error)
  throw new Failure(
    "unavailable",
    `The ${model} model could not be set up: ${reason}. Check the connection and try again; the download resumes.`,
  )
}
