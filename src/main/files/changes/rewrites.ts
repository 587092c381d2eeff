import { readFile } from "node:fs/promises"
import { resolve } from "node:path"
import { utf8 } from "../content/read-saved"
import { ifMissing } from "../if-missing"
import { ownFile } from "../project/own-files"
import { replaceFiles } from "./replace-files"

// Puts whole files back to how somebody left them, all or none, and never over work that came in since.

export interface Rewrite {
  /** Relative to the folder. */
  path: string
  /** What the file must hold now; null for no file. */
  expect: string | null
  /** What it shall hold; null removes it. */
  text: string | null
}

/** A file holds something else than expected. */
export class ConflictError extends Error {
  override readonly name = "ConflictError"

  constructor(readonly path: string) {
    super(`${path} changed after this turn. Ask the agent to change it, or edit the file by hand.`)
  }
}

/** `expect` hears of each text just before it lands, and of null for a file that goes: a watcher knows them as the app's own. */
export async function applyRewrites(
  folder: string,
  rewrites: readonly Rewrite[],
  expect?: (path: string, text: string | null) => void,
): Promise<void> {
  for (const { path, expect } of rewrites) {
    if ((await exactText(await ownFile(folder, path))) !== expect) throw new ConflictError(path)
  }
  const changes = rewrites.map(({ path, expect, text }) => ({ path: resolve(folder, path), before: expect, text }))
  const changed = (file: string) => new ConflictError(rewrites.find(({ path }) => resolve(folder, path) === file)!.path)
  await replaceFiles(folder, changes, changed, expect)
}

/** Null for what is no readable file; bytes that are no text equal no text. */
async function exactText(path: string): Promise<string | null | undefined> {
  const bytes = await readFile(path).catch(ifMissing(null))
  return bytes && (utf8(bytes) ?? undefined)
}
