import { transformFromAstSync, traverse } from "@babel/core"
import typescript from "@babel/preset-typescript"
import type { EncodedSourceMap } from "@jridgewell/trace-mapping"
import solid from "babel-preset-solid"
import type { InspectControl } from "../../../shared/source/inspect-control"
import { HOST_MODULES } from "../../../shared/source/tags"
import type { SourceTree } from "../../edit/source/tree"
import { freeNamesPlugin } from "./free-names"
import { hostImportPlugin } from "./host-import"
import type { WrittenInert, WrittenProps } from "./inerts"
import { inspectPlugin } from "./inspect-pass"
import { type ElementViews, type Fault, markElements } from "./mark-elements"
import { sourcePlugin } from "./source-pass"
import { takeValues } from "./take-values"
import { type FileValues, Values } from "./values"

/** What a source file becomes. */
export interface Module {
  /** With marks in the places of its values. */
  code: string
  values: FileValues
  controls: InspectControl[]
  views: ElementViews
  source: string
  /** The source without its values. */
  shape: string
  /** The siblings in the source that never change, by the position of their code. */
  inerts: ReadonlyMap<number, readonly WrittenInert[]>
  /** The props that the source writes out for other elements, by the position of their code. */
  props: ReadonlyMap<number, WrittenProps>
  /** All ids that the source writes out. */
  ids: ReadonlySet<string>
  /** From the code back to the source. */
  map: EncodedSourceMap
}

/** One source file on its way through the passes. */
export interface PassState {
  /** Relative to the project, with "/" between folders: the first half of every address. */
  file: string
  tree: SourceTree
  controls: InspectControl[]
  fault: Fault | undefined
}

// A project's own configuration of the transpiler names plugins: code that would run here. None is read.
const NO_CONFIGURATION = { configFile: false, babelrc: false, browserslistConfigFile: false } as const

const PRESETS = [
  [solid, { generate: "universal", moduleName: HOST_MODULES[0], builtIns: [] }],
  // Other imports stay, used or not: the compiler looks at one file at a time and can't tell types from values.
  [typescript, { onlyRemoveTypeImports: true, allExtensions: true, isTSX: true }],
]

/**
 * Turns typed element source into plain script, with what it became `before` at hand. `path` is where it lies, for
 * messages. Uses up the tree.
 */
export function transform(tree: SourceTree, file: string, path: string, before?: Module): Module {
  const values = new Values(tree.text, file)
  const views: ElementViews = {}
  const fault = markElements(tree, file, views)
  if (!fault) takeValues(tree, values)
  const shape = values.shape()
  const own = {
    values: { file: values.file, codes: values.codes },
    views,
    source: tree.text,
    inerts: values.inerts,
    props: values.props,
    ids: tree.ids(),
  }
  if (!fault && before?.shape === shape) return { ...before, ...own }

  const controls: InspectControl[] = []
  const state: PassState = { file, tree, controls, fault }
  const result = transformFromAstSync(tree.ast, tree.text, {
    ...NO_CONFIGURATION,
    filename: path,
    cloneInputAst: false,
    highlightCode: false,
    // Each change sends the code of all files to the bundler.
    compact: true,
    sourceMaps: true,
    plugins: [freeNamesPlugin, sourcePlugin(state), inspectPlugin(state), hostImportPlugin],
    presets: PRESETS,
  })
  // It would hold the whole tree until all memory is looked through.
  traverse.cache.clear()
  return { ...own, code: result!.code!, controls, shape, map: result!.map as EncodedSourceMap }
}
