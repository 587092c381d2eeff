import { isRecord } from "../../../shared/is-record"
import type { Bin } from "../../../shared/media/library"
import { applyBinOp, type BinOp, placed } from "../../../shared/media/sort-bins"
import { type Manifest, recordsOf } from "./manifest"

// People edit the list of bins by hand, so nothing in it is trusted.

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
export function changeBins(manifest: Manifest, op: BinOp): Manifest {
  return { ...manifest, ...applyBinOp({ bins: readBins(manifest), assets: [...recordsOf(manifest).values()] }, op) }
}

function leadsToRoot(bins: ReadonlyMap<string, Bin>, { id, parent }: Bin): boolean {
  const seen = new Set([id])
  for (let over = parent; over !== undefined; over = bins.get(over)!.parent) {
    if (!bins.has(over) || seen.has(over)) return false
    seen.add(over)
  }
  return true
}
