import { isUtf8 } from "node:buffer"
import { readFileSync } from "node:fs"
import { join, relative, sep } from "node:path"
import * as esbuild from "esbuild"
import type { InspectControl } from "../../shared/source/inspect-control"
import { HOST_MODULES } from "../../shared/source/tags"
import { SourceTree } from "../edit/source/tree"
import type { ChangedFile } from "../edit/source/writer"
import { sha1 } from "../files/content/sums"
import { isBelow } from "../files/paths"
import { serial } from "../files/serial"
import { errorText } from "./error-text"
import type { PathAliases } from "./path-aliases"
import { isInPackage, isWithinReach, type Reach, requireOrdinary } from "./reach"
import { changeNumbers, changeNumbersAround } from "./source/change-numbers"
import { changeSiblings } from "./source/change-siblings"
import type { ElementViews } from "./source/mark-elements"
import { fillIn, scriptsIn } from "./source/script"
import { stampSource } from "./source/stamp"
import { type Module, transform } from "./source/transform"

/** The modules that bundles import and never contain: the realm provides them. */
const EXTERNAL = ["solid-js", "solid-js/*", ...HOST_MODULES]

const SOURCE_FILE = /\.[jt]sx?$/
const STAMPED_FILE = /\.[jt]sx$/

/** So many projects stay ready to be bundled again. */
const READY_PROJECTS = 4

export interface BundleJob extends Reach {
  entry: string
  stamp: boolean
  aliases: PathAliases
}

/** A text with new ids, and the one on disk that it was made from. */
export interface StampedFile {
  file: string
  text: string
  before: string
}

/** What was made of a project, or what was read until it failed. */
export interface Bundle {
  /** What the composition realm runs. */
  code?: string
  error?: string
  /** Whether something that the project imports is not there. */
  lacksFile: boolean
  /** The project's source files in the order in which they were read, relative to its folder. */
  files: string[]
  /** The SHA-1 of every file that was read, but of packages. Those outside the project stand under their full path. */
  digests: Record<string, string>
  controls: InspectControl[]
  view: ElementViews
  warnings: string[]
  stamped: StampedFile[]
}

const projects = new Map<string, ProjectBundler>()

export function bundle({ root, workspace, entry, stamp, aliases }: BundleJob): Promise<Bundle> {
  // Other aliases take another context.
  const key = join(root, entry) + JSON.stringify(aliases)
  const project = projects.get(key) ?? new ProjectBundler(root, entry, aliases)
  projects.delete(key)
  projects.set(key, project)
  void endProjects([...projects.keys()].slice(0, -READY_PROJECTS))
  return serial(key, () => project.bundle(stamp, workspace))
}

/** None of them stays ready. The bundler's own process crashes where it is left alone with some. */
export async function endProjects(keys: Iterable<string> = [...projects.keys()]): Promise<void> {
  await Promise.all(
    Array.from(keys, (key) => {
      const project = projects.get(key)
      projects.delete(key)
      // Its context may only be on its way.
      return serial(key, async () => (await project?.context)?.dispose())
    }),
  )
}

/** What a source became, if the text was bundled last or is made ready. */
export function moduleOf(file: string, text: string): Module | undefined {
  const modules = [...projects.values()].flatMap(({ known, ahead }) => [known.get(file)?.module, ahead.get(file)])
  return modules.find((module) => module?.source === text)
}

/** While the app writes a source, there is time to make ready what the next build needs of it. */
export function compileAhead({ file, text, before }: ChangedFile): void {
  const project = [...projects.values()].findLast(({ known }) => known.get(file)?.module.source === before)
  project?.compileAhead(file, text)
}

interface KnownModule {
  /** Of the text that the module was made from, ids included. */
  digest: string
  wasStamped: boolean
  module: Module
}

