// One element of the source can be drawn in several places that no address tells apart, as by a function that is called
// more than once. An edit of it would change them all, whichever of them the hand is on.

import { placeOf, type SceneNode } from "../../../../runtime/scene/node"
import type { World } from "../../../../runtime/scene/world"
import { areLooped, idOf, keyIn } from "../../../../shared/source/address"
import type { Address, Edit } from "../../../../shared/source/edits"
import { keyAt } from "../../../../shared/source/keyed"
import { displayName } from "../../elements/names"
import type { PreviewMount } from "../picture/picture"

/** Says why a batch can't do what was meant with one element alone; nothing when it can. */
export function sharedRefusal(edits: readonly Edit[], world: World | undefined): string | undefined {
  for (const address of world ? edits.flatMap(changedBy) : []) {
    const node = world!.bySource(address)
    const drawn = node ? world!.drawnAlike(node) : []
    // Of loops the source itself tells.
    const isOfLoop = node?.props.__loop !== undefined || (node?.keyed && areLooped(node.uses ?? ""))
    if (drawn.length > 1 && !isOfLoop) return sentence(drawn)
  }
  return undefined
}

/** The elements that an edit changes for all who draw them. What has a key has props and words of its own. */
function changedBy(edit: Edit): Address[] {
  switch (edit.kind) {
    case "variable":
    case "unroll":
      return []
    case "wrap":
      return edit.sources
    case "insert":
      return [edit.before ?? edit.after ?? edit.parent]
    case "move":
      return edit.mayStay ? [] : [edit.source, edit.before ?? edit.after ?? edit.parent]
    case "set":
      return keyIn(idOf(edit.source)) !== undefined && edit.text === undefined ? [] : [edit.source]
    default:
      return [edit.source]
  }
}

/**
 * Says which element is meant where others of its file have the same key: two loops over one list, a group and its box. What
 * overrides say already of one that a component draws is changed there, as they win over the source.
 */
export function withPlaces(edits: readonly Edit[], mount: PreviewMount | null): Edit[] {
  return edits.flatMap((edit): Edit | Edit[] => {
    const node = edit.kind === "set" ? mount?.world.bySource(edit.source) : undefined
    const place = node && placeOf(node)
    if (!mount || edit.kind !== "set" || !node?.file || !node.id || place === undefined) return edit
    const own = mount.overrides[node.file]?.[keyAt(node.id, place)]
    if (node.keyed) return own !== undefined || isKeyShared(node, mount.world) ? { ...edit, place } : edit
    const [kept, written] = [true, false].map((isKept) =>
      Object.entries(edit.props ?? {}).filter(([name]) => (own !== undefined && name in own) === isKept),
    )
    if (kept!.length === 0) return edit
    const beside = { kind: "set" as const, source: edit.source, props: Object.fromEntries(kept!), keyed: true, place }
    const isMore = written!.length > 0 || edit.text !== undefined
    return isMore ? [beside, { ...edit, props: Object.fromEntries(written!) }] : [beside]
  })
}

/**
 * Whether overrides tell keyed elements apart by their places among each other. They would go to the wrong ones if these
 * passed each other.
 */
export function arePlacesNamed({ world, overrides }: PreviewMount): boolean {
  if (Object.values(overrides).some((keys) => Object.keys(keys).some((key) => key.endsWith(")")))) return true
  const elements = new Map<string, unknown>()
  for (const { keyed, id, file, props } of world.root.walk()) {
    const key = keyed && `${file}:${id}`
    if (!key) continue
    if (elements.has(key) && elements.get(key) !== props.__source) return true
    elements.set(key, props.__source)
  }
  return false
}

function isKeyShared({ id, file, props }: SceneNode, world: World): boolean {
  for (const other of world.root.walk()) {
    if (other.keyed && other.id === id && other.file === file && other.props.__source !== props.__source) return true
  }
  return false
}

const sentence = (drawn: readonly SceneNode[]) =>
  `"${displayName(drawn[0]!)}" is drawn ${drawn.length} times by the same code, so this would change all of them. ` +
  "To change one alone, write id={props.id} on it in its component, and give each use of that an id."
