import type { SourceTree } from "../../edit/source/tree"
import type { FileVersions } from "../checkpoints/snapshot"

// What of a film a turn has changed: whether there is anything to review, and where a reviewer looks first.

const EDIT_FILE = /\.(tsx?|jsx?|mjs|cjs|json|ya?ml|css|srt|vtt|html?|glsl|wgsl)$/i
const SCENE_FILE = /\.[jt]sx$/i

/** Whether one of the files can change what a viewer sees or hears. */
export const isEdit = (files: readonly FileVersions[]) =>
  files.some((file) => EDIT_FILE.test(file.path) && !isPlan(file))

/** The app keeps there when and with which words a film goes out. */
function isPlan({ path, before, after }: FileVersions): boolean {
  if (path !== "package.json") return false
  try {
    const [was, is] = [before, after].map((text) => JSON.stringify({ ...JSON.parse(text ?? ""), pelmor: undefined }))
    return was === is
  } catch {
    return false
  }
}

/** A scene by its id, or a component by its name, with its source. */
interface Part {
  id: string
  isScene: boolean
  text: string
}

/** The ids of the scenes that a turn has changed, themselves or in a component that they use. `texts` are the project's. */
export async function editedScenes(
  files: readonly FileVersions[],
  texts: ReadonlyMap<string, string> = new Map(),
): Promise<string[]> {
  const changed = files.filter(({ path }) => SCENE_FILE.test(path))
  if (changed.length === 0) return []
  const partsIn = await partsReader()
  const edited = changed.flatMap(({ path, before, after }) => {
    const was = new Map(partsIn(path, before).map(({ id, text }) => [id, text]))
    return partsIn(path, after).filter(({ id, text }) => was.get(id) !== text)
  })
  const now = new Map([...texts, ...changed.map(({ path, after }) => [path, after ?? ""] as const)])
  const parts = [...now].flatMap(([path, text]) => (SCENE_FILE.test(path) ? partsIn(path, text) : []))
  // Grows while it is gone through: what uses a changed component has changed, too.
  const reached = new Set(edited.map(({ id }) => id))
  for (const name of reached) {
    const use = new RegExp(`<${name.replace(/\W/g, "\\$&")}[\\s/>]`)
    for (const { id, text } of parts) if (use.test(text)) reached.add(id)
  }
  return parts.filter(({ id, isScene }) => isScene && reached.has(id)).map(({ id }) => id)
}

/** Loaded with the first review: the parser behind it would hold up the app's start. */
async function partsReader() {
  const { SourceTree, literalId, tagOf } = await import("../../edit/source/tree")
  return (path: string, text: string | null): Part[] => {
    let tree: SourceTree
    try {
      tree = new SourceTree(text ?? "", path)
    } catch {
      return []
    }
    const part = (id: string, isScene: boolean, { start, end }: { start?: number | null; end?: number | null }) => ({
      ...{ id, isScene },
      text: tree.text.slice(start!, end!),
    })
    const scenes = tree.elements.flatMap((element) => {
      const id = tagOf(element) === "scene" ? literalId(element) : undefined
      return id === undefined ? [] : [part(id, true, element.node)]
    })
    const components = tree.ast.program.body.flatMap((statement) => {
      const declared = "declaration" in statement && statement.declaration ? statement.declaration : statement
      if (declared.type === "FunctionDeclaration") return declared.id ? [part(declared.id.name, false, declared)] : []
      if (declared.type !== "VariableDeclaration") return []
      return declared.declarations.flatMap((one) =>
        one.id.type === "Identifier" ? [part(one.id.name, false, one)] : [],
      )
    })
    return [...scenes, ...components.filter(({ id }) => /^[A-Z]/.test(id))]
  }
}
