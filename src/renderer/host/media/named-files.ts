import type { SceneNode } from "../../../runtime/scene/node"
import { PAINT_TAGS, STYLE_TAGS } from "../../../shared/source/tags"

/** A node and the file that it names. */
export interface NamedFile {
  tag: string
  src: string
}

export function filesBelow(root: SceneNode): NamedFile[] {
  return [...root.walk()].flatMap(({ tag, props: { src } }) => (typeof src === "string" && src ? [{ tag, src }] : []))
}

/** What an element plays or shows, as the project names it: its own file, and those of its paints, masks and markup. */
export function filesOf(element: SceneNode): string[] {
  const { tag, props, children } = element
  if (props.hidden) return []
  if (tag === "html" || tag === "htmlPaint") return filesBelow(element).map(({ src }) => src)
  const own = typeof props.src === "string" && props.src ? [props.src] : []
  const look = children.filter((child) => PAINT_TAGS.has(child.tag) || STYLE_TAGS.has(child.tag))
  return [...own, ...look.flatMap(filesOf)]
}
