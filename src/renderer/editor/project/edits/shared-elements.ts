// One element of the source can be drawn in several places: by a component that is used more than once, or by a constant.
// An edit of it would change them all, whichever of them the hand is on.

import type { SceneNode } from "../../../../runtime/scene/node"
import type { World } from "../../../../runtime/scene/world"
import type { Address, Edit } from "../../../../shared/source/edits"
import { displayName } from "../../elements/names"

/** Says why a batch can't do what was meant with one element alone; nothing when it can. */
export function sharedRefusal(edits: readonly Edit[], world: World | undefined): string | undefined {
  for (const address of world ? edits.flatMap(changedBy) : []) {
    const drawn = world!.allWrittenAt(address)
    // Of loops the source itself tells.
    if (drawn.length > 1 && !drawn[0]!.props.__loop) return sentence(drawn)
  }
  return undefined
}

/** The elements that an edit changes for all who draw them. What has a key has props of its own. */
function changedBy(edit: Edit): Address[] {
  switch (edit.kind) {
    case "variable":
    case "unroll":
      return []
    case "wrap":
      return edit.sources.map(written)
    case "insert":
      return [written(edit.before ?? edit.after ?? edit.parent)]
    case "move":
      return [edit.source, edit.before ?? edit.after ?? edit.parent].map(written)
    case "set":
      return [edit.text === undefined ? edit.source : written(edit.source)]
    default:
      return [written(edit.source)]
  }
}

const written = (address: Address) => address.replace(/#.*$/s, "")

const sentence = (drawn: readonly SceneNode[]) =>
  `"${displayName(drawn[0]!)}" is drawn ${drawn.length} times by the same code, so this would change all of them. ` +
  "To change one alone, write id={props.id} on it in its component, and give each use of that an id."
