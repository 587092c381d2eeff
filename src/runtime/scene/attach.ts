// How nodes come into a tree and leave it, for whoever builds one: the realm from its project, the host from patches.

import type { NodeWorld, SceneNode } from "./node"

/** Takes the node from its parent. It keeps its world until it has a new place or `settle` says otherwise. */
export function detach(node: SceneNode): void {
  const { parent } = node
  if (!parent) return
  const at = parent.children.indexOf(node)
  if (at >= 0) parent.children.splice(at, 1)
  parent.world?.touched?.add(parent)
  node.parent = undefined
}

/** Puts the node and all below it into a world, or out of every world. Stops where a branch is there already. */
export function settle(node: SceneNode, world: NodeWorld | undefined): void {
  const ahead = [node]
  for (let next = ahead.pop(); next; next = ahead.pop()) {
    if (next.world === world) continue
    next.world?.touched?.add(next)
    next.world = world
    for (let i = next.children.length - 1; i >= 0; i--) ahead.push(next.children[i]!)
  }
}
