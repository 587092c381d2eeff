import { setTimeout as sleep } from "node:timers/promises"
import pLimit from "p-limit"
import { isRecord } from "../../../../shared/is-record"
import { type AssetKind, type AssetProbe, assetProbe } from "../../../../shared/media/assets"
import { sha1 } from "../../../files/content"
import { contentId } from "../../../versions/footage/content-id"
import { linksInto } from "../../../versions/footage/links"
import { idInStore } from "../../../versions/footage/store"
import { probe } from "../../probe"
import type { AssetRecord } from "./manifest"
import { sequenceId } from "./sequence-id"
import { type Found, recordedSource } from "./walk"

// What only a file's bytes tell. Thousands of new files take their time, so a listing waits for a moment, shows what is
// known by then, and is read again once there is more.

/** What is known of a file so far. */
export interface Facts {
  id?: string
  kind: AssetKind
  probed?: AssetProbe
}

type Probed = Required<Omit<Facts, "id">>

const PROBES_WITHIN_MS = 1000

/** Few at once: a clip that somebody opens meanwhile needs its turn, too. */
const READ_AT_ONCE = 4

/** What was read in this run, by the state of the file. */
class Readings<T> {
  readonly #done = new Map<string, T>()
  readonly #running = new Map<string, Promise<void>>()
  readonly #turn = pLimit(READ_AT_ONCE)

  known(key: string): T | undefined {
    return this.#done.get(key)
  }

  read(key: string, read: () => Promise<T>): Promise<void> {
    const running =
      this.#running.get(key) ??
      this.#turn(async () => {
        this.#done.set(key, await read())
        this.#running.delete(key)
      })
    this.#running.set(key, running)
    return running
  }
}

const ids = new Readings<string>()
const probes = new Readings<Probed>()

/**
 * Learns what is new about files, for `patienceMs` at most; a version waits for every id. `rest` ends when the others
 * are known, too.
 */
export async function learnFacts(
  files: readonly Found[],
  records: ReadonlyMap<string, AssetRecord>,
  stored: ReadonlyMap<string, string>,
  patienceMs: number,
): Promise<{ facts: Map<Found, Facts>; rest?: Promise<unknown> }> {
  const storedAt = linksInto(stored)
  const reading = { ids: [] as Promise<void>[], probes: [] as Promise<void>[] }
  const answers = files.map((file) => {
    const record = records.get(file.path)
    const same = record && isUnchanged(file, record) ? record : undefined
    const stamp = `${file.source}:${file.size}:${file.mtime}`

    const ownId = file.keptId ?? same?.id
    // Other bytes may have been stored under its id since.
    const twin = file.keptId || file.isLinked || !ownId ? undefined : stored.get(ownId)
    const idKey = twin ? `${stamp}:${twin}` : stamp
    const isIdKnown = ownId !== undefined && !twin
    if (!isIdKnown && ids.known(idKey) === undefined) {
      reading.ids.push(ids.read(idKey, () => idOf(file, stored, storedAt)))
    }

    const recorded = same ? recordedProbe(file, same) : undefined
    if (!recorded && !probes.known(stamp)) reading.probes.push(probes.read(stamp, () => probed(file)))
    return (): Facts => ({
      id: isIdKnown ? ownId : ids.known(idKey),
      ...(recorded ?? probes.known(stamp) ?? { kind: file.kind }),
    })
  })

  const areIdsKnown = await isDoneWithin(Promise.all(reading.ids), patienceMs)
  const areProbed = await isDoneWithin(Promise.all(reading.probes), Math.min(patienceMs, PROBES_WITHIN_MS))
  return {
    facts: new Map(files.map((file, index) => [file, answers[index]!()])),
    ...(!(areIdsKnown && areProbed) && { rest: Promise.all([...reading.ids, ...reading.probes]) }),
  }
}

/** What versions keep doesn't change, whatever time its copy has. */
function isUnchanged(file: Found, record: AssetRecord): record is AssetRecord & { readonly id: string } {
  const isSameTime = record.mtime === Math.round(file.mtime) || (file.keptId !== undefined && record.id === file.keptId)
  return (
    record.size === file.size && isSameTime && record.source === recordedSource(file) && typeof record.id === "string"
  )
}

function recordedProbe({ kind, path }: Found, record: AssetRecord): Probed | undefined {
  const isLottie = record.kind === "lottie" && mayBeLottie({ kind, path })
  if ((record.kind !== kind && !isLottie) || !isRecord(record.probed)) return undefined
  const probed = record.probed as AssetProbe
  // Such a probe is from before codecs were kept.
  const isOutdated = (kind === "video" || kind === "audio") && !probed.codec && !probed.audioCodec
  return isOutdated ? undefined : { kind: isLottie ? "lottie" : kind, probed }
}

async function idOf(
  file: Found,
  stored: ReadonlyMap<string, string>,
  storedAt: (entry: string) => Promise<string | null>,
): Promise<string> {
  const { source, size, mtime, frames, isLinked, hasTwins } = file
  try {
    if (frames) return await sequenceId(frames)
    if (isLinked) return await contentId({ source, size, mtime })
    const kept = hasTwins ? await storedAt(file.entry) : null
    return kept ?? (await idInStore(stored, { source, size, mtime })).id
  } catch {
    return sha1(`${size}:${source}`).slice(0, 16)
  }
}

async function probed({ kind, path, source, frames }: Found): Promise<Probed> {
  if (frames) return { kind, probed: { frames: frames.length } }
  const isPicture = kind === "video" || kind === "audio" || kind === "image"
  const result = isPicture || mayBeLottie({ kind, path }) ? await probe(source).catch(() => undefined) : undefined
  if (result && isPicture) return { kind, probed: assetProbe(kind, result) }
  return result?.type === "lottie" ? { kind: "lottie", probed: assetProbe("lottie", result) } : { kind, probed: {} }
}

const mayBeLottie = ({ kind, path }: Pick<Found, "kind" | "path">) => kind === "transcript" && /\.json$/i.test(path)

async function isDoneWithin(work: Promise<unknown>, ms: number): Promise<boolean> {
  if (ms === Number.POSITIVE_INFINITY) return work.then(() => true)
  const stop = new AbortController()
  const late = sleep(ms, false, { signal: stop.signal }).catch(() => false)
  const isDone = await Promise.race([work.then(() => true), late])
  stop.abort()
  return isDone
}
