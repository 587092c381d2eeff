import { createHash, randomUUID } from "node:crypto"
import { mkdir } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { SessionOptions } from "../session"
import { isWithin, realHome, realPath } from "./paths"

/** A new folder for what a session needs on disk: only the person can read it, and none of its commands can reach it. */
export async function sessionFolder({
  chatId,
  sandboxDir = tmpdir(),
  gate,
}: Pick<SessionOptions, "chatId" | "sandboxDir" | "gate">): Promise<string> {
  const { write } = await gate.roots()
  const real = await realPath(sandboxDir)
  const isExposed = write.some((root) => isWithin(root, real))
  const base = isExposed ? await sandboxFallback(sandboxDir) : sandboxDir
  const folder = join(base, `${chatId}-${randomUUID().slice(0, 8)}`)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  return folder
}

/** A closed part of the home folder, for an app whose own data lies where commands may write. */
export async function sandboxFallback(sandboxDir: string): Promise<string> {
  const instance = createHash("sha256").update(sandboxDir).digest("hex").slice(0, 12)
  return join(await realHome(), ".cache", "pelmor", "sandbox", instance)
}
