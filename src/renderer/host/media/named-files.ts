import type { SceneNode } from "../../../runtime/scene/node"
import { PAINT_TAGS, STYLE_TAGS } from "../../../shared/source/tags"

/** A node and the file that it names. */
export interface NamedFile {
  tag: string
  src: string
}

/** Each once for a kind of element: a long film names the same file thousands of times. */
export function filesBelow(root: SceneNode): NamedFile[] {
  const files = new Map<string, NamedFile>()
  for (const { tag, props } of root.walk()) {
    const { src } = props
    if (typeof src === "string" && src) files.set(`${tag} ${src}`, { tag, src })
  }
  return [...files.values()]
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
