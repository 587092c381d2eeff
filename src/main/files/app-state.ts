import { rename } from "node:fs/promises"
import { log } from "../log/log"
import { readJsonStrict } from "./json"
import { writeFileAtomic } from "./write-file"

// The app's own files in the profile folder. One that cannot be read costs its content for this run, never for good.

/** Files that could neither be read nor moved aside: nothing is saved over them until the next start. */
const leftAlone = new Set<string>()

/** Reads a state file; what is wrong with it moves it aside, and the fallback serves. */
export async function readAppState<T>(path: string, fallback: T): Promise<T> {
  try {
    return await readJsonStrict(path, fallback)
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

export async function writeAppState(path: string, text: string): Promise<void> {
  if (!leftAlone.has(path)) await writeFileAtomic(path, text)
}
