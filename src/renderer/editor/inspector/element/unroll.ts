/*
 * Finds what a loop rendered on the mounted picture and writes one edit that puts plain elements
 * in the loop's place. The nodes are gathered before the source is touched, since their props and
 * texts become the items of that edit.
 */
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { isRecord } from "../../../../shared/is-record"
import type { LoopItem } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"

/** Replaces a loop of the source with plain elements, one for each that it rendered. */
export async function unroll({ picture, selection, edits }: EditorProject, loop: string): Promise<void> {
  const root = picture.mount()?.world.root
  const items = root ? renderedBy(root, loop) : []
  if (items.length === 0) {
    notify("Nothing to unroll", "error")
    return
  }
  selection.select(null)
  await edits.write([{ kind: "unroll", source: loop, items }], undefined, "Unroll loop")
}

/** What each pass of a loop rendered, in order. */
export function renderedBy(root: SceneNode, loop: string): LoopItem[] {
  const isOfLoop = (node: SceneNode | undefined) => node?.props.__loop === loop
  // A marked node under a marked parent already belongs to an element that is taken, so only the
  // topmost ones count. The order of the walk becomes the order of the items.
  return [...root.walk()]
    .filter((node) => isOfLoop(node) && !isOfLoop(node.parent))
    .map((node) => ({ props: plainProps(node.props), ...(node.tag === "text" && { text: node.textContent() }) }))
}

const plainProps = (props: Props): Props =>
  Object.fromEntries(
    Object.entries(props).filter(
      ([name, value]) => !name.startsWith("__") && name !== "children" && name !== "id" && isPlain(value),
    ),
  )

/**
 * Functions and undefined fail here and are dropped from an item's props.
 */
const isPlain = (value: unknown) =>
  value === null || ["string", "number", "boolean"].includes(typeof value) || Array.isArray(value) || isRecord(value)
