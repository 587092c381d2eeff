import { stat } from "node:fs/promises"
import { basename, join } from "node:path"
import pLimit from "p-limit"
import { Failure, invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { readJson } from "../../files/content/json"
import { sha1 } from "../../files/content/sums"
import { ifMissing, ifUnreadable } from "../../files/if-missing"
import { keepInCache } from "../media-cache"
import { takeStamp } from "../take-stamp"
import { envelopeOf } from "./envelope"
import { findOffset, type SyncMeasure } from "./find-offset"

/** Below it a measured offset is refused. */
const MIN_CONFIDENCE = 0.1

/** Changes whenever the measurement does, so that no older one is trusted. */
const VERSION = 1

/** Over all projects and windows, so that a film with many such clips leaves the machine usable. */
const inTurn = pLimit(2)

const running = new Map<string, Promise<SyncMeasure>>()

/** Where a clip's first sample falls in another recording of the same event. */
export async function syncOffset(reference: string, clip: string, cacheDir: string): Promise<SyncMeasure> {
  const measure = await syncMeasure(reference, clip, cacheDir)
  if (measure.confidence >= MIN_CONFIDENCE) return measure
  throw new Failure(
    "failed",
    `${basename(clip)} and ${basename(reference)} do not line up reliably: the match measured ${measure.confidence.toFixed(2)} confidence, below the ${MIN_CONFIDENCE} required. Their audio may be unrelated, silent, repetitive or under about 3 seconds long. Sync to a clip that heard the same sound, or remove syncTo and set start by hand.`,
  )
}

/** The measurement, trusted or not. Every mount of a project reads the very same number. */
export async function syncMeasure(reference: string, clip: string, cacheDir: string): Promise<SyncMeasure> {
  const files = [await identity(reference), await identity(clip)]
  const cached = join(cacheDir, `${sha1([VERSION, ...files].join("|")).slice(0, 24)}.json`)
  const joined = running.get(cached) ?? measureOnce(reference, clip, cached).finally(() => running.delete(cached))
  running.set(cached, joined)
  return joined
}

async function measureOnce(reference: string, clip: string, cached: string): Promise<SyncMeasure> {
  const kept = await readJson<unknown>(cached, null).catch(ifUnreadable(null))
  if (isMeasure(kept)) return kept
  const measure = await inTurn(() => measureFiles(reference, clip))
  await keepInCache(cached, JSON.stringify(measure))
  return measure
}

/** One file after the other, to stay light on memory. */
async function measureFiles(reference: string, clip: string): Promise<SyncMeasure> {
  const heard = await envelopeOf(reference)
  return findOffset(heard, await envelopeOf(clip))
}

async function identity(path: string): Promise<string> {
  const file = await stat(path).catch(ifMissing(undefined))
  if (file?.isFile()) return `${path}:${await takeStamp(path, file)}`
  throw invalidInput(`syncTo needs a local audio or video file, and ${path} is not one.`)
}

function isMeasure(value: unknown): value is SyncMeasure {
  return isRecord(value) && Number.isFinite(value.offset) && Number.isFinite(value.confidence)
}
