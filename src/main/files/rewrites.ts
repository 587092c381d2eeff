import { readFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { utf8 } from "./content"
import { ownFile } from "./own-files"
import { makeFolder } from "./paths"
import { removeFile, replaceFile } from "./replace-file"

// Puts whole files back to how somebody left them, all or none, and never over work that came in since.

export interface Rewrite {
  /** Relative to the folder. */
  path: string
  /** What the file must hold now; null for no file. */
  expect: string | null
  /** What it shall hold; null removes it. */
  text: string | null
}

export interface RewriteHooks {
  /** Hears of each text just before it lands, so that a watcher knows it as the app's own. */
  written?(path: string, text: string): void
  removed?(path: string): void
}

/** A file holds something else than expected. */
export class ConflictError extends Error {
  override readonly name = "ConflictError"

  constructor(readonly path: string) {
    super(`${path} changed after this turn. Ask the agent to change it, or edit the file by hand.`)
  }
}

export async function applyRewrites(
  folder: string,
  rewrites: readonly Rewrite[],
  hooks: RewriteHooks = {},
): Promise<void> {
  for (const { path, expect } of rewrites) {
    if ((await exactText(await ownFile(folder, path))) !== expect) throw new ConflictError(path)
  }
  const done: Rewrite[] = []
  for (const rewrite of rewrites) {
    try {
      await put(folder, rewrite, hooks)
    } catch (error) {
      tell(folder, rewrite.path, rewrite.expect, hooks)
      for (const { path, expect, text } of done.toReversed()) {
        await put(folder, { path, expect: text, text: expect }, hooks).catch(() => {})
      }
      throw error
    }
    done.push(rewrite)
  }
}

async function put(folder: string, { path, expect, text }: Rewrite, hooks: RewriteHooks): Promise<void> {
  const file = join(folder, path)
  if (text === null) {
    if (expect !== null && !removeFile(file, expect)) throw new ConflictError(path)
    tell(folder, path, text, hooks)
  } else {
    tell(folder, path, text, hooks)
    await makeFolder(dirname(file))
    if (!(await replaceFile(file, text, expect))) throw new ConflictError(path)
  }
}

function tell(folder: string, path: string, text: string | null, { written, removed }: RewriteHooks): void {
  if (text === null) removed?.(join(folder, path))
  else written?.(join(folder, path), text)
}

/** Null for what is no readable file; bytes that are no text equal no text. */
async function exactText(path: string): Promise<string | null | undefined> {
  const bytes = await readFile(path).catch(() => null)
  return bytes && (utf8(bytes) ?? undefined)
}
