import { existsSync } from "node:fs"
import { readFile, rename, rm, rmdir } from "node:fs/promises"
import { basename, dirname, join, sep } from "node:path"
import { ifMissing } from "../files/if-missing"
import { makeFolder } from "../files/paths"
import { writeNew } from "../files/project/made-files"
import { ownFile } from "../files/project/own-files"
import { freePath } from "../files/writing/free-name"
import { writeFileAtomic } from "../files/writing/write-file"
import { log } from "../log/log"

/** A file's next text, before which the archive gets the one that it has; or a file or a whole skill that goes there. */
export type SkillChange =
  | { home: string; path: string; archive: string; text: string }
  | { home: string; path: string; archive: string }
  | { folder: string; archive: string }

type FileChange = Extract<SkillChange, { home: string }>

interface Written {
  undo(): Promise<unknown>
  /** Once all changes have landed. */
  finish?(): Promise<unknown>
}

/** Makes the changes in order. When one fails, those before it are taken back. */
export async function writeChanges(changes: readonly SkillChange[]): Promise<void> {
  const written: Written[] = []
  try {
    for (const change of changes) written.push(await write(change))
  } catch (error) {
    for (const { undo } of written.reverse()) await undo().catch(notTakenBack)
    throw error
  }
  // What can't be deleted now shows among the skill's files, and a folder stays as long as it holds something.
  for (const { finish } of written) await finish?.().catch(() => {})
}

const notTakenBack = (error: Error) => log("warn", `[skills] a change could not be taken back: ${error.message}`)

async function write(change: SkillChange): Promise<Written> {
  if ("folder" in change) {
    const { folder, archive } = change
    await makeFolder(archive)
    const target = freePath(join(archive, `${basename(folder)}-${Date.now()}`), existsSync)
    await rename(folder, target)
    return { undo: () => rename(target, folder) }
  }
  const { home, path } = change
  await makeFolder(home)
  const file = await ownFile(home, path)
  if (!("text" in change)) return remove(file, change)
  const { text } = change
  const before = await readFile(file).catch(ifMissing(undefined))
  const isLost = before && before.length > 0 && !before.equals(Buffer.from(text))
  const kept = isLost && (await writeNew(archived(change), before))
  await writeFileAtomic(file, text)
  return {
    async undo() {
      await (before ? writeFileAtomic(file, before) : rm(file))
      if (kept) await rm(kept)
    },
  }
}

/** Where the archive has a file of a skill that goes, or changes, now. */
function archived({ path, archive }: FileChange): string {
  const [skill = "", ...inSkill] = path.split(sep)
  return join(archive, `${skill}-${Date.now()}`, ...inSkill)
}

/** A reference can be a video of gigabytes, and the only one that there is. */
async function remove(file: string, change: FileChange): Promise<Written> {
  const kept = archived(change)
  await makeFolder(dirname(kept))
  await rename(file, kept).catch(ifMissing(undefined))
  return {
    undo: () => rename(kept, file),
    async finish() {
      // An example that went file by file makes room for another of its name.
      for (let folder = dirname(file); folder !== change.home; folder = dirname(folder)) await rmdir(folder)
    },
  }
}
