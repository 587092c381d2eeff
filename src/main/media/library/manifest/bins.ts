import { invalidInput } from "../../../../shared/failure"
import { isRecord } from "../../../../shared/is-record"
import type { Bin, BinRequest } from "../../../../shared/media/library"
import { type AssetRecord, type Manifest, notListed, recordsOf } from "./manifest"

// A library is sorted without touching a file: bins are names in a tree, and each file's record names its bin. People
// edit the list by hand, so nothing in it is trusted.

export const NEW_BIN = "New Bin"

/** A change as it is applied: a new bin has its id by then. */
export type BinOp = Exclude<BinRequest, { kind: "create" }> | (BinRequest & { kind: "create"; id: string })

/** The bins with an id and a name of their own, each under a bin that is there, or at the root. */
export function readBins({ bins }: Manifest): Bin[] {
  const read = new Map<string, Bin>()
  for (const bin of Array.isArray(bins) ? bins : []) {
    if (!isRecord(bin)) continue
    const { parent, ...kept } = bin
    const { id, name } = bin
    if (typeof id !== "string" || id === "" || typeof name !== "string" || read.has(id)) continue
    read.set(id, { ...kept, id, name, ...(typeof parent === "string" && { parent }) })
  }
  for (const [id, bin] of read) if (!leadsToRoot(read, bin)) read.set(id, placed(bin, undefined))
  return [...read.values()]
}

/** Fails with a sentence when the change can't be made. */
export function applyBinOp(manifest: Manifest, op: BinOp): Manifest {
  const bins = readBins(manifest)
  const needBin = (id: string): Bin => {
    const bin = bins.find((bin) => bin.id === id)
    if (bin) return bin
    throw invalidInput("That bin is gone; it may have been removed from assets.yml")
  }

  switch (op.kind) {
    case "create": {
      const { id, parent } = op
      if (parent !== undefined) needBin(parent)
      const siblings = bins.filter((bin) => bin.parent === parent).map(({ name }) => name)
      const bin = placed({ id, name: freeName(op.name?.trim() || NEW_BIN, siblings) }, parent)
      return { ...manifest, bins: [...bins, bin] }
    }
    case "rename": {
      const renamed = needBin(op.id)
      const name = op.name.trim()
      if (name === "") throw invalidInput("A bin needs a name")
      return { ...manifest, bins: bins.map((bin) => (bin === renamed ? { ...bin, name } : bin)) }
    }
    case "delete": {
      const { id, parent } = needBin(op.id)
      const left = bins.filter((bin) => bin.id !== id)
      return {
        ...manifest,
        assets: sorted(manifest, (record) => (record.bin === id ? inBin(record, parent) : record)),
        bins: left.map((bin) => (bin.parent === id ? placed(bin, parent) : bin)),
      }
    }
    case "move-bin": {
      const moved = needBin(op.id)
      for (let over = op.parent; over !== undefined; over = needBin(over).parent) {
        if (over === moved.id) throw invalidInput("A bin cannot go inside itself")
      }
      return { ...manifest, bins: bins.map((bin) => (bin === moved ? placed(bin, op.parent) : bin)) }
    }
    case "move-assets": {
      if (op.bin !== undefined) needBin(op.bin)
      const paths = new Set(op.paths)
      const records = recordsOf(manifest)
      for (const path of paths) if (!records.has(path)) throw notListed(path)
      const assets = sorted(manifest, (record) => (paths.has(record.path) ? inBin(record, op.bin) : record))
      return { ...manifest, assets, bins }
    }
  }
}

function leadsToRoot(bins: ReadonlyMap<string, Bin>, { id, parent }: Bin): boolean {
  const seen = new Set([id])
  for (let over = parent; over !== undefined; over = bins.get(over)!.parent) {
    if (!bins.has(over) || seen.has(over)) return false
    seen.add(over)
  }
  return true
}

function placed({ parent: _, ...bin }: Bin, parent: string | undefined): Bin {
  return { ...bin, ...(parent !== undefined && { parent }) }
}

function inBin(record: AssetRecord, bin: string | undefined): AssetRecord {
  if (bin !== undefined) return { ...record, bin }
  const { bin: _, ...unsorted } = record
  return unsorted as AssetRecord
}

function sorted(manifest: Manifest, change: (record: AssetRecord) => AssetRecord): AssetRecord[] {
  return Array.from(recordsOf(manifest).values(), change)
}

function freeName(name: string, taken: readonly string[]): string {
  let free = name
  for (let number = 2; taken.includes(free); number++) free = `${name} ${number}`
  return free
}
