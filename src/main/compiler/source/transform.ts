import type { types as t } from "@babel/core"
import type { EncodedSourceMap } from "@jridgewell/trace-mapping"
import type { InspectControl } from "../../../shared/source/inspect-control"
import type { SourceTree } from "../../edit/source/tree"
import { sha1 } from "../../files/content/sums"
import { type Origin, transformApart, transformElements } from "./element-transform"
import { inspectPlugin } from "./inspect-pass"
import { type ElementViews, markElements } from "./mark-elements"
import type { PassState } from "./pass-state"
import { type FileValues, forBundler, type Script, scriptsIn } from "./script"
import { sourcePlugin } from "./source-pass"
import { ANY_CODE, boundIn, takeValues } from "./take-values"
import { Values } from "./values"

/** What a source file becomes. */
export interface Module {
  /** What the bundler gets, with marks in the places of values. */
  code: string
  values: FileValues
  script: Script
  controls: InspectControl[]
  views: ElementViews
  source: string
  /** All ids that the source writes out, with how many elements have each. */
  ids: ReadonlyMap<string, number>
  /** From the code back to the source. It holds only where no element was compiled apart. */
  map: EncodedSourceMap
}

interface Options {
  /** What the file became before. */
  before?: Module
  /** Whether no element is compiled apart from the others. */
  isWhole?: boolean
}

/** Turns typed element source into plain script. `path` is where it lies, for messages. Uses up the tree. */
export function transform(tree: SourceTree, file: string, path: string, { before, isWhole }: Options = {}): Module {
  const name = sha1(file).slice(0, 12)
  const origin = { text: tree.text, path }
  const views: ElementViews = {}
  const fault = markElements(tree, file, views)
  const values = new Values(tree.text, name)
  if (!fault) compileApart(takeValues(tree, values, isWhole ? ANY_CODE : boundIn(tree.text)), origin, before?.script)
  values.close()
  const { script } = values
  const own = { views, source: tree.text, ids: tree.idCounts() }
  if (!fault && before?.script.shape === script.shape) {
    script.code = before.script.code
    return withScript({ ...before, ...own }, script)
  }
  const controls: InspectControl[] = []
  const state: PassState = { file, tree, controls, fault }
  const { code, map } = transformElements(tree.ast, origin, [sourcePlugin(state), inspectPlugin(state)])
  script.code = code
  return withScript({ ...own, controls, map: map as EncodedSourceMap, values: { file: name, codes: [] } }, script)
}

/** A module with another script in the place of its own. */
export function withScript(module: Omit<Module, "code" | "script">, script: Script): Module {
  return { ...module, script, ...forBundler(script, module.values.file) }
}

/** Compiles elements that are scripts of their own. Those that are written alike are the same code. */
export function compileApart(apart: ReadonlyMap<t.JSXElement, Values>, origin: Origin, before?: Script): void {
  const codes = new Map(before && scriptsIn(before).map(({ shape, code }) => [shape, code]))
  const unknown = new Map<string, t.JSXElement>()
  for (const [node, values] of apart) {
    values.close(node.start!, node.end!)
    const { shape } = values.script
    if (!codes.has(shape)) unknown.set(shape, node)
  }
  const made = transformApart([...unknown.values()], origin)
  for (const [i, shape] of [...unknown.keys()].entries()) codes.set(shape, made[i]!)
  for (const { script } of apart.values()) script.code = codes.get(script.shape)!
}
