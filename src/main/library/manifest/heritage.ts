import { basename, join } from "node:path"
import { groupBy } from "../../../shared/group-by"
import { ifUnreadable } from "../../files/if-missing"
import { ownFile, readOwnJson } from "../../files/project/own-files"
import { writeFileAtomic } from "../../files/writing/write-file"
import { sameContent } from "../footage-store/content-id"
import { type Facts, Readings } from "./facts"
import { type AssetRecord, isAssetRecord, type Manifest, recordsOf } from "./manifest"
import type { Found } from "./walk"

// What a file has from a record that isn't its own: it was moved, put back, saved anew or copied.

export interface Heritage {
  bin?: unknown
  log?: unknown
  rights?: unknown
}

/** A program that saves a file anew may remove it first, so what comes back this soon is the same file to people. */
const SAVED_ANEW_MS = 10_000

const FILE = join(".pelmor", "library-departed.json")

/** More than anybody sorts, and not what a card that comes and goes for years would leave. */
const KEPT_MAX = 20_000

/** The records of files that have gone: one that comes back has its own again, also after the next start. */
export class Departed {
  readonly #known = new Map<string, { record: AssetRecord; atMs: number }>()
  /** What the file holds. Until that could be read, nothing is written over it. */
  #kept: string | undefined

  constructor(private readonly dir: string) {}

  /** Takes in what earlier runs have noted. */
  async load(): Promise<void> {
    if (this.#kept !== undefined) return
    const kept = await readOwnJson<unknown>(this.dir, FILE, []).catch(ifUnreadable(undefined))
    if (kept === undefined) return
    const records = Array.isArray(kept) ? kept.filter(isAssetRecord) : []
    this.note(records, { isDismissed: true })
    this.#kept = JSON.stringify(records)
  }

  /** Keeps what people have entered for the next start. */
  async save(): Promise<void> {
    const entered = this.records().flatMap(({ id, path, bin, log, rights }) =>
      id !== undefined && (bin ?? log ?? rights) !== undefined ? [{ id, path, bin, log, rights }] : [],
    )
    const text = JSON.stringify(entered.slice(-KEPT_MAX))
    if (this.#kept === undefined || text === this.#kept) return
    this.#kept = text
    await writeFileAtomic(await ownFile(this.dir, FILE), text)
  }

  /** `isDismissed` tells that the app itself took them out, so that others of their names have nothing to do with them. */
  note(records: readonly AssetRecord[], { isDismissed = false } = {}): void {
    const atMs = isDismissed ? 0 : Date.now()
    for (const record of records) if (!this.#known.has(record.path)) this.#known.set(record.path, { record, atMs })
  }

  /** Forgets what is listed again. */
  settle(listed: Iterable<string>): void {
    for (const path of listed) this.#known.delete(path)
  }

  records(): AssetRecord[] {
    return Array.from(this.#known.values(), ({ record }) => record)
  }

  savedAnew(path: string): AssetRecord | undefined {
    const known = this.#known.get(path)
    return known && Date.now() - known.atMs < SAVED_ANEW_MS ? known.record : undefined
  }
}

const copies = new Readings<boolean>()

/** `comparing` ends when it is known which files are copies of others. */
export function heritageOf(
  dir: string,
  files: ReadonlyMap<Found, Facts>,
  manifest: Manifest,
  gone: readonly AssetRecord[],
  departed: Departed,
): { heritage: Map<Found, Heritage>; comparing: Promise<void>[] } {
  const records = recordsOf(manifest)
  const left = groupBy([...gone, ...departed.records()], idOf)
  const owing = groupBy(
    [...records.values()].filter(({ rights }) => rights !== undefined),
    idOf,
  )
  const comparing: Promise<void>[] = []

  /** A copy owes what its original owes. Files of one id may still differ, so their bytes are compared. */
  function rightsOfOriginal(file: Found, id: string): unknown {
    const original = owing.get(id)?.findLast(({ path, source }) => {
      const other = typeof source === "string" ? source : join(dir, "assets", path)
      if (file.frames || other === file.source) return true
      const key = `${file.source}:${file.version}:${other}`
      const compare = () => sameContent(file.source, other)
      // One that can't be read now is told by its id alone.
      if (copies.known(key) === undefined) comparing.push(copies.read(key, compare, true))
      return copies.known(key)
    })
    return original?.rights
  }

  const heritage = new Map<Found, Heritage>()
  for (const [file, { id }] of files) {
    const own = records.get(file.path)
    const isNew = own?.id === undefined
    if (id === undefined || (!isNew && own.rights !== undefined)) continue
    const before = isNew ? (departed.savedAnew(file.path) ?? movedFrom(file, left.get(id))) : undefined
    const rights = before?.rights ?? rightsOfOriginal(file, id)
    if (before || rights) heritage.set(file, { bin: before?.bin, log: before?.log, rights })
  }
  return { heritage, comparing }
}

const idOf = ({ id }: AssetRecord) => id

/** Of files that were all alike, the one of the same name. */
function movedFrom({ path }: Found, left: readonly AssetRecord[] = []): AssetRecord | undefined {
  return left.findLast((record) => basename(record.path) === basename(path)) ?? left.at(-1)
}
