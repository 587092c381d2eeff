import { createHash, randomUUID } from "node:crypto"
import { copyFile, rename } from "node:fs/promises"
import { extname, join } from "node:path"
import { ffmpeg } from "./ffmpeg"

/**
 * Makes a file as ffmpeg is told to. What needs no other file is made once in a test run; each use has a copy, since
 * some tests write into theirs.
 */
export async function makeMedia(path: string, ...args: string[]): Promise<void> {
  const make = () => ffmpeg(["-y", ...args, path])
  const kept = process.env.PELMOR_TEST_MEDIA
  const readsFiles = args.some((arg) => arg.startsWith("/"))
  if (!kept || readsFiles || path.includes("%")) {
    await make()
    return
  }
  const ending = extname(path)
  const first = join(
    kept,
    createHash("sha256")
      .update(JSON.stringify([ending, args]))
      .digest("hex") + ending,
  )
  try {
    await copyFile(first, path)
  } catch {
    await make()
    // Another test file may look for it meanwhile, and finds a whole one or none.
    const copy = join(kept, randomUUID())
    await copyFile(path, copy)
    await rename(copy, first)
  }
}
