import { copyFile, rename } from "node:fs/promises"
import { setTimeout as sleep } from "node:timers/promises"
import { Failure } from "../../../shared/failure"
import { log } from "../../log/log"
import { parseJsonStrict } from "../content/json"
import { readForWriting } from "../content/read-saved"
import { writeFileAtomic } from "../writing/write-file"
import { cannotBe, fileTrouble, noteTrouble, settleTrouble } from "./trouble"

// The app's own files in the profile folder. Only a file that isn't there is empty: one that can't be read now may be
// whole, so that nothing is saved over it, and one that makes no sense is kept aside. People hear of both.

/** Other programs and the system's limits hold a file up for a moment. */
const PASSING = ["EMFILE", "ENFILE", "EBUSY", "EAGAIN", "EIO"]
const TRY_AGAIN_MS = [50, 150, 400, 900, 1500]

/**
 * Reads a state file. One that doesn't parse, or holds something else than its reader can use, is moved aside, and the
 * fallback serves. One that can't be read fails.
 */
export async function readAppState<T>(path: string, fallback: T, isUsable: (value: unknown) => value is T): Promise<T> {
  const text = await readPatiently(path).catch((error) => {
    // What it holds is no text.
    if (error instanceof Failure) return error
    const why = cannotBe("read", error)
    noteTrouble({ path, why, isUnread: true })
    throw new Failure("unavailable", `${path} ${why}. Close what uses it, see that you may read it, and try again.`)
  })
  settleTrouble(path)
  try {
    if (text instanceof Error) throw text
    const value = parseJsonStrict<unknown>(text ?? "", path, fallback)
    if (isUsable(value)) return value
    throw new Error("It holds something else than expected.")
  } catch (error) {
    log("warn", (error as Error).message)
    const aside = `${path}.broken-${Date.now()}`
    const isAside = await rename(path, aside).then(
      () => true,
      () => false,
    )
    noteTrouble({ path, why: "is damaged", ...(isAside ? { aside } : { isUnread: true }) })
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
    log("warn", `${why}, and no copy could be made: ${(error as Error).message}`)
    noteTrouble({ path, why: "would lose something with the next save", isUnread: true })
  }
}

/** Nothing is saved over a file that is still where it could not be read. */
export async function writeAppState(path: string, text: string): Promise<void> {
  const { isUnread, aside } = fileTrouble(path) ?? {}
  if (isUnread) return
  try {
    await writeFileAtomic(path, text)
    if (!aside) settleTrouble(path)
  } catch (error) {
    noteTrouble({ path, why: cannotBe("saved", error) })
    throw error
  }
}

async function readPatiently(path: string): Promise<string | null> {
  for (const pause of TRY_AGAIN_MS) {
    try {
      return await readForWriting(path)
    } catch (error) {
      if (!PASSING.includes((error as NodeJS.ErrnoException).code ?? "")) throw error
      await sleep(pause)
    }
  }
  return readForWriting(path)
}
