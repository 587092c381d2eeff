// Copies of elements, made from their source text.

import { isCut, type Props, type SceneNode } from "../../../../runtime/scene/node"
import { clockAround, holdersOf, sceneTime } from "../../../../runtime/timing/scene-clock"
import { round } from "../../../../shared/numbers"
import { fileOf, pendingAddress } from "../../../../shared/source/address"
import type { Address, InsertEdit } from "../../../../shared/source/edits"
import type { ClipboardItem } from "../../elements/clipboard"
import { reIds } from "../../elements/element-ids"
import { copyName, unopened } from "../../elements/scene-copies"
import { rightOf } from "../../elements/scene-frame"
import { keyTime } from "../../lanes/keyframes/key-edits"
import type { Picture } from "../../project/picture/picture"

export interface Copied {
  node: SceneNode
  jsx: string
  /** A component draws it in several places. */
  isDrawn?: boolean
  /** What is said of it beside the source. */
  kept?: Props
}

/**
 * A copy right after each element. One of a scene stands to its right, and has a name to tell it by. The project goes on
 * opening with the scene that it did.
 */
export function planDuplicate(
  copied: readonly Copied[],
  timesOf: (node: SceneNode) => Props = () => ({}),
): (InsertEdit & { source: Address })[] {
  const { snippets, map } = reIds(copied.map(({ jsx }) => jsx))
  return copied.map(({ node, kept }, i) => ({
    kind: "insert",
    parent: node.parent!.source!,
    after: node.source!,
    jsx: node.tag === "scene" ? unopened(snippets[i]!) : snippets[i]!,
    props:
      node.tag === "scene"
        ? { x: rightOf(node), ...copyName(node.props.name, node.parent!.nodeChildren()) }
        : { ...kept, ...timesOf(node) },
    source: pendingAddress(),
    copied: Object.fromEntries(map),
  }))
}

/** What the clipboard keeps of an element. `span` is where it lies in its scene. */
export function clipboardItem(
  picture: Picture,
  { node, jsx, kept }: Copied,
  span: [start: number, end: number] | undefined = picture.sceneSpan(node),
): ClipboardItem {
  const { tag, props, source } = node
  const spans = picture.spans()
  const own = spans?.get(node)
  const lead = own && span ? round(span[0] - sceneTime(clockAround(spans!, node), own.origin)) : 0
  return {
    jsx,
    tag,
    ...(tag === "scene" && typeof props.name === "string" && { name: props.name }),
    file: fileOf(source!),
    ...(kept && { trim: kept }),
    // `syncTo` decides where a synced clip lies.
    span: props.syncTo == null ? span : undefined,
    ...(lead !== 0 && { lead }),
    // What lies in a group ends with it, and has to say so elsewhere.
    ends: (props.end != null || holdersOf(node).length > 0) && !isCut(node),
    ...layerOf(node),
    ...(tag === "keyframe" && { key: keyItem(node) }),
  }
}

/** The layer that a clip lies in, and whether it dissolves there into the next one. */
export function layerOf({ parent, props }: SceneNode): Pick<ClipboardItem, "layer" | "dissolves"> {
  if (parent?.tag !== "sequence") return {}
  return { layer: parent.source, ...(props.transition != null && { dissolves: true }) }
}

function keyItem(key: SceneNode): ClipboardItem["key"] {
  const owner = key.parent?.parent?.source
  return owner === undefined ? undefined : { owner, property: String(key.parent!.props.property), time: keyTime(key) }
}
