import { writeFile } from "node:fs/promises"
import { dirname, join, posix } from "node:path"
import { Failure } from "../../../shared/failure"
import { eachEntry } from "../../archives/each-entry"
import { makeFolder } from "../../files/paths"
import { readOwn } from "../../files/project/own-files"
import { frontmatter } from "../frontmatter"

// A package is an archive with one skill's folder in it. It comes from the internet, so each entry is judged before
// anything is written.

const MOST = { bytes: 2 * 1024 ** 3, entries: 20_000 }

/** Says what is wrong with a package. */
export const refused = (sentence: string) => new Failure("blocked", sentence)

/** Unpacks the package of a skill into a new folder. When that fails, the folder holds whatever came before. */
export async function unpackSkill(archive: string, folder: string, name: string, most = MOST): Promise<void> {
  let [bytes, entries] = [0, 0]
  await eachEntry(archive, async ({ path, type, size, content }) => {
    if (++entries > most.entries) throw refused(`The package has more than ${most.entries} files.`)
    if (type !== "file" && type !== "directory") {
      throw refused(`The package holds a ${type} (${path}); only files and folders are allowed.`)
    }
    const inside = pathInSkill(path, name)
    if (type === "directory") return makeFolder(join(folder, inside))
    if (!inside) throw refused(`The package has a file where the ${name}/ folder should be.`)
    bytes += size
    if (bytes > most.bytes) {
      throw refused(`The package unpacks to more than ${Math.round(most.bytes / 1024 ** 2)} MB.`)
    }
    const target = join(folder, inside)
    await makeFolder(dirname(target))
    // A file that comes twice is refused, also where the disk takes two ways of writing for one name.
    await writeFile(target, content, { flag: "wx", mode: 0o644 })
  })
  const { name: found, description } = frontmatter((await readOwn(folder, "SKILL.md")) ?? "") ?? {}
  if (!found || !description) throw refused(`The ${name} package has no SKILL.md with a name and description.`)
  if (found !== name) throw refused(`The ${name} package holds the skill ${found}.`)
}

/** Where an entry goes in the skill's folder; empty for that folder itself. */
export function pathInSkill(entry: string, name: string): string {
  const path = posix.normalize(entry.replace(/^\.\//, "")).replace(/\/+$/, "")
  const leadsOut = path === ".." || path.startsWith("../") || posix.isAbsolute(path) || /^[A-Za-z]:/.test(path)
  if (leadsOut || entry.includes("\\") || entry.includes("\0")) {
    throw refused(`The package has an unsafe path: ${JSON.stringify(entry)}.`)
  }
  if (path === name) return ""
  if (path.startsWith(`${name}/`)) return path.slice(name.length + 1)
  throw refused(`Everything in the ${name} package must sit in a ${name}/ folder, and ${entry} does not.`)
}
