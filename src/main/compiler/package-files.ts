import { stat } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import pLimit from "p-limit"
import { Failure } from "../../shared/failure"
import { remember } from "../../shared/remember"
import { standingAt } from "../files/content/file-version"
import { walkFolder } from "../files/folders/walk-folder"
import { ifUnreadable } from "../files/if-missing"

// The bundler reads these by itself, wherever an import leads: one that is a pipe would hold it for ever, and one that is
// a device would fill all memory.

const NAMES: ReadonlySet<string> = new Set(["package.json", ".pnp.data.json", ".pnp.cjs", ".pnp.js"])

const LARGEST = 64 * 1024 * 1024

/** As many as a repository with hundreds of packages has. */
const WALKED_MAX = { entries: 1_000_000, folders: 100_000 }

const LOOKED_AT_ONCE = 16

/** Programs write thousands of files into these, and people and agents none: to go through them for each build takes too long. */
const SEEN_ONCE: ReadonlySet<string> = new Set(["node_modules", ".pelmor", ".git"])

/** Fails with a sentence that names a file on which the bundler would choke. */
export async function requirePackageFiles(root: string): Promise<void> {
  const others: string[] = []
  await look(root, (path, name) => {
    if (!SEEN_ONCE.has(name)) return true
    others.push(path)
    return false
  })
  await Promise.all([
    ...others.map(async (path) => {
      const folder = join(root, path)
      // Another project may have come to this place.
      await lookOnce({ folder, standing: await standingAt(folder) })
    }),
    ...above(root).map(requireReadable),
  ])
}

const lookOnce = remember(({ folder }: { folder: string; standing: readonly string[] }) => look(folder))

async function look(folder: string, entered?: (path: string, name: string) => boolean): Promise<void> {
  const { files, links, others } = await walkFolder(folder, entered, WALKED_MAX)
  const found = [files, links, others].flat().filter((path) => NAMES.has(basename(path)))
  await pLimit(LOOKED_AT_ONCE).map(found, (path) => requireReadable(join(folder, path)))
}

function above(folder: string): string[] {
  const parent = dirname(folder)
  return parent === folder ? [] : [...Array.from(NAMES, (name) => join(parent, name)), ...above(parent)]
}

async function requireReadable(path: string): Promise<void> {
  const found = await stat(path).catch(ifUnreadable(undefined))
  if (!found || found.isDirectory() || (found.isFile() && found.size <= LARGEST)) return
  throw new Failure("blocked", `${path} is no ordinary file, and the film can't be built beside it. Remove it.`)
}
