import type { SceneNode } from "../../../runtime/scene/node"
import { areLooped } from "../../../shared/source/address"

/**
 * Whether the source writes a keyed element once for all that a loop renders. One that a component draws where it is used
 * by itself has a key, too, but is an element of its own.
 */
export function isLooped({ keyed, props, uses }: SceneNode): boolean {
  return keyed && (props.__loop !== undefined || uses === undefined || areLooped(uses))
}

/** Whether a loop says when it plays. One with a computed id outside of loops can have times of its own. */
export function isTimedByLoop({ keyed, props, uses }: SceneNode): boolean {
  return keyed && (props.__loop !== undefined || areLooped(uses ?? ""))
}

/** What the source has once for all that it draws in a parent: the element itself, a loop, or the use of a component. */
export function writtenAs(node: SceneNode, parent: SceneNode): unknown {
  return node.uses === parent.uses ? (node.props.__loop ?? node) : node.uses
}
