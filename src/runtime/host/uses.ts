// Which use of a component draws an element: one that is written once can be drawn in many places, and people change it
// in one of them.

import { getOwner, createComponent as runComponent } from "solid-js"
import { USE_PROP } from "../../shared/source/tags"
import type { SceneNode } from "../scene/node"

/** What all that is drawn inside finds in its context: the uses around it, outermost first, one a line. */
const USES = Symbol("uses")

/** Runs a component. What it draws, now or later, knows the element that uses it. */
export const createComponent: typeof runComponent = (component, props) => {
  const use = (props as Record<string, unknown> | undefined)?.[USE_PROP]
  const owner = getOwner()
  if (typeof use !== "string" || !owner) return runComponent(component, props)
  // No component is given what it was not given in the source.
  Reflect.deleteProperty(props, USE_PROP)
  const { context } = owner
  const around = context?.[USES]
  owner.context = { ...context, [USES]: around === undefined ? use : `${around}\n${use}` }
  try {
    return runComponent(component, props)
  } finally {
    owner.context = context
  }
}

/** Notes on a new node by which uses it is drawn. */
export function drawnNow<Node extends SceneNode>(node: Node): Node {
  const uses = getOwner()?.context?.[USES]
  if (uses !== undefined) node.props[USE_PROP] = uses
  return node
}

/** What stands in an element is mostly drawn by the same uses, and one note is enough for all. */
export function withoutRepeatedUse({ props, parent }: SceneNode): void {
  if (props[USE_PROP] !== undefined && props[USE_PROP] === parent?.uses) delete props[USE_PROP]
}
