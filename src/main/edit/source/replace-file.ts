import { chmod, link, readFile, stat, unlink, writeFile } from "node:fs/promises"
import { moveOver, tempPath } from "../../util/files"

// Between a last look at a file and the move that replaces it, a person's own editor may save. So the two texts change
// places in one step: what was really there is then in hand, and goes back if the new text was not made from it.

/**
 * Puts a text in the place of the one it was made from (null for no file). False when that is no longer there: the
 * file stays as whoever changed it left it.
 */
export async function replaceFile(path: string, text: string, before: string | null): Promise<boolean> {
  const temp = tempPath(path)
  try {
    await writeFile(temp, text)
    if (before === null) return await putIfFree(temp, path)
    await chmod(temp, (await stat(path)).mode)
    return await exchange(temp, path, text, before)
  } catch (error) {
    if (codeOf(error) === "ENOENT") return false
    throw error
  } finally {
    await unlink(temp).catch(() => {})
  }
}

async function exchange(temp: string, path: string, text: string, before: string): Promise<boolean> {
  try {
    await swap(temp, path)
  } catch (error) {
    if (!CANNOT_SWAP.has(codeOf(error))) throw error
    if ((await readFile(path, "utf8")) !== before) return false
    await moveOver(temp, path)
    return true
  }
  const taken = await readFile(temp, "utf8")
  if (taken === before) return true
  // Theirs goes back, unless they have saved once more or removed the file since.
  await exchange(temp, path, taken, text).catch(() => putIfFree(temp, path))
  return false
}

/** What a disk says that can't exchange files, and Windows, where an exchange leaves the file away for a moment. */
const CANNOT_SWAP: ReadonlySet<string | undefined> = new Set(["EINVAL", "ENOSYS", "ENOTSUP", "EOPNOTSUPP"])

async function swap(from: string, to: string): Promise<void> {
  if (process.platform === "win32") throw Object.assign(new Error("no exchange in one step"), { code: "ENOTSUP" })
  const extensions = await import("fs-native-extensions")
  await extensions.swap(from, to)
}

async function putIfFree(temp: string, path: string): Promise<boolean> {
  try {
    await link(temp, path)
    return true
  } catch (error) {
    if (codeOf(error) === "EEXIST") return false
    throw error
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code
