import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { LibraryAddress } from "../../../shared/media/src-name"
import { holdsTracked, readTracked, walkFilm } from "../../projects/source/tracked-files"

// A project names a library's file by its address, as a quoted text in its sources. Under the address of a folder lie
// those of the files in it.

/** There file names ignore case, so one file answers to addresses in any case. */
const IS_CASELESS = process.platform === "darwin" || process.platform === "win32"

export function addressOf({ scope, path }: LibraryAddress): string {
  return `${scope}:${path}`
}

/** Whether a file of a project, by its path in there, can name sources. */
export function namesSources(path: string): boolean {
  return !path.startsWith("assets/") && /\.([cm]?[jt]sx?|json)$/i.test(path)
}

export function addressUses(text: string, address: string): number {
  return Array.from(text.matchAll(uses(address))).length
}

/** Names another source wherever the address stands, and keeps what is named below it. */
export function replaceAddress(text: string, from: string, to: string): string {
  return text.replace(uses(from), (_use, quote: string, below = "") => quote + to + below + quote)
}

/** The names of the projects whose sources name the address. Fails where some of them can't be read. */
export async function projectsUsing(
  address: string,
  projects: readonly { name: string; dir: string }[],
): Promise<string[]> {
  const users: string[] = []
  for (const { name, dir } of projects) {
    const { files, partial } = await readTracked(dir)
    const isUser = Array.from(files).some(([path, text]) => namesSources(path) && addressUses(text, address) > 0)
    if (isUser || (partial && (await isInOthers(dir, files, address)))) users.push(name)
  }
  return users
}

/** Looks into the sources that are too large for a version. */
async function isInOthers(dir: string, known: ReadonlyMap<string, string>, address: string): Promise<boolean> {
  const { files } = await walkFilm(dir, holdsTracked)
  for (const path of files.filter((path) => namesSources(path) && !known.has(path))) {
    if (addressUses(await readFile(join(dir, path), "utf8"), address) > 0) return true
  }
  return false
}

function uses(address: string): RegExp {
  const written = address.replace(/[\\^$.*+?()[\]{}|/-]/g, "\\$&")
  return new RegExp(`(["'\`])${written}(/[^"'\`]+)?\\1`, IS_CASELESS ? "gi" : "g")
}
