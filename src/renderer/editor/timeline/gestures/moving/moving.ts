// The elements that a drag moves.

import { CutPart, type SceneNode } from "../../../../../runtime/scene/node"
import type { Moving } from "../../../cuts/time/move"
import type { EditorProject } from "../../../project/editor-project"
import type { Picture } from "../../../project/picture/picture"

/** What is selected and lies in the scene. Of a cut clip all parts go together, as they play back to back. */
export function movingElements({ picture, selection }: EditorProject, pressed: SceneNode): Moving[] {
  const scene = picture.scene()
  const selected = [...selection.roots(), pressed].map((node) => (node instanceof CutPart ? node.cut : node))
  return [...new Set(selected)].flatMap((node): Moving[] => {
    const known = node.tag === "scene" || picture.sceneOf(node) !== scene ? undefined : movingElement(picture, node)
    return known ? [known] : []
  })
}

function movingElement(picture: Picture, node: SceneNode): Moving | undefined {
  const span = picture.spans()?.get(node)
  const inScene = picture.sceneSpan(node)
  if (!span || !inScene) return undefined
  return { node, start: span.origin, seen: span.start, end: span.end, from: inScene[0], to: inScene[1] }
}

/** The child of the scene that a node stands in, which is what lies on a lane. */
export function ownerOf(node: SceneNode): SceneNode {
  let at = node
  while (at.parent && at.parent.tag !== "scene") at = at.parent
  return at
}
