import { isRecord } from "../../../shared/is-record"
import type { Bin, BinRequest } from "../../../shared/media/library"
import { readBins } from "./bins"
import { type AssetRecord, type Manifest, recordsOf } from "./manifest"

// What undo and redo put back in a library: only what the step changed, so what was sorted since stays.

export interface LibraryStep {
  sort?: SortStep
  renamed?: Renamed
}

interface SortStep {
  bins?: { before: Bin[]; after: Bin[] }
  assets: { path: string; before: Sorting; after: Sorting }[]
}

/** A file or folder that has another library path now. */
export interface Renamed {
  from: string
  to: string
}

export type StepSide = "before" | "after"

/** How one file is sorted, and what people noted of it. */
interface Sorting {
  bin?: unknown
  log?: unknown
}

/** What sorting changed between two states of a manifest; nothing when they are sorted alike. */
export function sortStep(before: Manifest, after: Manifest): SortStep | undefined {
  const [old, now] = [readBins(before), readBins(after)]
  const records = recordsOf(before)
  const assets = [...recordsOf(after)].flatMap(([path, record]) => {
    const known = records.get(path)
    if (known === record) return []
    const change = { path, before: sortingOf(known), after: sortingOf(record) }
    return isSame(change.before, change.after) ? [] : [change]
  })
  const bins = isSame(old, now) ? undefined : { before: old, after: now }
  return bins || assets.length > 0 ? { ...(bins && { bins }), assets } : undefined
}

/** Somebody may have gone on by hand since: what the step didn't change stays as it is now. */
export function restoreSort(manifest: Manifest, { bins, assets }: SortStep, side: StepSide): Manifest {
  const other = side === "before" ? "after" : "before"
  const records = recordsOf(manifest)
  for (const change of assets) {
    const record = records.get(change.path)
    if (record) records.set(change.path, resorted(record, change[other], change[side]))
  }
  const sorted = { ...manifest, assets: [...records.values()] }
  return bins ? { ...sorted, bins: restoredBins(readBins(manifest), bins[other], bins[side]) } : sorted
}

/** Gives the records of a renamed file or folder their new paths. */
export function renameRecords(manifest: Manifest, { from, to }: Renamed): Manifest {
  const records = [...recordsOf(manifest).values()]
  const isMoved = ({ path }: AssetRecord) => path === from || path.startsWith(`${from}/`)
  const moved = new Map(records.filter(isMoved).map((record) => [record, to + record.path.slice(from.length)]))
  if (moved.size === 0) return manifest
  // What is on record there is of a file that has gone.
  const taken = new Set(moved.values())
  const assets = records.flatMap((record) => {
    const path = moved.get(record)
    if (path !== undefined) return [{ ...record, path }]
    return taken.has(record.path) ? [] : [record]
  })
  return { ...manifest, assets }
}

/** What Undo and the History panel call a change. */
export function sortLabel(kind: BinRequest["kind"]): string {
  return LABELS[kind]
}

const LABELS: Record<BinRequest["kind"], string> = {
  create: "New Bin",
  rename: "Rename Bin",
  delete: "Delete Bin",
  "move-bin": "Move Bin",
  "move-assets": "Move to Bin",
}

function sortingOf({ bin, log }: Partial<AssetRecord> = {}): Sorting {
  return { ...(typeof bin === "string" && { bin }), ...(typeof log === "object" && log !== null && { log }) }
}

function resorted(record: AssetRecord, from: Sorting, to: Sorting): AssetRecord {
  const { bin: binNow, log: _, ...others } = record
  const bin = isSame(from.bin, to.bin) ? binNow : to.bin
  const [was, becomes, now] = [from, to, record].map(({ log }) => (isRecord(log) ? log : {}))
  const fields = new Set([...Object.keys(becomes!), ...Object.keys(now!)])
  const log = Array.from(fields, (field) => [
    field,
    isSame(was![field], becomes![field]) ? now![field] : becomes![field],
  ]).filter(([, text]) => text !== undefined)
  return {
    ...others,
    ...(bin !== undefined && { bin }),
    ...(log.length > 0 && { log: Object.fromEntries(log) }),
  } as AssetRecord
}

function restoredBins(now: readonly Bin[], from: readonly Bin[], to: readonly Bin[]): Bin[] {
  const find = (bins: readonly Bin[], id: string) => bins.find((bin) => bin.id === id)
  const since = now.filter(({ id }) => !find(from, id) && !find(to, id))
  const restored = to.flatMap((bin) => {
    const old = find(from, bin.id)
    return old && isSame(old, bin) ? (find(now, bin.id) ?? []) : bin
  })
  return [...restored, ...since]
}

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)
