// What an edit of several clips leaves alone: those on locked lanes, and the renders of a loop.

import type { SceneNode } from "../../../../runtime/scene/node"
import type { Address } from "../../../../shared/source/edits"

/** The nodes that an edit may change, and how many a lock holds. */
export function splitLocked<Each>(nodes: readonly Each[], isLocked: (node: Each) => boolean) {
  const free = nodes.filter((node) => !isLocked(node))
  return { free, held: nodes.length - free.length }
}

/** The nodes that can change by themselves, and how many share their element with other renders of its loop. */
export function splitClones(nodes: readonly SceneNode[], keys: ReadonlyMap<SceneNode, string> = new Map()) {
  const loose = nodes.filter((node) => !keys.has(node) || keys.get(node) === node.source)
  return { loose, cloned: nodes.length - loose.length }
}

/** Whether the source refused the element's edit. `skipped` is what the batch's result says. */
export function wasSkipped(skipped: readonly string[], source: Address): boolean {
  return skipped.some((entry) => entry === source || entry.startsWith(`${source} `))
}