/** Bundles one project, again and again: what has not changed since the last time is not compiled again. */
class ProjectBundler {
  context: Promise<esbuild.BuildContext> | undefined
  readonly known = new Map<string, KnownModule>()
  /** What sources become that are about to be written. */
  readonly ahead = new Map<string, Module>()
  #stamp = true
  #workspace: string | undefined
  /** Whether no element is compiled apart from the others. */
  #isWhole = false
  #bundle = emptyBundle()

  constructor(
    readonly root: string,
    readonly entry: string,
    readonly aliases: PathAliases,
  ) {}

  async bundle(stamp: boolean, workspace?: string, isWhole = false): Promise<Bundle> {
    this.#stamp = stamp
    this.#workspace = workspace
    if (isWhole !== this.#isWhole) this.known.clear()
    this.#isWhole = isWhole
    this.#bundle = emptyBundle()
    const made = this.#bundle
    try {
      this.context ??= esbuild.context(this.#settings())
      const { outputFiles, warnings } = await (await this.context).rebuild()
      made.warnings = warnings.map(({ text }) => text)
      for (const file of this.known.keys()) if (!Object.hasOwn(made.digests, file)) this.known.delete(file)
      const values = Array.from(this.known.values(), ({ module }) => module.values)
      made.code = fillIn(outputFiles![0]!.text, values)
    } catch (error) {
      if (!isBuildFailure(error)) throw error
      const modules = Array.from(this.known.values(), ({ module }) => module)
      if (modules.some(({ script }) => scriptsIn(script).length > 0)) {
        // The places that it names can only be found in code that was made in one piece.
        return this.bundle(stamp, workspace, true)
      }
      made.lacksFile = error.errors.some(({ text }) => text.startsWith("Could not resolve"))
      made.error = errorText(error, (file) => this.known.get(file)?.module.map)
    }
    return made
  }

  compileAhead(file: string, text: string): void {
    const last = this.known.get(file)
    // One that lacks ids becomes another text first.
    if (!last?.wasStamped || this.ahead.get(file)?.source === text) return
    try {
      // A plan has its numbers made ready before all else.
      const half = changeNumbers(last.module, text) ?? this.ahead.get(file)
      const known = (half && changed(half, text, file)) ?? changed(last.module, text, file)
      const module = known ?? this.#transformWhole(file, text, last.module)
      if (module) this.ahead.set(file, module)
    } catch {
      // The build tells what is wrong with it.
    }
  }

  #transformWhole(file: string, text: string, before: Module): Module | undefined {
    const path = join(this.root, file)
    const tree = new SourceTree(text, path)
    return stampSource(tree) === undefined ? transform(tree, file, path, { before }) : undefined
  }

  #settings(): esbuild.BuildOptions {
    return {
      absWorkingDir: this.root,
      entryPoints: [join(this.root, this.entry)],
      bundle: true,
      write: false,
      format: "cjs",
      platform: "browser",
      target: "chrome130",
      jsx: "preserve",
      // Each change sends all of it from process to process, where it is parsed anew.
      minifyWhitespace: true,
      logLevel: "silent",
      external: EXTERNAL,
      tsconfigRaw: { compilerOptions: this.aliases },
      loader: {
        ".png": "dataurl",
        ".jpg": "dataurl",
        ".svg": "text",
        ".txt": "text",
        ".glsl": "text",
        ".wgsl": "text",
      },
      plugins: [{ name: "pelmor-source", setup: (build) => this.#hook(build) }],
    }
  }

  #hook({ onLoad }: esbuild.PluginBuild): void {
    onLoad({ filter: /.*/, namespace: "file" }, ({ path }) => {
      try {
        return this.#load(path)
      } catch (error) {
        return { errors: [{ text: (error as Error).message }] }
      }
    })
  }

  /** What a source becomes; nothing for a file that the bundler reads by itself. */
  #load(path: string): esbuild.OnLoadResult | undefined {
    const isSource = SOURCE_FILE.test(path)
    const file = this.#fileAt(path)
    requireOrdinary(path, isSource && file !== undefined)
    if (file !== undefined) {
      if (isSource) return { contents: this.#script(path, file), loader: "js" }
      this.#bundle.digests[file] = sha1(readFileSync(path))
      return undefined
    }
    if (!isWithinReach(path, { root: this.root, workspace: this.#workspace })) throw new Error(outOfReach(path))
    // Nobody edits packages, and some have thousands of files.
    if (isInPackage(path)) return undefined
    const bytes = readFileSync(path)
    this.#bundle.digests[path] = sha1(bytes)
    if (isSource && hasElements(bytes.toString(), path)) throw new Error(elementsOutside(path))
    return undefined
  }

  /** A file of the project itself, relative to its folder; nothing for packages and what lies elsewhere. */
  #fileAt(path: string): string | undefined {
    const file = relative(this.root, path)
    return isBelow(this.root, path) && !isInPackage(sep + file) ? file.replaceAll(sep, "/") : undefined
  }

  #script(path: string, file: string): string {
    const { files, digests, controls, view } = this.#bundle
    files.push(file)
    const bytes = readFileSync(path)
    const text = bytes.toString("utf8")
    const digest = sha1(text)
    digests[file] = digest
    // Text in another encoding would lose its letters if it were written back.
    const stamps = this.#stamp && isUtf8(bytes)
    const last = this.known.get(file)
    const known = last && (last.wasStamped || !stamps) ? last : undefined
    const { module } = known?.digest === digest ? known : this.#compile(path, file, text, stamps, known)
    controls.push(...module.controls)
    Object.assign(view, module.views)
    return module.code
  }

  /** `last` is what the file was before; nothing where it may lack ids that it gets now. */
  #compile(path: string, file: string, text: string, stamps: boolean, last?: KnownModule): KnownModule {
    const ahead = this.ahead.get(file)
    this.ahead.delete(file)
    const known = last && (ahead?.source === text ? ahead : changed(last.module, text, file))
    const module = known ?? this.#transform(path, file, text, stamps)
    const made = { digest: sha1(module.source), wasStamped: stamps, module }
    this.known.set(file, made)
    return made
  }

  #transform(path: string, file: string, text: string, stamps: boolean): Module {
    const written = new SourceTree(text, path)
    const stamped = stamps && STAMPED_FILE.test(file) ? stampSource(written) : undefined
    if (stamped !== undefined) this.#bundle.stamped.push({ file, text: stamped, before: text })
    const tree = stamped === undefined ? written : new SourceTree(stamped, path)
    return transform(tree, file, path, { before: this.known.get(file)?.module, isWhole: this.#isWhole })
  }
}

/** What a module becomes with this text in place of its own, where that takes no look at the whole of it. */
function changed(module: Module, text: string, file: string): Module | undefined {
  if (module.source === text) return module
  return changeNumbers(module, text) ?? changeSiblings(module, text, file) ?? changeNumbersAround(module, text, file)
}

function hasElements(text: string, path: string): boolean {
  if (!/<\/|\/>/.test(text)) return false
  try {
    return new SourceTree(text, path).elements.length > 0
  } catch {
    // The bundler says what is wrong with it.
    return false
  }
}

const outOfReach = (path: string) =>
  `${path} lies outside the project. A project imports its own files, packages, and what its workspace's folder shares, but no hidden files nor those of other projects: copy what it needs into the project`

const elementsOutside = (path: string) =>
  `${path} lies outside the project and has elements in it, which could not be edited from here. Share data and functions from there, and write the elements in the project`

/** Anything else means that the bundler's own process has ended. */
function isBuildFailure(error: unknown): error is esbuild.BuildFailure {
  return Array.isArray((error as esbuild.BuildFailure).errors)
}

function emptyBundle(): Bundle {
  return { lacksFile: false, files: [], digests: {}, controls: [], view: {}, warnings: [], stamped: [] }
}
