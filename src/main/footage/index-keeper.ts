import { stat } from "node:fs/promises"
import { Failure } from "../../shared/failure"
import { versionOf } from "../files/content/file-version"
import { ifUnreadable } from "../files/if-missing"
import { log } from "../log/log"
import { FOOTAGE } from "../models/manifests"
import type { Models } from "../models/models"
import type { Embedder } from "./embedder"
import { type FootagePlaces, goneFootage, libraryFootage } from "./footage-files"
import { type FootageFile, indexFootage } from "./index-footage"
import { footageDir, type IndexedFile, isAsIndexed, Sidecar } from "./sidecar"

/** Copying footage into a library changes it again and again. */
const QUIET_MS = 10_000

interface Uses extends FootagePlaces {
  frameModels: Embedder
  models: Pick<Models, "areInstalled">
}

/** Has new and changed files join the index of every project that has one. It downloads nothing for that. */
export class IndexKeeper {
  readonly #waiting = new Map<string, NodeJS.Timeout>()
  readonly #runs = new Map<string, { stop: AbortController; ended: Promise<void> }>()
  /** What was given to the index already, as it was then: some files can't be read. */
  readonly #given = new Set<string>()

  constructor(
    private readonly uses: Uses,
    private readonly quietMs = QUIET_MS,
  ) {}

  /** To be called when a project's library may have changed. */
  noteChange(project: string): void {
    clearTimeout(this.#waiting.get(project))
    this.#waiting.set(project, setTimeout(() => this.#start(project), this.quietMs).unref())
  }

  /** Leaves the index to whoever wants to write it. */
  async giveWay(project: string): Promise<void> {
    clearTimeout(this.#waiting.get(project))
    this.#waiting.delete(project)
    const run = this.#runs.get(project)
    run?.stop.abort()
    await run?.ended
  }

  async close(): Promise<void> {
    await Promise.all([...this.#waiting.keys(), ...this.#runs.keys()].map((project) => this.giveWay(project)))
  }

  #start(project: string): void {
    this.#waiting.delete(project)
    if (this.#runs.has(project)) {
      this.noteChange(project)
      return
    }
    const stop = new AbortController()
    const ended = this.#catchUp(project, stop.signal)
      .catch((error: Error) => {
        const code = error instanceof Failure ? error.code : undefined
        if (code === "busy") this.noteChange(project)
        else if (code !== "canceled") log("warn", `[footage] could not index new files: ${error.message}`)
      })
      .finally(() => this.#runs.delete(project))
    this.#runs.set(project, { stop, ended })
  }

  async #catchUp(id: string, signal: AbortSignal): Promise<void> {
    const { models, frameModels: embedder, ...places } = this.uses
    const project = places.projects.get(id)
    const dir = await footageDir(project.dir)
    const { files: known, isBegun } = await Sidecar.read(dir)
    if (!isBegun || !(await models.areInstalled([FOOTAGE]))) return
    const files = await libraryFootage(places, project)
    const states = await Promise.all(files.map((file) => newState(file, known.get(file.src))))
    const news = states.filter((state) => state !== undefined && !this.#given.has(state)) as string[]
    if (news.length === 0) return
    await indexFootage({ dir, files, isGone: await goneFootage(places, project), embedder, signal })
    for (const state of news) this.#given.add(state)
  }
}

/** A file as it is now; nothing where the index knows it so. */
async function newState({ src, abs }: FootageFile, known?: IndexedFile): Promise<string | undefined> {
  const now = await stat(abs).catch(ifUnreadable(undefined))
  if (!now || isAsIndexed(now, known)) return undefined
  return `${src}:${abs}:${versionOf(now)}`
}
