import { readdir, realpath, stat } from "node:fs/promises"
import { join } from "node:path"
import pLimit from "p-limit"
import { kindOf } from "../../../shared/media/assets"
import type { Asset } from "../../../shared/media/library"
import type { LibraryScope } from "../../../shared/media/src-name"
import { ifUnreadable } from "../../files/if-missing"
import { isBelow } from "../../files/paths"
import { sequenceFrames } from "../numbered-frames"
import { probeAsset } from "../probe-asset"
import { addressOf } from "./address-uses"

const FILES_MAX = 100_000
const DEEPEST = 32
const PROBES_AT_ONCE = 4

/** What lies in a library's folder. A link out of it isn't listed: its address would be refused. */
export async function listLibrary(root: string, scope: LibraryScope): Promise<Asset[]> {
  const real = await realpath(root).catch(ifUnreadable(undefined))
  const rows: Asset[] = []
  if (real !== undefined) await walk(real, "", [real])
  return rows

  /** A link to a folder that it lies in would show the same files again and again. */
  async function walk(folder: string, within: string, around: readonly string[]): Promise<void> {
    for (const name of (await readdir(folder).catch(ifUnreadable([]))).sort()) {
      if (rows.length === FILES_MAX) return
      if (name.startsWith(".") || name.endsWith(".part")) continue
      const source = await realpath(join(folder, name)).catch(ifUnreadable(undefined))
      const found =
        source !== undefined && isBelow(real!, source) && (await stat(source).catch(ifUnreadable(undefined)))
      if (!found) continue

      const path = addressOf({ scope, path: within + name })
      const modified = Math.round(found.mtimeMs)
      if (found.isFile()) {
        const { size } = found
        rows.push({ id: `${path}:${size}:${modified}`, path, source, kind: kindOf(name), size, modified })
      } else if (found.isDirectory()) {
        const frames = (await framesIn(source))?.length
        if (frames !== undefined) {
          rows.push({ id: path, path, source, kind: "sequence", size: frames, modified, probed: { frames } })
        } else if (around.length <= DEEPEST && !around.includes(source)) {
          await walk(source, `${within}${name}/`, [...around, source])
        }
      }
    }
  }
}

async function framesIn(folder: string): Promise<string[] | undefined> {
  return sequenceFrames(await readdir(folder).catch(ifUnreadable([])))?.map((name) => join(folder, name))
}

/**
 * Adds what the files are, as far as that is known in time; the rest is listed without it. Tells whether all were
 * looked at.
 */
export async function probeListed(
  rows: readonly Asset[],
  withinMs: number,
): Promise<{ assets: Asset[]; isAll: boolean }> {
  const turn = pLimit(PROBES_AT_ONCE)
  const endMs = performance.now() + withinMs
  let isAll = true
  const look = async (row: Asset): Promise<Asset> => {
    if (performance.now() > endMs) {
      isAll = false
      return row
    }
    const frames = row.kind === "sequence" ? await framesIn(row.source) : undefined
    return { ...row, ...(await probeAsset({ ...row, frames })) }
  }
  const assets = await Promise.all(rows.map((row) => (row.kind === "other" ? row : turn(look, row))))
  return { assets, isAll }
}
