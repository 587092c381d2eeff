import pLimit from "p-limit"
import { isRecord } from "../../../shared/is-record"
import type { AssetKind, AssetProbe } from "../../../shared/media/assets"
import { sha1 } from "../../files/content/sums"
import { ifUnreadable } from "../../files/if-missing"
import { contentId } from "../footage-store/content-id"
import { linksInto } from "../footage-store/links"
import { idInStore } from "../footage-store/store"
import { mayBeLottie, probeAsset } from "../probe-asset"
import type { AssetRecord } from "./manifest"
import { sequenceId } from "./sequence-id"
import { type Found, recordedSource } from "./walk"

// What only a file's bytes tell. Thousands of new files take their time, so nobody has to wait for all of it.

/** What is known of a file so far. */
export interface Facts {
  id?: string
  kind: AssetKind
  probed?: AssetProbe
}

type Probed = Required<Omit<Facts, "id">>

/** Not as many as could be: a clip that somebody opens meanwhile needs its turn, too. */
const READ_AT_ONCE = 6

const AGAIN_MS = 30_000

/** What was read in this run, by the state of the file. */
export class Readings<T> {
  readonly #done = new Map<string, T>()
  readonly #running = new Map<string, Promise<void>>()
  readonly #turn = pLimit(READ_AT_ONCE)

  known(key: string): T | undefined {
    return this.#done.get(key)
  }

  /** What can't be read now is read again after a while. Until then something else stands for it. */
  read(key: string, read: () => Promise<T>, standIn: T): Promise<void> {
    const running =
      this.#running.get(key) ??
      this.#turn(async () => {
        const value = await read().catch((error) => {
          setTimeout(() => this.#done.delete(key), AGAIN_MS).unref()
          return ifUnreadable(standIn)(error)
        })
        this.#done.set(key, value)
        this.#running.delete(key)
      })
    this.#running.set(key, running)
    return running
  }
}

const ids = new Readings<string>()
const probes = new Readings<Probed>()

/** The version of each file when it was first seen in this run. */
const firstSeen = new Map<string, string>()

/** Whether something was done to a file since: another take may be as large and as old as the one on record. */
function isTouched({ source, version, keptId }: Found): boolean {
  const first = firstSeen.get(source) ?? version
  firstSeen.set(source, first)
  return keptId === undefined && first !== version
}

/** Gives what is known of files now, and has the rest read. */
export function learnFacts(
  files: readonly Found[],
  records: ReadonlyMap<string, AssetRecord>,
  stored: ReadonlyMap<string, string>,
): { facts: Map<Found, Facts>; ids: Promise<void>[]; probes: Promise<void>[] } {
  const storedAt = linksInto(stored)
  const reading = { ids: [] as Promise<void>[], probes: [] as Promise<void>[] }
  const factsOf = (file: Found): Facts => {
    const record = records.get(file.path)
    const same = record && isUnchanged(file, record) ? record : undefined
    const stamp = `${file.source}:${file.version}`

    const knownId = same?.id === unreadId(file) ? undefined : same?.id
    let id = file.keptId ?? (isTouched(file) ? undefined : knownId)
    // Other bytes may have been stored under its id since.
    const twin = file.keptId || file.isLinked || !id ? undefined : stored.get(id)
    if (id === undefined || twin) {
      const key = twin ? `${stamp}:${twin}` : stamp
      id = ids.known(key)
      if (id === undefined) reading.ids.push(ids.read(key, () => idOf(file, stored, storedAt), unreadId(file)))
    }

    const isStill = same && (id === undefined || id === same.id)
    const known = (isStill && recordedProbe(file, same)) || probes.known(stamp)
    if (!known) reading.probes.push(probes.read(stamp, () => probeAsset(file), { kind: file.kind, probed: {} }))
    return { id, kind: known?.kind ?? file.kind, probed: known?.probed }
  }
  return { facts: new Map(files.map((file) => [file, factsOf(file)])), ...reading }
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
  // Such a probe is from before codecs, and the size of sequences, were kept.
  const isOutdated =
    kind === "sequence" || kind === "image"
      ? !probed.width
      : (kind === "video" || kind === "audio") && !probed.codec && !probed.audioCodec
  return isOutdated ? undefined : { kind: isLottie ? "lottie" : kind, probed }
}

async function idOf(
  file: Found,
  stored: ReadonlyMap<string, string>,
  storedAt: (entry: string) => Promise<string | null>,
): Promise<string> {
  const { source, size, version, frames, isLinked, hasTwins } = file
  if (frames) return sequenceId(frames)
  if (isLinked) return contentId({ path: source, size, version })
  const kept = hasTwins ? await storedAt(file.entry) : null
  return kept ?? (await idInStore(stored, { path: source, size, version })).id
}

/** Stands for the id of what can't be read. */
const unreadId = ({ source, size }: Found) => sha1(`${size}:${source}`).slice(0, 16)
