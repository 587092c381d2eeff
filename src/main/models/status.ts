import type { Stats } from "node:fs"
import { rm, rmdir, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { readJson } from "../files/content/json"
import { sumOf } from "../files/content/sums"
import { ifMissing, ifUnusable } from "../files/if-missing"
import { setAside } from "../files/project/made-files"
import { ownFile } from "../files/project/own-files"
import { writeFileAtomic } from "../files/writing/write-file"
import type { ModelFile, ModelManifest } from "./manifests"
import { isWellFormed } from "./structure"

// What there is of a model on this disk. Sizes cost a look; hashes are read once and noted, since a wrong file would
// take down the process that loads it.

export interface ModelStatus {
  id: string
  label: string
  installed: boolean
  /** On disk, of `expectedBytes`. */
  bytes: number
  expectedBytes: number
  dir: string
}

/** Beside the files: what was the hash of each when it had this size and was written at this time. */
const VERIFIED = ".verified.json"

export async function modelStatus(dir: string, { id, label, files }: ModelManifest): Promise<ModelStatus> {
  const sizes = await Promise.all(files.map(({ name }) => fileSize(join(dir, name))))
  return {
    id,
    label,
    installed: files.every(({ bytes }, i) => sizes[i] === bytes),
    bytes: sizes.reduce((sum, size) => sum + Math.max(0, size), 0),
    expectedBytes: totalBytes(files),
    dir,
  }
}

/** -1 for what is no file. */
export async function fileSize(path: string): Promise<number> {
  const entry = await stat(path).catch(ifMissing(undefined))
  return entry?.isFile() ? entry.size : -1
}

export const totalBytes = (files: readonly ModelFile[]) => files.reduce((sum, { bytes }) => sum + bytes, 0)

/**
 * Checks the hash of each file that was not checked as it is now. One that is wrong gives up its name, and comes anew with
 * the next install: it may be another program's. Where no hash is published, that of the first whole file counts.
 */
export async function verifyInstalled(dir: string, { label, files }: ModelManifest): Promise<void> {
  const marker = join(dir, VERIFIED)
  const known = new Map(Object.entries(await readJson<Record<string, string>>(marker, {})))
  let isNew = false
  for (const { name, sha256: published } of files) {
    const path = join(dir, name)
    const stamp = stampOf(await stat(path))
    const last = known.get(name)
    const expected = published ?? last?.split(":").at(-1)
    if (last === `${stamp}:${expected}`) continue
    const sum = await sumOf(path)
    if (expected ? sum !== expected : !(await isWellFormed(path))) {
      setAside(path)
      known.delete(name)
      await writeFileAtomic(marker, JSON.stringify(Object.fromEntries(known)))
      throw new Error(
        `${name} of ${label} failed its checksum and was removed; it will download again on the next try.`,
      )
    }
    known.set(name, `${stamp}:${sum}`)
    isNew = true
  }
  if (isNew) await writeFileAtomic(marker, JSON.stringify(Object.fromEntries(known)))
}

/** Removes a model that an earlier version of the app has installed: the files that were checked, as they were then. */
export async function removeVerified(dir: string): Promise<void> {
  const known = await readJson<Record<string, string>>(join(dir, VERIFIED), {})
  for (const [name, key] of Object.entries(known)) {
    const path = await ownFile(dir, name).catch(ifUnusable(undefined))
    const found = path && (await stat(path).catch(ifMissing(undefined)))
    if (!found || !key.startsWith(`${stampOf(found)}:`)) continue
    await rm(path)
    await rmdir(dirname(path)).catch(() => {})
  }
  await rm(join(dir, VERIFIED), { force: true })
  await rmdir(dir).catch(() => {})
}

const stampOf = ({ size, mtimeMs }: Stats) => `${size}:${Math.round(mtimeMs)}`
