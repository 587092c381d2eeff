import { isUtf8 } from "node:buffer"
import { readFileSync } from "node:fs"
import { isAbsolute, join, relative, sep } from "node:path"
import * as esbuild from "esbuild"
import type { InspectControl } from "../../shared/source/inspect-control"
import { HOST_MODULES } from "../../shared/source/tags"
import { SourceTree } from "../edit/source/tree"
import { sha1 } from "../files/content"
import { serial } from "../files/serial"
import { errorText } from "./error-text"
import type { ElementViews } from "./source/mark-elements"
import { stampSource } from "./source/stamp"
import { type Module, transform } from "./source/transform"

/** The modules that bundles import and never contain: the realm provides them. */
export const EXTERNAL = ["solid-js", "solid-js/*", ...HOST_MODULES]

const SOURCE_FILE = /\.[jt]sx?$/
const STAMPED_FILE = /\.[jt]sx$/

/** So many projects stay ready to be bundled again. */
const READY_PROJECTS = 4

export interface BundleJob {
  /** The project folder, with links resolved. */
  root: string
  entry: string
  stamp: boolean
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
  /** The project's source files in the order in which they were read, relative to its folder. */
  files: string[]
  /** The SHA-1 of every project file that was read. */
  digests: Record<string, string>
  controls: InspectControl[]
  view: ElementViews
  warnings: string[]
  stamped: StampedFile[]
}

const projects = new Map<string, ProjectBundler>()

export function bundle({ root, entry, stamp }: BundleJob): Promise<Bundle> {
  const key = join(root, entry)
  const project = projects.get(key) ?? new ProjectBundler(root, entry)
  projects.delete(key)
  projects.set(key, project)
  for (const [unused, { context }] of [...projects].slice(0, -READY_PROJECTS)) {
    projects.delete(unused)
    void serial(unused, async () => (await context)?.dispose())
  }
  return serial(key, () => project.bundle(stamp))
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
  readonly #known = new Map<string, KnownModule>()
  #stamp = true
  #bundle = emptyBundle()

  constructor(
    readonly root: string,
    readonly entry: string,
  ) {}

  async bundle(stamp: boolean): Promise<Bundle> {
    this.#stamp = stamp
    this.#bundle = emptyBundle()
    const made = this.#bundle
    try {
      this.context ??= esbuild.context(this.#settings())
      const { outputFiles, warnings } = await (await this.context).rebuild()
      made.code = outputFiles![0]!.text
      made.warnings = warnings.map(({ text }) => text)
      for (const file of this.#known.keys()) if (!Object.hasOwn(made.digests, file)) this.#known.delete(file)
    } catch (error) {
      if (!isBuildFailure(error)) throw error
      made.error = errorText(error, (file) => this.#known.get(file)?.module.map)
    }
    return made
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
    onLoad({ filter: SOURCE_FILE }, ({ path }) => {
      const file = this.#fileAt(path)
      if (file === undefined) return undefined
      try {
        return { contents: this.#script(path, file), loader: "js" }
      } catch (error) {
        return { errors: [{ text: (error as Error).message }] }
      }
    })
    // The bundler reads what is no source by itself.
    onLoad({ filter: /.*/, namespace: "file" }, ({ path }) => {
      const file = this.#fileAt(path)
      if (file !== undefined && !SOURCE_FILE.test(path)) this.#noteFile(path, file)
      return undefined
    })
  }

  /** A file of the project itself, relative to its folder; nothing for packages and what lies elsewhere. */
  #fileAt(path: string): string | undefined {
    const file = relative(this.root, path).replaceAll(sep, "/")
    return file.startsWith("..") || isAbsolute(file) || `/${file}`.includes("/node_modules/") ? undefined : file
  }

  #noteFile(path: string, file: string): void {
    try {
      this.#bundle.digests[file] = sha1(readFileSync(path))
    } catch {
      // The bundler says what is wrong with it.
    }
  }

  #script(path: string, file: string): string {
    const { files, digests, controls, view } = this.#bundle
    files.push(file)
    const bytes = readFileSync(path)
    const text = bytes.toString("utf8")
    const digest = sha1(text)
    digests[file] = digest
    const last = this.#known.get(file)
    const isKnown = last?.digest === digest && (last.wasStamped || !this.#stamp)
    const { module } = isKnown ? last : this.#compile(path, file, text, isUtf8(bytes), last?.module)
    controls.push(...module.controls)
    Object.assign(view, module.views)
    return module.code
  }

  #compile(path: string, file: string, text: string, isWhole: boolean, last: Module | undefined): KnownModule {
    const written = new SourceTree(text, path)
    // Text in another encoding would lose its letters if it were written back.
    const stamped = this.#stamp && isWhole && STAMPED_FILE.test(file) ? stampSource(written) : undefined
    if (stamped !== undefined) this.#bundle.stamped.push({ file, text: stamped, before: text })
    const tree = stamped === undefined ? written : new SourceTree(stamped, path)
    const known = { digest: sha1(tree.text), wasStamped: this.#stamp, module: transform(tree, file, path, last) }
    this.#known.set(file, known)
    return known
  }
}

/** Anything else means that the bundler's own process has ended. */
function isBuildFailure(error: unknown): error is esbuild.BuildFailure {
  return Array.isArray((error as esbuild.BuildFailure).errors)
}

function emptyBundle(): Bundle {
  return { files: [], digests: {}, controls: [], view: {}, warnings: [], stamped: [] }
}
