import { stat } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { isDeepStrictEqual } from "node:util"
import { Failure } from "../../../shared/failure"
import type { Library } from "../../../shared/media/library"
import { within } from "../../../shared/within"
import { ifMissing } from "../../files/if-missing"
import { ownFile, readOwn } from "../../files/project/own-files"
import { serial } from "../../files/serial"
import { replaceFile } from "../../files/writing/replace-file"
import { log } from "../../log/log"
import { storedFiles } from "../footage-store/store"
import { noteGone } from "../known-media"
import { type Facts, learnFacts } from "./facts"
import { Departed, heritageOf } from "./heritage"
import { type AssetRecord, type Manifest, parseManifest, recordsOf, renderManifest } from "./manifest"
import { followLinks, reconcile, withoutFile } from "./reconcile"
import { type Found, walkAssets } from "./walk"

// A project's library is read from its folder and from `assets.yml`, which is brought in step each time. A person or
// an agent may save the list meanwhile: then it is read anew, never written over.

interface LibraryRead {
  library: Library
  /** What links of the library lead to outside of the project. */
  targets: string[]
  /** There will be more to tell of files that were just found: their ids, and what else they are. */
  pending?: { ids: Promise<unknown>; more: Promise<unknown> }
}

/** A list that will be read again in a moment isn't written yet. */
type Writes = "once all is known" | "what is known"

export type ManifestChange = (manifest: Manifest) => Manifest

export interface ManifestWritten {
  before: string
  after: string
}

const MANIFEST = "assets.yml"

const ATTEMPTS = 3

const PROBES_WITHIN_MS = 1000

const SAVED_WITHIN_MS = 200

/** A change needs to know which files there are, not what is in thousands of new ones. */
export const CHANGED_WITHIN_MS = 200

interface Kept {
  /** The list as it was last read or written. */
  text?: string
  manifest?: Manifest
  /** Since when there is more to learn of files. */
  learningSinceMs?: number
  departed: Departed
}

const kept = new Map<string, Kept>()

/**
 * Reads the library of the project in this folder. It waits so long for the ids of new files, and a moment at most for
 * what else they are. Others may read and change the library meanwhile.
 */
export async function readLibrary(dir: string, patienceMs = Number.POSITIVE_INFINITY): Promise<LibraryRead> {
  // While thousands of files are looked at, waiting for a moment each time tells nothing more.
  const { learningSinceMs = Number.POSITIVE_INFINITY } = keptOf(dir)
  const isLong = performance.now() - learningSinceMs > patienceMs
  const read = await sharedTurn(dir, isLong ? "what is known" : "once all is known")
  if (!read.pending || isLong) return read
  await within(patienceMs, read.pending.ids)
  await within(Math.min(patienceMs, PROBES_WITHIN_MS), read.pending.more)
  return sharedTurn(dir, "what is known")
}

/** Changes the manifest. Gives the text before and after. */
export async function changeManifest(dir: string, change: ManifestChange): Promise<ManifestWritten> {
  const rewrite = () => manifestTurn(dir, () => rewriteManifest(dir, change))
  try {
    if (keptOf(dir).manifest) return await rewrite()
  } catch {
    // It may be about files that are new on disk.
  }
  await readLibrary(dir, CHANGED_WITHIN_MS)
  return rewrite()
}

/** Writes a change of the manifest, in its turn. It is made again on what somebody else saved meanwhile. */
export async function rewriteManifest(dir: string, change: ManifestChange): Promise<ManifestWritten> {
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    const { text, manifest } = await readManifest(dir)
    const next = change(manifest)
    const before = text ?? ""
    if (isDeepStrictEqual(next, manifest)) return { before, after: before }
    const after = await renderManifest(next)
    if (await write(dir, next, after, text)) return { before, after }
  }
  throw keepsChanging()
}

/** One at a time reads or writes a project's manifest. */
export function manifestTurn<T>(dir: string, work: () => Promise<T>): Promise<T> {
  return serial(`${dir}#assets`, work)
}

/** For what the app itself takes out of the library: other files of these names have nothing to do with them. */
export function dismiss(dir: string, paths: readonly string[]): Promise<ManifestWritten> {
  const dismissed = new Set(paths)
  const isGone = (path: string): boolean =>
    dismissed.has(path) || (path.includes("/") && isGone(path.slice(0, path.lastIndexOf("/"))))
  const isDismissed = ({ path }: AssetRecord) => isGone(path)
  return manifestTurn(dir, async () => {
    const { departed } = keptOf(dir)
    await departed.load()
    let left: AssetRecord[] = []
    const written = await rewriteManifest(dir, (manifest) => {
      const records = [...recordsOf(manifest).values()]
      left = records.filter(isDismissed)
      departed.note(left, { isDismissed: true })
      return { ...manifest, assets: records.filter((record) => !isDismissed(record)) }
    })
    await noteGone(dir, left)
    await keep(departed)
    return written
  })
}

