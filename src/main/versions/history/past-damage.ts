import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { ifUnreadable } from "../../files/if-missing"
import type { Version } from "./version"

// A damaged version takes along what it knew: which one came before it. The others are all still there, so the history
// goes on from the newest of them that nothing else leads to.

/** The version before a damaged one, as far as the readable ones tell; `heads` are the newest of each branch. */
export function versionBefore(
  damaged: string,
  readable: readonly Version[],
  heads: readonly string[],
): Version | undefined {
  const later = new Set([damaged])
  for (let known = 0; known < later.size; ) {
    known = later.size
    for (const { id, parent } of readable) if (parent && later.has(parent)) later.add(id)
  }
  const earlier = readable.filter(({ id }) => !later.has(id))
  const parents = new Set(earlier.map(({ parent }) => parent))
  const ends = earlier.filter(({ id }) => !parents.has(id)).toSorted((a, b) => b.at - a.at)
  return ends.find(({ id }) => !heads.includes(id)) ?? ends[0]
}

/** The ids of everything that a repository holds. */
export async function objectIds(gitdir: string): Promise<string[]> {
  const objects = join(gitdir, "objects")
  const names = async (folder: string) => readdir(join(objects, folder)).catch(ifUnreadable<string[]>([]))
  const ids: string[] = []
  for (const folder of await names("")) {
    if (/^[0-9a-f]{2}$/.test(folder)) ids.push(...(await names(folder)).map((name) => folder + name))
  }
  for (const name of await names("pack")) {
    if (name.endsWith(".idx")) ids.push(...packedIds(await readFile(join(objects, "pack", name))))
  }
  return ids.filter((id) => /^[0-9a-f]{40}$/.test(id))
}

/** A pack's index begins with a table of counts, the last of which counts all. */
function packedIds(index: Buffer): string[] {
  const [table, ids] = [8, 8 + 256 * 4]
  const count = index.readUInt32BE(table + 255 * 4)
  return Array.from({ length: count }, (_, at) => index.toString("hex", ids + at * 20, ids + at * 20 + 20))
}
