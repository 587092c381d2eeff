import { type PluginItem, types as t, transformFromAstSync, traverse } from "@babel/core"
import typescript from "@babel/preset-typescript"
import solid from "babel-preset-solid"
import { HOST_MODULES } from "../../../shared/source/tags"
import { freeNamesPlugin } from "./free-names"
import { hostImportPlugin } from "./host-import"

// A project's own configuration of the transpiler names plugins: code that would run here. None is read.
const NO_CONFIGURATION = { configFile: false, babelrc: false, browserslistConfigFile: false } as const

const PRESETS = [
  [solid, { generate: "universal", moduleName: HOST_MODULES[0], builtIns: [] }],
  // Other imports stay, used or not: the compiler looks at one file at a time and can't tell types from values.
  [typescript, { onlyRemoveTypeImports: true, allExtensions: true, isTSX: true }],
]

/** Where the code comes from, for messages. */
export interface Origin {
  text: string
  path: string
}

/** Turns elements and types into plain script. Uses up the tree. */
export function transformElements(ast: t.File, { text, path }: Origin, plugins: PluginItem[] = []) {
  const result = transformFromAstSync(ast, text, {
    ...NO_CONFIGURATION,
    filename: path,
    cloneInputAst: false,
    highlightCode: false,
    // Each change sends the code of all files to the bundler.
    compact: true,
    sourceMaps: true,
    plugins: [freeNamesPlugin, ...plugins, hostImportPlugin],
    presets: PRESETS,
  })
  // It would hold the whole tree until all memory is looked through.
  traverse.cache.clear()
  return { code: result!.code!, map: result!.map }
}

/** What elements that are compiled apart call of the host module. */
const CALLS = ["createElement", "createTextNode", "effect", "insert", "insertNode", "memo", "setProp"]

/** Stands before the code of a source that has such elements. */
export const CALLS_OF_SCRIPTS = `const{${CALLS.map((name) => `${name}:_own$${name}`).join()}}=require("${HOST_MODULES[0]}");`

/** Compiles elements apart from all that stands around them, each to an expression. */
export function transformApart(elements: readonly t.JSXElement[], origin: Origin): string[] {
  if (elements.length === 0) return []
  const next = t.expressionStatement(t.identifier(NEXT))
  const statements = elements.flatMap((element) => [next, t.expressionStatement(element)])
  const { code } = transformElements(t.file(t.program(statements, [], "module")), origin)
  const [_imports, ...codes] = code.split(`${NEXT};`)
  return codes.map((code) => withOwnNames(code.replace(/;$/, "")))
}

const NEXT = "$next_element"

/**
 * The code of an element is the same whichever others were compiled with it, so the names in it are counted anew. What it
 * calls bears other names than in the code around it.
 */
function withOwnNames(code: string): string {
  const names = new Map<string, string>()
  const counts = new Map<string, number>()
  return code.replace(/\b_(\w*)\$(\w*)/g, (name, base: string, rest: string) => {
    if (base === "") return `_own$${rest}`
    const known = names.get(name)
    if (known) return known
    const count = (counts.get(base) ?? 0) + 1
    counts.set(base, count)
    const own = `_${base}$${count === 1 ? "" : count}`
    names.set(name, own)
    return own
  })
}
