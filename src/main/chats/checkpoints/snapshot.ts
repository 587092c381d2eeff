import { readFile, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import { RECORDS_FILE } from "../../../shared/publish/job"
import { versionOf } from "../../files/content/file-version"
import { utf8 } from "../../files/content/read-saved"
import { ifUnreadable } from "../../files/if-missing"
import { TEMP_PREFIX } from "../../files/writing/write-file"
import { changedByOthers } from "../../projects/lasting-settings"
import { TEXT_FILE, walkFilm } from "../../projects/source/tracked-files"

// A project's texts at one moment. What a turn did is the difference of two.

const SKIPPED_DIRS: ReadonlySet<string> = new Set(
  "node_modules .git cache .pelmor .opencode .claude exports dist .next".split(" "),
)
const FILE_MAX = 2 ** 20
const TOTAL_MAX = 24 * 2 ** 20
const FILES_MAX = 2000

export interface Snapshot {
  /** By path, relative to the project and with forward slashes. */
  files: ReadonlyMap<string, SeenFile>
  /** Texts that could not be taken: whatever happens to them, no undo may touch them. */
  skipped: ReadonlySet<string>
  /** It was cut short, so a file that it lacks may have been there. */
  partial: boolean
}

interface SeenFile {
  text: string
  /** Size and time: while they stay, so does the text. */
  stamp: string
}

export interface FileVersions {
  path: string
  /** Null for no file. */
  before: string | null
  after: string | null
}

/** Reads the texts of a folder; those that an earlier snapshot has and that did not change are taken from it. */
export async function snapshot(dir: string, earlier?: Snapshot): Promise<Snapshot> {
  const isOurs = (name: string) => !name.startsWith(TEMP_PREFIX)
  const walk = await walkFilm(dir, (name) => isOurs(name) && !SKIPPED_DIRS.has(name))
  const files = new Map<string, SeenFile>()
  const skipped = new Set<string>()
  let total = 0
  for (const path of walk.files) {
    const name = basename(path)
    if (!TEXT_FILE.test(name) || !isOurs(name)) continue
    const file = join(dir, path)
    const found = await stat(file).catch(ifUnreadable(undefined))
    if (!found || found.size > FILE_MAX) {
      skipped.add(path)
      continue
    }
    if (files.size === FILES_MAX || total + found.size > TOTAL_MAX) return { files, skipped, partial: true }
    const stamp = versionOf(found)
    const known = earlier?.files.get(path)
    const text = known?.stamp === stamp ? known.text : await readText(file)
    if (text === null) skipped.add(path)
    else {
      total += found.size
      files.set(path, { text, stamp })
    }
  }
  return { files, skipped, partial: !walk.isWhole }
}

/** The files that differ, in order. A video that went out meanwhile is nothing that could be undone. */
export function compare(before: Snapshot, after: Snapshot): FileVersions[] {
  const paths = [...new Set([...before.files.keys(), ...after.files.keys()])].sort()
  return paths.flatMap((path) => {
    if (before.skipped.has(path) || after.skipped.has(path) || path === RECORDS_FILE) return []
    const [was, is] = [before.files.get(path)?.text ?? null, after.files.get(path)?.text ?? null]
    const isUnseen = (was === null && before.partial) || (is === null && after.partial)
    return was === is || isUnseen ? [] : (changedByOthers({ path, before: was, after: is }) ?? [])
  })
}

async function readText(path: string): Promise<string | null> {
  const bytes = await readFile(path).catch(ifUnreadable(null))
  return bytes && utf8(bytes)
}
