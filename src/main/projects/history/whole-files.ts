import { basename, dirname, relative } from "node:path"
import { Failure } from "../../../shared/failure"
import { applyRewrites, type Rewrite } from "../../files/changes/rewrites"
import { readForWriting } from "../../files/content/read-saved"
import { makeFolder } from "../../files/paths"
import { requireFolder } from "../../files/project/missing-folder"
import { ownFile } from "../../files/project/own-files"
import { replaceFile } from "../../files/writing/replace-file"
import type { ProjectState } from "../project-state"
import { SOURCE_FILE } from "../source/file-kinds"

// Files that are written whole, past the edit engine. No undo step covers such a write, so history ends over the file.

const ATTEMPTS = 3

export interface WriteOptions {
  /** What the file must hold, or null for no file; without it the write replaces whatever is there. */
  expect?: string | null
  /** The write is an agent's, which needs not be told of it. */
  agent?: boolean
}

export interface TextWritten {
  /** Null for a file that was not there. */
  before: string | null
  text: string
}

/** Saves one file, whose path is relative to the project. It runs in the project's source turn. */
export async function writeText(
  state: ProjectState,
  path: string,
  next: string | ((onDisk: string | null) => string),
  { expect, agent }: WriteOptions,
): Promise<TextWritten> {
  const file = await ownFile(state.dir, path)
  const name = relative(state.dir, file)
  await requireFolder(state.record, `${basename(file)} was not saved`)
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    const before = await readForWriting(file)
    if (expect !== undefined && expect !== before) break
    const text = typeof next === "function" ? next(before) : next
    if (text === before) return { before, text }
    await makeFolder(dirname(file))
    // Somebody may save between the read and the write; then the new text is made of theirs.
    if (!(await replaceFile(file, text, before))) continue

    if (before !== null) state.noteOutside(file, before)
    state.noteContent(file, text)
    if (agent && before !== null) state.tellOverwrite(file, before, text)
    if (before !== null) state.noteChange(file, before, text, agent)
    if (!agent) state.userEdits.record({ file: name, before: before ?? "", after: text, source: "editor" })
    if (state.isSource(name)) {
      state.history.forgetOver(file)
      state.scheduleCompile()
    }
    return { before, text }
  }
  const shown = name.replaceAll("\\", "/")
  throw new Failure("conflict", `${shown} changed on disk since it was read. Read it again, or overwrite it.`)
}

/**
 * Puts files back as a chat turn found or left them. It is the person who asks for that, so agents hear of it as the
 * person's edits. It runs in the project's history turn.
 */
export function rewrite(state: ProjectState, rewrites: readonly Rewrite[]): Promise<void> {
  const record = (path: string, before: string, after: string) => {
    if (SOURCE_FILE.test(path)) {
      state.userEdits.record({ file: relative(state.dir, path), before, after, source: "editor" })
    }
  }
  const expect = (path: string, text: string | null) => {
    state.history.forgetOver(path)
    const known = state.files.textOf(path)
    if (text !== null) {
      state.markSelf(path, text)
      if (known === undefined) record(path, "", text)
      return
    }
    if (known !== undefined) record(path, known, "")
    state.files.forget(path)
    state.scheduleCompile()
  }
  return state.sourceTurn(() => applyRewrites(state.dir, rewrites, expect))
}
