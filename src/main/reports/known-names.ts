import { readdir, readFile } from "node:fs/promises"
import { userInfo } from "node:os"
import { basename, extname, sep } from "node:path"
import { walkFolder } from "../files/folders/walk-folder"
import { ifUnreadable } from "../files/if-missing"

// No look of a text tells where a name in it ends: "Anna and Bob went missing" may be about a film of that name. The app
// knows what its films are called, and the disk knows the rest.

const SKIPPED = new Set(["node_modules", ".git"])
const MOST = { entries: 20_000, folders: 2000 }

/** A path in a text, and what follows it on its line. */
const PATH = /(?<=^|[\s"'`([{=,;:|])(?:\/|[a-z]:[\\/])[^\n"'`<>|*?]+/gim

/** Names with blanks that a text may hold: of what lies in these folders and at the paths in it, and of this person. */
export async function knownNames(folders: readonly string[], text: string): Promise<string[]> {
  const walks = folders.map((folder) => walkFolder(folder, (_path, name) => !SKIPPED.has(name), MOST))
  const inFolders = (await Promise.all(walks)).flatMap(({ files, links }) => [...files, ...links])
  const entries = new Map<string, Promise<string[]>>()
  const paths = new Set(Array.from(text.matchAll(PATH), ([path]) => path))
  const onPaths = await Promise.all(Array.from(paths, (path) => namesAlong(path, entries)))
  const names = new Set([...inFolders.flatMap((path) => path.split("/")), ...onPaths.flat()])
  return [...[...names].filter((name) => name.includes(" ")).map(withoutEnding), ...(await fullName())]
}

/** Follows a path on the disk, as far as there is something. `entries` keeps what each folder holds. */
async function namesAlong(path: string, entries: Map<string, Promise<string[]>>): Promise<string[]> {
  const names: string[] = []
  let [folder = ""] = /^(?:[a-z]:)?[\\/]+/i.exec(path) ?? []
  for (let rest = path.slice(folder.length); rest; ) {
    const held = entries.get(folder) ?? readdir(folder).catch(ifUnreadable([]))
    entries.set(folder, held)
    const fitting = (await held).filter(
      (name) => rest.startsWith(name) && !/^[\p{L}\p{N}]/u.test(rest.slice(name.length)),
    )
    const name = fitting.reduce((longest, name) => (name.length > longest.length ? name : longest), "")
    if (!name) break
    names.push(name)
    folder += name + sep
    rest = /^[\\/]/.test(rest.slice(name.length)) ? rest.slice(name.length + 1) : ""
  }
  return names
}

const withoutEnding = (name: string) => basename(name, / /.test(extname(name)) ? "" : extname(name))

/** What the system calls the person, where it says so. */
async function fullName(): Promise<string[]> {
  const users = await readFile("/etc/passwd", "utf8").catch(ifUnreadable(""))
  const own = users.split("\n").map((line) => line.split(":"))
  const [name = ""] = own.find(([, , id]) => Number(id) === userInfo().uid)?.[4]?.split(",") ?? []
  return name.includes(" ") ? [name, ...name.split(" ")] : []
}
