import { dirname, join } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { makeFolder } from "../../files/paths"
import { writeNew } from "../../files/project/made-files"
import { ownFile, readOwn } from "../../files/project/own-files"
import { replaceFile } from "../../files/writing/replace-file"
import type { WorkspaceRecord } from "../../registry/registry"
import { readMeta } from "../../workspaces/workspace-files"
import { methodTemplate } from "./template"

// Each workspace says in `research.md` how research is done for it. Its people write there, and so do agents.

const FILE = join(".pelmor", "research.md")
const MAX_LENGTH = 20_000

type Place = Pick<WorkspaceRecord, "dir" | "name">

export const methodPath = (dir: string) => join(dir, FILE)

/** Where nobody has written anything yet, the text that research starts with is put there. */
export async function readMethod(place: Place): Promise<string> {
  const text = await readOwn(place.dir, FILE)
  if (text?.trim()) return text
  const [template, path] = await Promise.all([templateOf(place), ownFile(place.dir, FILE)])
  await makeFolder(dirname(path))
  const isWritten = await replaceFile(path, template, text)
  return isWritten ? template : readMethod(place)
}

/** With the text that the new one was made from, it only takes that one's place. Any other stays beside it. */
export async function writeMethod(dir: string, content: unknown, madeFrom?: string): Promise<void> {
  if (typeof content !== "string" || !content.trim()) {
    throw invalidInput("research.md cannot be empty. Use Reset to Default to start again.")
  }
  if (content.length > MAX_LENGTH) {
    throw invalidInput(`research.md is ${content.length} characters; keep it under ${MAX_LENGTH}.`)
  }
  const path = await ownFile(dir, FILE)
  const text = `${content.trimEnd()}\n`
  const replaced = madeFrom ?? (await readOwn(dir, FILE))
  if (madeFrom === undefined && replaced?.trim() && replaced !== text) await writeNew(path, replaced)
  if (!(await replaceFile(path, text, replaced))) {
    throw new Failure("conflict", "research.md changed on disk since it was opened here.")
  }
}

export async function resetMethod(place: Place): Promise<string> {
  const template = await templateOf(place)
  await writeMethod(place.dir, template)
  return template
}

async function templateOf({ dir, name }: Place): Promise<string> {
  return methodTemplate(name, (await readMeta(dir))?.accounts)
}
