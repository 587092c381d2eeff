import { readFile, realpath } from "node:fs/promises"
import { join, sep } from "node:path"
import { sha1 } from "../files/content/sums"
import { ifMissing, ifUnreadable, ifUnusable } from "../files/if-missing"
import { exists, isBelow } from "../files/paths"
import { type PackageJson, readPackageJson } from "../files/project/package-json"
import { serial } from "../files/serial"
import { replaceFile } from "../files/writing/replace-file"
import type { Bundle, StampedFile } from "./bundle"
import { requirePackageFiles } from "./package-files"
import { readPathAliases } from "./path-aliases"
import { bundleInThread } from "./thread-calls"

const ENTRIES = ["index.tsx", "index.ts", "index.jsx", "index.js"]

/** A project as it was read and bundled. Its folder is as it was: new ids are still to be written. */
export interface ProjectBundle extends Bundle {
  entry: string
  ms: number
}

interface CompileOptions {
  /** The folder of the project's workspace, which its films share files in. */
  workspace?: string
  /** Whether elements without an id get one in their source. */
  stamp?: boolean
  /** Its bundle, where one was begun before. */
  ahead?: Promise<ProjectBundle>
  /** Hears of each file that gets ids, just before they land. */
  onWrite?(path: string, text: string, before: string): void
}

/** The digests are those of the files as this compile left them. */
export interface CompileResult extends Omit<Bundle, "stamped"> {
  ok: boolean
  /** The files that got ids. */
  stamped: string[]
  entry?: string
  ms: number
}

/** Turns a project folder into one script. What is wrong with the project is in the result; the call never fails. */
export async function compileProject(folder: string, options: CompileOptions = {}): Promise<CompileResult> {
  let started = performance.now()
  const result: CompileResult = {
    ok: false,
    lacksFile: false,
    files: [],
    digests: {},
    controls: [],
    view: {},
    stamped: [],
    warnings: [],
    ms: 0,
  }
  try {
    const { code, error, stamped, ms, ...read } = await (options.ahead ?? bundleProject(folder, options))
    started = performance.now() - ms
    Object.assign(result, read)
    for (const change of stamped) {
      if (!(await writeIds(folder, change, options.onWrite))) continue
      result.stamped.push(change.file)
      result.digests[change.file] = sha1(change.text)
    }
    if (error !== undefined) throw new Error(error)
    result.code = code
    result.ok = true
  } catch (error) {
    const root = await realRoot(folder)
    result.error = (error as Error).message.replaceAll(root + sep, "").replaceAll(folder + sep, "")
  }
  result.ms = Math.round(performance.now() - started)
  return result
}

export async function bundleProject(
  folder: string,
  { stamp = true, workspace }: Pick<CompileOptions, "stamp" | "workspace"> = {},
): Promise<ProjectBundle> {
  const started = performance.now()
  const [root, home] = await Promise.all([realRoot(folder), workspace && realRoot(workspace)])
  const reach = { root, workspace: home && isBelow(home, root) ? home : undefined }
  const [entry, aliases] = await Promise.all([resolveEntry(root), readPathAliases(root), requirePackageFiles(root)])
  const bundle = await bundleInThread({ ...reach, entry, stamp, aliases })
  return { ...bundle, entry, ms: performance.now() - started }
}

/** The bundler names files by where they really are. */
function realRoot(folder: string): Promise<string> {
  return realpath(folder).catch(ifMissing(folder))
}

/** The file that a project starts from, relative to its folder. */
export async function resolveEntry(folder: string): Promise<string> {
  const { main } = await readPackageJson(folder).catch(ifUnusable<PackageJson>({}))
  const named = typeof main === "string" && /\.[jt]sx?$/.test(main) ? [main] : []
  for (const entry of [...named, ...ENTRIES]) if (await exists(join(folder, entry))) return entry
  throw new Error(`No entry file in ${folder}: set "main" in package.json or add one of ${ENTRIES.join(", ")}.`)
}

/**
 * Puts a text with ids in the place of the one that it was made from. Where someone changed the file meanwhile, their
 * text stays: it brings the next compile.
 */
function writeIds(folder: string, { file, text, before }: StampedFile, onWrite: CompileOptions["onWrite"]) {
  const path = join(folder, file)
  return serial(folder, async () => {
    if ((await readFile(path, "utf8").catch(ifUnreadable(undefined))) !== before) return false
    onWrite?.(path, text, before)
    return replaceFile(path, text, before)
  })
}