async function readNow(dir: string, writes: Writes): Promise<LibraryRead> {
  const { files, targets, deadLinks, tooLarge, ...places } = await walkAssets(dir)
  const stored = await storedFiles(dir)
  const assets = join(dir, "assets")
  await keptOf(dir).departed.load()
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    const read = await readManifest(dir).catch((error: Error) => ({ text: null, manifest: {}, broken: error.message }))
    const { text } = read
    const manifest = followLinks(read.manifest, deadLinks)
    const { facts, ids, probes } = learnFacts(files, recordsOf(manifest), stored)
    const disk = { ...places, files: facts }
    const { gone } = withoutFile(manifest, disk)
    const known = keptOf(dir)
    const { departed } = known
    const { heritage, comparing } = heritageOf(dir, facts, manifest, gone, departed)
    const { manifest: next, library } = reconcile(manifest, disk, heritage, assets)
    const more = [...probes, ...comparing]
    const isAllKnown = ids.length + more.length === 0
    const pending = isAllKnown ? undefined : { ids: Promise.all(ids), more: Promise.all(more) }
    known.learningSinceMs = isAllKnown ? undefined : (known.learningSinceMs ?? performance.now())
    const answer = { library: { ...library, ...unlisted(tooLarge) }, targets, pending }
    if ("broken" in read) return { ...answer, library: { ...answer.library, broken: read.broken } }

    const isNothingNew = (next === read.manifest && !isBlank(text)) || (text === null && facts.size === 0)
    const records = recordsOf(manifest)
    const isListed = gone.length + heritage.size === 0 && files.every((file) => isAsListed(records, file, facts))
    // What is learnt of files bit by bit is written once, at the end.
    const isTooEarly = pending && (isListed || writes === "once all is known")
    if (places.offline.includes("") || isNothingNew || isTooEarly) return answer
    try {
      if (!(await write(dir, next, await renderManifest(next), text))) continue
    } catch (error) {
      // A full or read-only disk takes nothing from what is there to see.
      log("warn", `[libraries] could not write ${join(dir, MANIFEST)}: ${(error as Error).message}`)
      return answer
    }
    const listed = recordsOf(next)
    const left = gone.filter(({ path }) => !listed.has(path))
    departed.note(left)
    await noteGone(dir, left)
    departed.settle(listed.keys())
    await keep(departed)
    return answer
  }
  throw keepsChanging()
}

/** A disk that takes nothing now has the list itself to complain of. */
const keep = (departed: Departed) => departed.save().catch(() => {})

function unlisted(tooLarge: readonly string[]): Pick<Library, "unlisted"> {
  if (tooLarge.length === 0) return {}
  const names = tooLarge.map((path) => `assets/${path}`.replace(/\/$/, "")).join(", ")
  const why = `too many files to list. Link the folders with the film's own media in its place`
  return { unlisted: `${names} ${tooLarge.length > 1 ? "have" : "has"} ${why}.` }
}

/** Other bytes in a file's place have to be listed soon: a version names what is there by the list. */
function isAsListed(records: ReadonlyMap<string, AssetRecord>, file: Found, facts: ReadonlyMap<Found, Facts>): boolean {
  const record = records.get(file.path)
  const id = facts.get(file)?.id
  return record !== undefined && (!record.id || !id || record.id === id)
}

async function readManifest(dir: string): Promise<{ text: string | null; manifest: Manifest }> {
  const known = keptOf(dir)
  const text = await readWhole(dir, known.text)
  if (text !== known.text || !known.manifest) {
    // A program that saves on a full disk leaves an empty file: what was in it is written anew.
    if (!isBlank(text) || !known.manifest) known.manifest = parseManifest(text ?? "")
    known.text = text ?? undefined
  }
  return { text, manifest: known.manifest }
}

const isBlank = (text: string | null) => text?.trim() === ""

/** Many programs save in place: for a moment the file is empty, or ends early. So a text that is new has to stand still. */
async function readWhole(dir: string, known: string | undefined): Promise<string | null> {
  let text = await readOwn(dir, MANIFEST)
  while (text !== null && text !== known) {
    const savedAtMs = (await stat(join(dir, MANIFEST)).catch(ifMissing(undefined)))?.mtimeMs ?? 0
    if (Math.abs(Date.now() - savedAtMs) > SAVED_WITHIN_MS) break
    await sleep(SAVED_WITHIN_MS / 2)
    text = await readOwn(dir, MANIFEST)
  }
  return text
}

async function write(dir: string, manifest: Manifest, text: string, before: string | null): Promise<boolean> {
  if (!(await replaceFile(await ownFile(dir, MANIFEST), text, before))) return false
  Object.assign(keptOf(dir), { text, manifest })
  return true
}

function keptOf(dir: string): Kept {
  const known = kept.get(dir) ?? { departed: new Departed(dir) }
  kept.set(dir, known)
  return known
}

const waiting = new Map<string, Promise<LibraryRead>>()

/** Whoever asks before a reading has begun shares it. */
function sharedTurn(dir: string, writes: Writes): Promise<LibraryRead> {
  const key = `${writes}:${dir}`
  const shared =
    waiting.get(key) ??
    manifestTurn(dir, () => {
      waiting.delete(key)
      return readNow(dir, writes)
    })
  waiting.set(key, shared)
  return shared
}

function keepsChanging(): Failure {
  return new Failure("conflict", "assets.yml kept changing while it was being written")
}
