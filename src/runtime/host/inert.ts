import { makeTogether } from "../scene/inerts"
import type { SceneNode } from "../scene/node"
import { sizeSurfaces } from "./renderer"
import { drawnNow } from "./uses"

/** Makes elements that never change, and texts. Of a long film the browser reads JSON many times faster than code. */
export function makeInerts(json: string): (SceneNode | string)[] {
  const surfaces: SceneNode[] = []
  const made = makeTogether(json, (node) => {
    if (node.element) surfaces.push(node)
  })
  for (const node of made) if (typeof node !== "string") drawnNow(node)
  for (const node of surfaces) sizeSurfaces(node.tag === "surface" ? node : (node.parent ?? node))
  return made
}
