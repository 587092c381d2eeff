// Which element a press means: people work on a group as a whole until they have gone into it.

import type { SceneNode } from "../../../../runtime/scene/node"

/** The element and what it stands in, outermost first. Sequences only put their clips one after the other. */
export function chainOf(leaf: SceneNode): SceneNode[] {
  const chain: SceneNode[] = []
  for (let at: SceneNode | undefined = leaf; at && at.tag !== "scene" && at.tag !== "stage"; at = at.parent) {
    if (at.tag !== "sequence") chain.unshift(at)
  }
  return chain
}

/** The element of the chain that a press selects: on the level of what is selected already, as deep as that goes. */
export function levelOf(chain: readonly SceneNode[], selected: readonly SceneNode[]): SceneNode | undefined {
  const depths = selected.map((node) => chain.findIndex((each) => each === node || each.parent === node.parent))
  return chain[Math.max(0, ...depths)]
}

/** What a double click goes into: one level deeper than what is selected. Nothing where it has come to the element. */
export function deeper(chain: readonly SceneNode[], isSelected: (node: SceneNode) => boolean): SceneNode | undefined {
  const at = chain.findIndex(isSelected)
  return at >= 0 ? chain[at + 1] : undefined
}
