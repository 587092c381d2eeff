import type { SceneNode } from "../../../../runtime/scene/node"
import { clockAround, clockInside } from "../../../../runtime/timing/scene-clock"
import type { LayerClock } from "../../cuts/paste/layers"
import type { Picture } from "../../project/picture/picture"

/** The clock of what stands in a layer; nothing for anything else. */
export function layerClock(picture: Picture, layer: SceneNode | undefined): LayerClock | undefined {
  const spans = picture.spans()
  const span = layer?.tag === "sequence" ? spans?.get(layer) : undefined
  return span && { ...clockInside(clockAround(spans!, layer!), span), fps: picture.fps() }
}
