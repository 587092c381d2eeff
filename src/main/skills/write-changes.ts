import { rename, rm } from "node:fs/promises"
import { basename, join } from "node:path"
import { ownFile, readOwn } from "../files/own-files"
import { makeFolder } from "../files/paths"
import { writeFileAtomic } from "../files/write-file"

/** A file's next text, null to remove it; or a whole skill that goes into the archive. */
export type SkillChange = { home: string; path: string; text: string | null } | { folder: string; archive: string }

/** Makes the changes in order. When one fails, those before it are taken back. */
export async function writeChanges(changes: readonly SkillChange[]): Promise<void> {
  const undo: (() => Promise<unknown>)[] = []
  try {
    for (const change of changes) undo.push(await write(change))
  } catch (error) {
    for (const step of undo.reverse()) await step().catch(() => {})
    throw error
  }
}

/** Gives what takes it back. */
async function write(change: SkillChange): Promise<() => Promise<unknown>> {
  if ("folder" in change) {
    const { folder, archive } = change
    await makeFolder(archive)
    const target = join(archive, `${basename(folder)}-${Date.now()}`)
    await rename(folder, target)
    return () => rename(target, folder)
  }
  const { home, path, text } = change
  await makeFolder(home)
  const file = await ownFile(home, path)
  const before = await readOwn(home, path)
  if (text === null) await rm(file, { force: true })
  else await writeFileAtomic(file, text)
  return () => (before === null ? rm(file, { force: true }) : writeFileAtomic(file, before))
}
