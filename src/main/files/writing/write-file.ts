import { createHash } from "node:crypto"
import { readFileSync } from "node:fs"
import { chmod, lstat, readdir, rename, rm, writeFile } from "node:fs/promises"
import { hostname } from "node:os"
import { basename, dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { ifMissing, ifUnreadable } from "../if-missing"
import { makeFolder } from "../paths"
import { about } from "./disk-errors"

// A reader sees the whole old file or the whole new one, never half of either: all that the app writes is written
// beside its place first and then moved there. It is on the disk before: a move may outlast a power cut that takes the
// bytes, and leaves an empty file.

/** Begins the names of files that are being written; whoever lists or watches a folder skips them. */
export const TEMP_PREFIX = ".dstmp-"

/** Tells this computer from others that share a drive, and is the same after every start. */
export const COMPUTER = createHash("sha256").update(`${hostname()} ${computerId()}`).digest("hex").slice(0, 8)

const NO_COPY_LASTS_MS = 30 * 24 * 60 * 60_000

let written = 0

/** The folders that this process has written in. */
const swept = new Set<string>()

/** Writes a whole file and makes its folders; the file it replaces keeps its permissions. */
export async function writeFileAtomic(path: string, data: string | Uint8Array): Promise<void> {
  const temp = tempPath(path)
  await makeFolder(dirname(path))
  try {
    const mode = await modeOf(path)
    await writeFile(temp, data, { mode, flush: true })
    if (mode !== undefined) await chmod(temp, mode)
    await moveOver(temp, path)
  } catch (error) {
    await rm(temp, { force: true })
    throw about(path, error, temp)
  }
}

/** A name beside a file for its next text, which nothing else takes. What was left there by then goes. */
export function tempPath(path: string): string {
  const folder = dirname(path)
  if (!swept.has(folder)) void removeStaleTemps(folder)
  swept.add(folder)
  return join(folder, `${TEMP_PREFIX}${basename(path)}.${COMPUTER}-${process.pid}-${++written}`)
}

/** Removes what writes that have ended without an end left in this folder. */
export async function removeStaleTemps(folder: string): Promise<void> {
  const names = await readdir(folder).catch(ifUnreadable([]))
  for (const name of names.filter((name) => name.startsWith(TEMP_PREFIX))) {
    const path = join(folder, name)
    if (await isLeftOver(path)) await rm(path, { recursive: true, force: true }).catch(() => {})
  }
}

/** None knows what runs on another computer: there only time tells. */
async function isLeftOver(path: string): Promise<boolean> {
  const [, computer, pid] = /\.([0-9a-f]{8})-(\d+)-\d+$/.exec(path) ?? []
  if (computer === COMPUTER) return !isAlive(Number(pid))
  const found = await lstat(path).catch(ifUnreadable(undefined))
  return !!found && Date.now() - found.mtimeMs > NO_COPY_LASTS_MS
}

/** Linux has an id for each, and many are called "debian". */
function computerId(): string {
  try {
    return readFileSync("/etc/machine-id", "utf8")
  } catch (error) {
    return ifUnreadable("")(error)
  }
}

async function modeOf(path: string): Promise<number | undefined> {
  const replaced = await lstat(path).catch(ifMissing(undefined))
  return replaced?.isFile() ? replaced.mode & 0o777 : undefined
}

/** On Windows a virus scanner or an editor may hold the target for a moment. */
export async function moveOver(from: string, to: string, attempt = 1): Promise<void> {
  try {
    await rename(from, to)
  } catch (error) {
    const isHeld = ["EBUSY", "EPERM", "EACCES"].includes((error as NodeJS.ErrnoException).code ?? "")
    if (process.platform !== "win32" || !isHeld || attempt === 5) throw error
    await sleep(attempt * 50)
    await moveOver(from, to, attempt + 1)
  }
}

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM"
  }
}
