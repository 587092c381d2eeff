import { invalidInput } from "../failure"
import { type Bin, type BinRequest, notListed } from "./library"

// A library is sorted without touching a file: bins are names in a tree, and each file names its bin. The main process
// and the window do it by the same rules, so that a person sees a change before it is saved.

const NEW_BIN = "New Bin"

/** A change as it is applied: a new bin has its id by then. */
export type BinOp = Exclude<BinRequest, { kind: "create" }> | (BinRequest & { kind: "create"; id: string })

export interface Sorted<File> {
  bins: readonly Bin[]
  assets: readonly File[]
}

/** Fails with a sentence when the change can't be made. */
export function applyBinOp<File extends { readonly path: string; readonly bin?: unknown }>(
  { bins, assets }: Sorted<File>,
  op: BinOp,
): Sorted<File> {
  const needBin = (id: string): Bin => {
    const bin = bins.find((bin) => bin.id === id)
    if (bin) return bin
    throw invalidInput("That bin is gone; it may have been removed from assets.yml")
  }

  switch (op.kind) {
    case "create": {
      const { id, parent } = op
      if (bins.some((bin) => bin.id === id)) return { bins, assets }
      if (parent !== undefined) needBin(parent)
      const siblings = bins.filter((bin) => bin.parent === parent).map(({ name }) => name)
      const bin = placed({ id, name: freeName(op.name?.trim() || NEW_BIN, siblings) }, parent)
      return { assets, bins: [...bins, bin] }
    }
    case "rename": {
      const renamed = needBin(op.id)
      const name = op.name.trim()
      if (name === "") throw invalidInput("A bin needs a name")
      return { assets, bins: bins.map((bin) => (bin === renamed ? { ...bin, name } : bin)) }
    }
    case "delete": {
      const { id, parent } = needBin(op.id)
      const left = bins.filter((bin) => bin.id !== id)
      return {
        assets: assets.map((file) => (file.bin === id ? inBin(file, parent) : file)),
        bins: left.map((bin) => (bin.parent === id ? placed(bin, parent) : bin)),
      }
    }
    case "move-bin": {
      const moved = needBin(op.id)
      for (let over = op.parent; over !== undefined; over = needBin(over).parent) {
        if (over === moved.id) throw invalidInput("A bin cannot go inside itself")
      }
      return { assets, bins: bins.map((bin) => (bin === moved ? placed(bin, op.parent) : bin)) }
    }
    case "move-assets": {
      if (op.bin !== undefined) needBin(op.bin)
      const byPath = new Map(assets.map((file) => [file.path, file]))
      const moved = new Set(op.paths.flatMap((path) => byPath.get(path) ?? filesIn(assets, path)))
      return { bins, assets: assets.map((file) => (moved.has(file) ? inBin(file, op.bin) : file)) }
    }
  }
}

/** Folders are linked as a whole, and listed file by file. */
function filesIn<File extends { readonly path: string }>(assets: readonly File[], folder: string): File[] {
  const files = assets.filter(({ path }) => path.startsWith(`${folder}/`))
  if (files.length === 0) throw notListed(folder)
  return files
}

/** A bin in another one, or at the root. */
export function placed({ parent: _, ...bin }: Bin, parent: string | undefined): Bin {
  return { ...bin, ...(parent !== undefined && { parent }) }
}

function inBin<File extends { readonly bin?: unknown }>(file: File, bin: string | undefined): File {
  if (bin !== undefined) return { ...file, bin }
  const { bin: _, ...unsorted } = file
  return unsorted as File
}

function freeName(name: string, taken: readonly string[]): string {
  let free = name
  for (let number = 2; taken.includes(free); number++) free = `${name} ${number}`
  return free
}
