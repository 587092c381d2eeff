import { stat } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import pLimit from "p-limit"
import { Failure } from "../../shared/failure"
import { walkFolder } from "../files/walk-folder"

// The bundler reads these by itself, wherever an import leads: one that is a pipe would hold it for ever, and one that is
// a device would fill all memory.

const NAMES: ReadonlySet<string> = new Set(["package.json", ".pnp.data.json", ".pnp.cjs", ".pnp.js"])

const LARGEST = 64 * 1024 * 1024

/** As many as a repository with hundreds of packages has. */
const WALKED_MAX = { entries: 1_000_000, folders: 100_000 }

const LOOKED_AT_ONCE = 16

/** The projects that were looked through in this run. */
const known = new Map<string, Promise<void>>()

/** Fails with a sentence that names a file on which the bundler would choke. */
export function requirePackageFiles(root: string): Promise<void> {
  const looked = known.get(root) ?? look(root)
  known.set(root, looked)
  looked.catch(() => known.delete(root))
  return looked
}

async function look(root: string): Promise<void> {
  const { files, links, others } = await walkFolder(root, undefined, WALKED_MAX)
  const inside = [files, links, others].flat().filter((path) => NAMES.has(basename(path)))
  const turn = pLimit(LOOKED_AT_ONCE)
  const paths = [...inside.map((path) => join(root, path)), ...above(root)]
  await Promise.all(paths.map((path) => turn(requireReadable, path)))
}

function above(folder: string): string[] {
  const parent = dirname(folder)
  return parent === folder ? [] : [...Array.from(NAMES, (name) => join(parent, name)), ...above(parent)]
}

async function requireReadable(path: string): Promise<void> {
  const found = await stat(path).catch(() => undefined)
  if (!found || found.isDirectory() || (found.isFile() && found.size <= LARGEST)) return
  throw new Failure("blocked", `${path} is no ordinary file, and the film can't be built beside it. Remove it.`)
}
