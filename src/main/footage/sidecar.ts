import type { Stats } from "node:fs"
import { readdir, readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import { ifUnreadable } from "../files/if-missing"
import { ownFolder, readOwnJson } from "../files/project/own-files"
import { removeStaleTemps, writeFileAtomic } from "../files/writing/write-file"
import { FOOTAGE } from "../models/manifests"
import { decodeVectors, encodeVectors, type VectorFile } from "./vector-file"

const INDEX = "index.json"
const VECTORS = ".vec"

/** A file as it was when it was last looked at. */
export interface IndexedFile {
  /** The SHA-256 of its bytes, which names its vectors. */
  hash: string
  size: number
  mtimeMs: number
  /** Seconds between its samples. */
  step: number
}

/** Whether a file is still as it was then. */
export const isAsIndexed = (now: Stats, then?: IndexedFile): boolean =>
  now.size === then?.size && now.mtimeMs === then.mtimeMs

/** Where a project keeps what is known of its footage. */
export const footageDir = (project: string) => ownFolder(project, join(".pelmor", "cache", "footage"))

/** What is known of a project's footage. Files with the same bytes share their vectors. */
export class Sidecar {
  private constructor(
    private readonly dir: string,
    /** By the names under which sources play them. */
    readonly files: Map<string, IndexedFile>,
    /** The folder's ordinary files: what somebody linked into it is not opened. */
    private readonly own: Set<string>,
    /** Whether somebody has ever asked for an index here. */
    readonly isBegun: boolean,
  ) {}

  /** What another model or version left counts for nothing. */
  static async read(dir: string): Promise<Sidecar> {
    const kept = await readOwnJson<unknown>(dir, INDEX, undefined)
    const isOurs = isRecord(kept) && kept.version === 1 && kept.model === FOOTAGE.id && isRecord(kept.files)
    const files = isOurs ? Object.entries(kept.files as object).filter(isIndexed) : []
    const entries = await readdir(dir, { withFileTypes: true }).catch(ifUnreadable([]))
    const own = entries.filter((entry) => entry.isFile()).map(({ name }) => name)
    return new Sidecar(dir, new Map(files), new Set(own), isOurs)
  }

  async save(): Promise<void> {
    const index = { version: 1, model: FOOTAGE.id, files: Object.fromEntries(this.files) }
    await writeFileAtomic(join(this.dir, INDEX), JSON.stringify(index))
  }

  /** Nothing where they are missing or damaged. */
  async vectors(hash: string): Promise<VectorFile | undefined> {
    const name = hash + VECTORS
    if (!this.own.has(name)) return undefined
    try {
      const file = decodeVectors(await readFile(join(this.dir, name)))
      return file?.model === FOOTAGE.id ? file : undefined
    } catch (error) {
      return ifUnreadable(undefined)(error)
    }
  }

  async keepVectors(hash: string, file: Omit<VectorFile, "model">): Promise<void> {
    await writeFileAtomic(join(this.dir, hash + VECTORS), encodeVectors({ model: FOOTAGE.id, ...file }))
    this.own.add(hash + VECTORS)
  }

  /** Removes the vectors that no file has any more. */
  async sweep(): Promise<void> {
    const used = new Set(Array.from(this.files.values(), ({ hash }) => hash + VECTORS))
    const names = await readdir(this.dir)
    const unused = names.filter((name) => name.endsWith(VECTORS) && !used.has(name))
    await Promise.all(unused.map((name) => rm(join(this.dir, name), { force: true })))
    await removeStaleTemps(this.dir)
  }
}

function isIndexed(entry: [string, unknown]): entry is [string, IndexedFile] {
  const [, file] = entry
  return (
    isRecord(file) &&
    typeof file.hash === "string" &&
    /^[\da-f]{64}$/.test(file.hash) &&
    [file.size, file.mtimeMs, file.step].every((value) => typeof value === "number")
  )
}
