// Where a new clip goes among the children of its scene, which says what paints over it.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Address } from "../../../../shared/source/edits"
import { overlaps, stackLanes } from "../derive/stack-lanes"
import type { Stacked } from "../tracks"

/** Beside which child of the scene. Without one the clip goes last, on top of the picture. */
export interface Spot {
  before?: Address
  after?: Address
}

/** Over everything up to that lane, and under what lies higher. */
export function stackSpot(stack: readonly Stacked[], lane: number, span: { start: number; end: number }): Spot {
  const met = stack.filter((each) => each.source !== undefined && overlaps(each, span))
  const below = met.findLast((each) => each.lane <= lane)
  if (below) return { after: below.source }
  return met[0] ? { before: met[0].source } : {}
}

/** The lanes that new clips come to lie on, one behind the other at that spot: where something is in their way, higher ones. */
export function lanesOfNew(
  stack: readonly Stacked[],
  { before, after }: Spot,
  spans: readonly { start: number; end: number }[],
  wanted?: number,
): number[] {
  const beside = stack.findIndex(({ source }) => source !== undefined && source === (before ?? after))
  const at = beside === -1 ? stack.length : beside + (after === undefined ? 0 : 1)
  const own = spans.map((span, i) => ({ ...span, key: `new ${i}` }))
  const hints = new Map(stack.map(({ key, lane }) => [key, lane]))
  const lanes = stackLanes(stack.toSpliced(at, 0, ...own.map((clip) => ({ ...clip, lane: 0 }))), (key) =>
    key.startsWith("new ") ? wanted : hints.get(key),
  )
  return lanes.slice(at, at + own.length).map(({ lane }) => lane)
}

/** Copies that are placed one by one keep their order: each goes over the one before it. */
export function stackedAfter(last: Address | undefined, spot: Spot): Spot {
  return last === undefined ? spot : { after: last }
}

/** The nodes as their document paints them, whatever order they were picked in. */
export function inPaintOrder(nodes: readonly SceneNode[]): SceneNode[] {
  const paths = new Map(nodes.map((node) => [node, pathTo(node)]))
  return nodes.toSorted((a, b) => comparePaths(paths.get(a)!, paths.get(b)!))
}

/** The node's place among its siblings, behind that of all it stands in. */
function pathTo(node: SceneNode): number[] {
  if (node instanceof CutPart) return [...pathTo(node.cut), node.index]
  return node.parent ? [...pathTo(node.parent), node.parent.children.indexOf(node)] : []
}

function comparePaths(a: readonly number[], b: readonly number[]): number {
  const fork = a.findIndex((index, depth) => index !== b[depth])
  // What holds another node comes before it.
  return fork === -1 || fork >= b.length ? a.length - b.length : a[fork]! - b[fork]!
}
