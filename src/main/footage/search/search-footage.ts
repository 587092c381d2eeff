import { stat } from "node:fs/promises"
import pLimit from "p-limit"
import { canceled, Failure } from "../../../shared/failure"
import { ifUnreadable } from "../../files/if-missing"
import { type Embedder, modelFailure } from "../embedder"
import type { FootageFile } from "../index-footage"
import { isAsIndexed, Sidecar } from "../sidecar"
import type { VectorFile } from "../vector-file"
import { lookAgain } from "./look-again"
import { dropRepeats, overFetch, scoreFrames } from "./moments"
import { withinShot } from "./within-shot"

/** Chance alone brings pictures and words together as far as this. */
export const WEAK_SCORE = 0.17

const MAX_LISTED = 20
const FILES_AT_ONCE = 16
const SHOTS_AT_ONCE = 4

export interface SearchOptions {
  /** The project's `footageDir`. */
  dir: string
  query: string
  limit: number
  /** The names of the files to search, in place of all. */
  only?: ReadonlySet<string>
  /** Looks at the best moments again, at more places of the picture. */
  rerank: boolean
  /** All that could be searched in the project now. */
  library: readonly FootageFile[]
  /** Where the file of a name is; nothing where there is none. */
  resolve(src: string): Promise<string | undefined>
  /** Whether a file that isn't there is gone for good. */
  isGone?(src: string): Promise<boolean>
  embedder: Embedder
  signal?: AbortSignal
}

/** A moment of the footage, in seconds of its file. */
export interface FootageHit extends FootageFile {
  time: number
  start: number
  end: number
  /** From -1 to 1. */
  score: number
  fps: number
}

export interface FootageFound {
  /** The best first. */
  hits: FootageHit[]
  searched: { files: number; frames: number }
  /** Changed or gone since they were indexed. */
  stale?: string[]
  /** On a drive that isn't there. */
  offline?: string[]
  notIndexed?: string[]
}

type Searchable = VectorFile & FootageFile

/** Finds the moments of indexed footage that a description fits best. */
export async function searchFootage(options: SearchOptions): Promise<FootageFound> {
  const { dir, query, limit, only, rerank, library, embedder, signal } = options
  const sidecar = await Sidecar.read(dir)
  if (sidecar.files.size === 0) {
    throw new Failure(
      "unavailable",
      "Nothing is indexed in this project yet. Call footage_index first, then search again.",
    )
  }
  const { files, stale, offline } = await searchable(sidecar, options)
  const notIndexed = [...(only ?? library.map(({ src }) => src))].filter((src) => !sidecar.files.has(src))
  const report = {
    searched: { files: files.length, frames: files.reduce((sum, { count }) => sum + count, 0) },
    ...(stale.length > 0 && { stale: firstOf(stale) }),
    ...(offline.length > 0 && { offline: firstOf(offline) }),
    ...(notIndexed.length > 0 && { notIndexed: firstOf(notIndexed) }),
  }
  if (files.length === 0) return { hits: [], ...report }

  await embedder.prepare(signal)
  const vector = await embedder.text(query, signal).catch(modelFailure("Call footage_search again."))
  const found = overFetch(files, await scoreFrames(files, vector), limit)
  const looked = rerank ? await lookAgain(found, { files, query: vector, embedder, signal }) : found
  const hits = await pLimit(SHOTS_AT_ONCE).map(dropRepeats(looked).slice(0, limit), async (moment) => {
    const { src, abs, fps, step } = files[moment.file]!
    const { time, start, end, score } = moment
    const hit = { src, abs, time, start, end, score, fps }
    return rerank && step > 0 ? withinShot(hit, step / 2, signal).catch(() => hit) : hit
  })
  if (signal?.aborted) throw canceled()
  return { hits, ...report }
}

function firstOf(names: readonly string[]): string[] {
  const more = names.length - MAX_LISTED
  return [...names.slice(0, MAX_LISTED), ...(more > 0 ? [`and ${more} more`] : [])]
}

/** The files that are as they were when they were indexed. Of several with the same bytes the first stands for all. */
async function searchable(
  sidecar: Sidecar,
  { only, resolve, isGone = async () => true }: SearchOptions,
): Promise<{ files: Searchable[]; stale: string[]; offline: string[] }> {
  const turn = pLimit(FILES_AT_ONCE)
  const asked = [...sidecar.files].filter(([src]) => !only || only.has(src))
  const found = await turn.map(asked, async ([src, file]) => {
    const abs = await resolve(src)
    const now = abs === undefined ? undefined : await stat(abs).catch(ifUnreadable(undefined))
    const isAway = !now && !(await isGone(src))
    return { src, hash: file.hash, isAway, abs: now && isAsIndexed(now, file) ? abs : undefined }
  })
  const here = found.filter(({ isAway }) => !isAway)
  const hashes = new Set<string>()
  const distinct = here.filter(({ hash, abs }) => abs === undefined || (!hashes.has(hash) && hashes.add(hash)))
  const read = await turn.map(distinct, async ({ src, hash, abs }) => {
    const file = abs === undefined ? undefined : await sidecar.vectors(hash)
    return file ? { ...file, src, abs: abs! } : src
  })
  return {
    files: read.filter((file) => typeof file !== "string"),
    stale: read.filter((file) => typeof file === "string"),
    offline: found.flatMap(({ src, isAway }) => (isAway ? src : [])),
  }
}
