import { constants } from "node:fs"
import { chmod, copyFile, realpath, rename, rm, stat } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { kindOf } from "../../../shared/media/assets"
import { jsonText, parseJsonStrict } from "../../files/content/json"
import { walkFolder } from "../../files/folders/walk-folder"
import { ifMissing } from "../../files/if-missing"
import { isBelow, makeFolder } from "../../files/paths"
import { readOwn } from "../../files/project/own-files"
import { writeFileAtomic } from "../../files/writing/write-file"
import { parseManifest, recordsOf, renderManifest } from "../../library/manifest/manifest"
import { makePreview, newestExport } from "./preview"

// A finished project becomes an example of what a skill leads to: all that it needs to open and play, without what
// belongs to the app or to its author's machine.

const LEFT_OUT = new Set(["exports", "node_modules", "skills", "cache", "__pycache__", "examples"])

const MOST_BYTES = 500 * 1024 ** 2

interface ExampleFile {
  /** From the project's folder. */
  path: string
  bytes: number
}

/** Copies a project into a folder that isn't there yet, whole or not at all. */
export async function copyExample(project: string, target: string, signal: AbortSignal) {
  const files = await exampleFiles(project)
  if (!files.some(({ path }) => path === "index.tsx")) {
    throw invalidInput(`${project} has no index.tsx, so it is not a Pelmor project. Pass a project's folder.`)
  }
  const bytes = files.reduce((sum, file) => sum + file.bytes, 0)
  if (bytes > MOST_BYTES) {
    throw invalidInput(
      `${project} holds ${Math.round(bytes / 1024 ** 2)} MB without its exports, over the 500 MB an example may be. Trim unused footage from assets/ first.`,
    )
  }
  const staging = `${target}.partial-${Date.now()}`
  try {
    for (const { path } of files) {
      signal.throwIfAborted()
      await copy(project, path, join(staging, path))
    }
    const film = await newestExport(project)
    if (film) await makePreview(film, staging, signal)
    await rename(staging, target)
    return { files: files.length, bytes, preview: film !== undefined }
  } catch (error) {
    await rm(staging, { recursive: true, force: true })
    throw error
  }
}

export async function exampleFiles(project: string): Promise<ExampleFile[]> {
  const isLeftOut = (name: string) => LEFT_OUT.has(name) || (name.startsWith(".") && name !== ".gitignore")
  const { files, links, isWhole } = await walkFolder(project, (_path, name) => !isLeftOut(name))
  if (!isWhole) throw invalidInput(`${project} has far too many files for an example. Pass a smaller project.`)
  const paths = [...files, ...(await linkedMedia(project, links))].filter((path) => !isLeftOut(basename(path)))
  const sized = paths.map(async (path) => ({ path, bytes: (await stat(join(project, path))).size }))
  return (await Promise.all(sized)).sort((a, b) => a.path.localeCompare(b.path))
}

/** Footage is a link to where it is kept. Whoever made the project may have linked to other things as well. */
async function linkedMedia(project: string, links: readonly string[]): Promise<string[]> {
  if (links.length === 0) return []
  const listed = recordsOf(parseManifest((await readOwn(project, "assets.yml")) ?? ""))
  const home = await realpath(project)
  const isMedia = async (path: string) => {
    const file = await realpath(join(project, path)).catch(ifMissing(undefined))
    if (file === undefined || !(await stat(file)).isFile()) return false
    return isBelow(home, file) || ["video", "audio", "image"].includes(kindOf(file))
  }
  const known = links.filter((path) => path.startsWith("assets/") && listed.has(path.slice("assets/".length)))
  const are = await Promise.all(known.map(isMedia))
  return known.filter((_path, i) => are[i])
}

/** Files that tell of the author's machine, without what they tell. */
const CLEANED: Record<string, (text: string) => string | Promise<string>> = {
  "assets.yml"(text) {
    const manifest = parseManifest(text)
    const assets = [...recordsOf(manifest).values()].map(({ source: _, ...asset }) => asset)
    return renderManifest({ ...manifest, assets })
  },
  // A copy is a project of its own.
  "package.json"(text) {
    const { projectId: _, ...pkg } = parseJsonStrict<Record<string, unknown>>(text, "package.json", {})
    return jsonText(pkg)
  },
}

async function copy(project: string, path: string, to: string): Promise<void> {
  const clean = CLEANED[path]
  if (clean) return writeFileAtomic(to, await clean((await readOwn(project, path)) ?? ""))
  await makeFolder(dirname(to))
  await copyFile(join(project, path), to, constants.COPYFILE_FICLONE)
  // Kept footage can't be written to.
  await chmod(to, 0o644)
}
