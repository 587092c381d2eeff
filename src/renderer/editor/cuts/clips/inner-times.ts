// The times in an element that count from its head: a new head moves them, or what they time would jump on screen.

import { isClipPath, type SceneNode } from "../../../../runtime/scene/node"
import { PAINT_TAGS, SLIP_TAGS, STYLE_TAGS } from "../../../../shared/source/tags"
import { writtenTime } from "../../../../shared/time"
import type { Key } from "./timed"

export function innerTimes(node: SceneNode): Key[] {
  const times: Key[] = []
  const add = ({ source, props }: SceneNode, prop: Key["prop"], isAlways = false) => {
    const time = writtenTime(props[prop])
    if (source !== undefined && (time !== undefined || isAlways)) times.push({ source, prop, time: time ?? 0 })
  }
  const look = (holder: SceneNode) => {
    for (const child of holder.children) {
      if (child.tag === "keyframe") add(child, "time", true)
      else if (PAINT_TAGS.has(child.tag) || STYLE_TAGS.has(child.tag)) look(child)
      else if (node.tag === "group" || node.tag === "html" || child.isText) continue
      else {
        // What plays a file goes on from where it was, also when it says no time itself.
        add(child, "start", SLIP_TAGS.has(child.tag) && !isClipPath(child))
        add(child, "end")
      }
    }
  }
  look(node)
  return times
}
