import { copyFile, rename } from "node:fs/promises"
import { log } from "../log/log"
import { readJsonStrict } from "./json"
import { writeFileAtomic } from "./write-file"

// The app's own files in the profile folder. One that cannot be read costs its content for this run, never for good.

/** Files that could neither be read nor moved aside: nothing is saved over them until the next start. */
const leftAlone = new Set<string>()

/**
 * Reads a state file. One that doesn't parse, or holds something else than its reader can use, is moved aside, and the
 * fallback serves.
 */
export async function readAppState<T>(path: string, fallback: T, isUsable: (value: unknown) => value is T): Promise<T> {
  try {
    const value = await readJsonStrict<unknown>(path, fallback)
    if (isUsable(value)) return value
    throw new Error("it holds something else than expected")
  } catch (error) {
    const reason = (error as Error).message.split("\n")[0]
    const aside = `${path}.broken-${Date.now()}`
    try {
      await rename(path, aside)
      log("warn", `Could not read ${path}, so it was moved to ${aside} and Pelmor started from empty: ${reason}`)
    } catch {
      leftAlone.add(path)
      log("warn", `Could not read ${path}; Pelmor started from empty: ${reason}`)
    }
    return fallback
  }
}

/** Keeps a copy of a state file that would lose something with the next save. */
export async function copyAppState(path: string, why: string): Promise<void> {
  const copy = `${path}.before-${Date.now()}`
  try {
    await copyFile(path, copy)
    log("warn", `${why}; the file as it was is ${copy}`)
  } catch (error) {
    leftAlone.add(path)
    log("warn", `${why}, and no copy could be made: ${(error as Error).message}`)
  }
}

export async function writeAppState(path: string, text: string): Promise<void> {
  if (!leftAlone.has(path)) await writeFileAtomic(path, text)
}
