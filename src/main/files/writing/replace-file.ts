import { chmodSync, linkSync, lstatSync, readFileSync, renameSync, statSync, unlinkSync } from "node:fs"
import { writeFile } from "node:fs/promises"
import { about } from "./disk-errors"
import { moveOver, tempPath } from "./write-file"

// Between a last look at a file and the move that replaces it, a person's own editor may save. So the two texts change
// places in one step: what was really there is then in hand, and goes back if the new text was not made from it. From
// that look on nothing waits for its turn, so that others can hardly read the text that has to go.

/**
 * Puts a text in the place of the one it was made from (null for no file). False when that is no longer there: the
 * file stays as whoever changed it left it.
 */
export async function replaceFile(path: string, text: string, before: string | null): Promise<boolean> {
  const swap = await readSwap()
  const temp = tempPath(path)
  try {
    // Until it has the mode of the one before it, which may hold secrets, nobody else reads it.
    await writeFile(temp, text, { flush: true, ...(before !== null && { mode: 0o600 }) })
    if (before === null) return putIfFree(temp, path)
    chmodSync(temp, statSync(path).mode)
    if (readFileSync(path, "utf8") !== before) return false
    try {
      // There an exchange takes three moves, and the file is away between them.
      if (process.platform !== "win32") return exchange(swap, temp, path, text, before)
    } catch (error) {
      if (!CANNOT_SWAP.has(codeOf(error))) throw error
    }
    await moveOver(temp, path)
    return true
  } catch (error) {
    if (codeOf(error) === "ENOENT") return false
    throw about(path, error, temp)
  } finally {
    discard(temp)
  }
}

/** Removes a file that still holds this text. False when it no longer does: then it stays, as theirs. */
export function removeFile(path: string, text: string): boolean {
  const taken = tempPath(path)
  try {
    if (readFileSync(path, "utf8") !== text) return false
    renameSync(path, taken)
  } catch (error) {
    if (codeOf(error) === "ENOENT") return false
    throw error
  }
  const isSame = readFileSync(taken, "utf8") === text
  if (!isSame) putIfFree(taken, path)
  discard(taken)
  return isSame
}

/** What file systems say that know no exchange. */
const CANNOT_SWAP: ReadonlySet<string | undefined> = new Set(["EINVAL", "ENOSYS", "ENOTSUP", "EOPNOTSUPP"])

type Swap = (from: string, to: string) => void

/** What a system refuses it says bare. Here it tells the rest, as Node.js does, so that people hear which file it was. */
async function readSwap(): Promise<Swap> {
  const { swapSync } = await import("fs-native-extensions")
  return (from, to) => {
    try {
      swapSync(from, to)
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException
      throw Object.assign(new Error(`${code}: ${message}, rename '${from}' -> '${to}'`), { code, path: to })
    }
  }
}

function exchange(swap: Swap, temp: string, path: string, text: string, before: string): boolean {
  swap(temp, path)
  const taken = readFileSync(temp, "utf8")
  if (taken === before) return true
  try {
    // Theirs goes back, unless they have saved once more since: then that wins.
    exchange(swap, temp, path, taken, text)
  } catch {
    putIfFree(temp, path)
  }
  return false
}

/** Removes a file of the app's own. If it stays, it is swept away with what ended processes left. */
export function discard(temp: string): void {
  try {
    unlinkSync(temp)
  } catch {}
}

/** Gives a file a name that nothing has yet; whether it could. It may keep its own one beside. */
export function putIfFree(temp: string, path: string): boolean {
  try {
    linkSync(temp, path)
    return true
  } catch {
    if (lstatSync(path, { throwIfNoEntry: false })) return false
    // Memory cards and many outer drives know no links.
    renameSync(temp, path)
    return true
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code
