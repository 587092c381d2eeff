import type { SceneNode } from "../../../../runtime/scene/node"
import type { World } from "../../../../runtime/scene/world"
import { groupBy } from "../../../../shared/group-by"
import { idOf, keyIn, splitDrawn, unnumbered } from "../../../../shared/source/address"

type Successors = Map<string | undefined, string | undefined>

/**
 * Leads from an address in the last build to where its element is in the next one; to nothing where that can't be told.
 * What a component draws is named by the place of its use, as in "Title 2 in intro": with another title before it, that
 * is the name of its neighbour. Elements with computed ids are numbered in their file.
 */
export function successorsOf(last: World, next: World): (source: string) => string | undefined {
  const known = new Map<string, Successors>()
  const renumbered = numbersIn(next.root)
  return (source) => {
    if (keyIn(idOf(source)) !== undefined) return renumbered(source)
    const { written, uses } = splitDrawn(source)
    const [were, are] = [last.drawnBy(written), next.drawnBy(written)]
    // Where none has come or gone, what looks otherwise was only changed.
    if (!uses || were.length === are.length) return source
    const successors = known.get(written) ?? matched(were, are)
    known.set(written, successors)
    return successors.has(source) ? successors.get(source) : source
  }
}

/** Leads from an element with a computed id to its address under this node, whatever number it had. */
export function numbersIn(root: SceneNode): (source: string) => string {
  let keyed: Map<string, string[]> | undefined
  return (source) => {
    if (keyIn(idOf(source)) === undefined) return source
    keyed ??= groupBy(
      [...root.walk()].flatMap((node) => (node.keyed && node.source !== undefined ? node.source : [])),
      unnumbered,
    )
    const [only, ...others] = keyed.get(unnumbered(source)) ?? []
    return others.length === 0 ? (only ?? source) : source
  }
}

/** What somebody is dragging is told by its words alone. */
function matched(were: readonly SceneNode[], are: readonly SceneNode[]): Successors {
  const successors: Successors = new Map(were.map(({ source }) => [source, undefined]))
  const taken = new Set<SceneNode>()
  for (const types of [["string", "number", "boolean"], ["string"]]) {
    const looksOf = (node: SceneNode) => looks(node, types)
    const free = groupBy(
      are.filter((node) => !taken.has(node)),
      looksOf,
    )
    for (const node of were.filter(({ source }) => successors.get(source) === undefined)) {
      const alike = free.get(looksOf(node)) ?? []
      if (types.length === 1 && alike.length !== 1) continue
      const successor = alike.shift()
      if (successor) taken.add(successor)
      successors.set(node.source, successor?.source)
    }
  }
  return successors
}

function looks(node: SceneNode, types: readonly string[]): string {
  const props = Object.entries(node.props).filter(
    ([name, value]) => !name.startsWith("__") && types.includes(typeof value),
  )
  return JSON.stringify([props, node.textContent()])
}
