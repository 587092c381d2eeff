import { log } from "../log/log"

// A failed read is never an empty value by itself: whoever catches it says which of these is meant.
//
//   await readdir(folder).catch(ifMissing([]))            // fails where the folder is there and can't be read
//   await readPackageJson(folder).catch(ifUnusable({}))   // so does this, but not for a text that makes no sense
//   await readdir(folder).catch(ifUnreadable([]))         // does without it, and the log says so

/** Nothing is at such a path: also links that lead to each other lead nowhere, and no name is that long. */
const MISSING = ["ENOENT", "ENOTDIR", "ELOOP", "ENAMETOOLONG"]

export const isMissing = (error: unknown) => MISSING.includes((error as NodeJS.ErrnoException)?.code ?? "")

/** What isn't there has this value. Any other failure goes on: what can't be read now may be whole. */
export function ifMissing<Value>(value: Value): (error: unknown) => Value {
  return (error) => {
    if (isMissing(error)) return value
    throw error
  }
}

/** The same, and what is there but is of no use has this value, too. Only a disk that refuses goes on. */
export function ifUnusable<Value>(value: Value): (error: unknown) => Value {
  return (error) => {
    if (isMissing(error) || !(error as NodeJS.ErrnoException)?.syscall) return value
    throw error
  }
}

const told = new Set<string>()
const MOST_TOLD = 1000

/** For what is done without, and never written back, moved or removed by what was read. */
export function ifUnreadable<Value>(value: Value): (error: unknown) => Value {
  return (error) => {
    const { message } = error as Error
    if (!isMissing(error) && !told.has(message)) {
      if (told.size === MOST_TOLD) told.clear()
      told.add(message)
      log("warn", `[files] done without what can't be read: ${message}`)
    }
    return value
  }
}
