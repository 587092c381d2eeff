// Elements that never change are made from one text, and cross to the host as that: most of a long film is this.

import { type Inert, USE_PROP } from "../../shared/source/tags"
import { SceneNode } from "./node"
import { unescapeText } from "./unescape-text"

/** What was made from one text. */
interface Together {
  json: string
  /** The outermost elements; their uids and those of all in them follow one another, as the text has them. */
  nodes: readonly SceneNode[]
  /** What the text says of each. */
  records: readonly Inert[]
}

/** All nodes of a text in its order, and what draws them: that isn't in the text. */
interface Taken extends Together {
  all: readonly SceneNode[]
  uses: unknown
}

/** Elements that nobody has asked for yet, by the outermost ones. */
const fresh = new WeakMap<SceneNode, Together>()

/**
 * The text that an element was made from with others. Once only, and not if anybody has changed any of them: then they
 * are elements like all others.
 */
export function takeTogether(node: SceneNode): Taken | undefined {
  const together = fresh.get(node)
  if (!together) return undefined
  for (const each of together.nodes) fresh.delete(each)
  const uses = together.nodes[0]!.props[USE_PROP]
  const all = asMade(together, uses)
  return all && { ...together, all, uses }
}

type See = (node: SceneNode) => void

/** The elements of a text, and the words between them. `see` gets all nodes in the order of the text. */
export function makeTogether(json: string, see: See): (SceneNode | string)[] {
  const all = JSON.parse(json) as (Inert | string)[]
  const made = all.map((each) => (typeof each === "string" ? each : makeInert(each, see)))
  const nodes = made.filter((each) => typeof each !== "string")
  const together = { json, nodes, records: all.filter((each) => typeof each !== "string") }
  for (const node of nodes) fresh.set(node, together)
  return made
}

/** Nobody has seen the element yet, so nobody is told of what it gets. */
export function makeInert(inert: Inert | string, see: See): SceneNode {
  const [tag, props, inside = []]: Inert = typeof inert === "string" ? ["#text", []] : inert
  const node = new SceneNode(tag)
  if (typeof inert === "string") node.text = unescapeText(inert)
  see(node)
  for (let i = 0; i < props.length; i += 2) node.props[props[i] as string] = props[i + 1]
  for (const each of inside) {
    const child = makeInert(each, see)
    child.parent = node
    node.children.push(child)
  }
  return node
}

function asMade({ nodes, records }: Together, uses: unknown): SceneNode[] | undefined {
  const all: SceneNode[] = []
  const first = nodes[0]!.uid
  const isAsMade = (node: SceneNode, inert: Inert | string, noted = 0): boolean => {
    if (node.uid !== first + all.length) return false
    all.push(node)
    if (typeof inert === "string") return node.isText && node.text === unescapeText(inert)
    const [, props, inside = []] = inert
    if (node.children.length !== inside.length) return false
    let left = props.length / 2 + noted
    for (const _ in node.props) left--
    if (left !== 0) return false
    for (let i = 0; i < props.length; i += 2) if (node.props[props[i] as string] !== props[i + 1]) return false
    return inside.every((each, i) => isAsMade(node.children[i]!, each))
  }
  const noted = uses === undefined ? 0 : 1
  const isWhole = records.every((inert, i) => {
    return nodes[i]!.props[USE_PROP] === uses && isAsMade(nodes[i]!, inert, noted)
  })
  return isWhole ? all : undefined
}
