import { drawScene } from "../../../../runtime/draw/draw-scene"
import type { SceneNode } from "../../../../runtime/scene/node"
import { watchPictures } from "../../../host/steady-canvas"
import type { PreviewMount } from "./picture"

/** Whoever changes a colour sees it within half a second, however long a film takes to load. */
const WAIT_MS = 250
/** Not by frames: a hidden window has none. */
const LOOK_MS = 16

/**
 * Waits until a new mount can show a frame with all its pictures. They load anew with each mount, and what stands on
 * screen would go dark meanwhile. The first mount replaces nothing: its pictures only begin to load.
 */
export async function completePicture(
  mount: PreviewMount,
  scene: SceneNode,
  time: () => number,
  isFirst = false,
): Promise<void> {
  const until = performance.now() + WAIT_MS
  while (performance.now() < until) {
    const missing = drawUnseen(mount, scene, time())
    if (missing.every((what) => isFirst && isFound(mount, what))) return
    await new Promise((look) => setTimeout(look, isFirst ? 0 : LOOK_MS))
  }
}

/** Asks for all that a frame shows; gives what of that is still to come: the `src` of each, or its node. */
function drawUnseen(mount: PreviewMount, scene: SceneNode, time: number): unknown[] {
  const unseen = new OffscreenCanvas(1, 1).getContext("2d")!
  const missing: unknown[] = []
  const media = watchPictures(mount.media, (what) => missing.push(what))
  drawScene(unseen, scene, time, { media, spans: mount.spans(), scale: 1 / 16 })
  return missing
}

/** Files load from the moment that it is known what they are. */
const isFound = ({ media }: PreviewMount, what: unknown) => typeof what !== "string" || media.info(what) !== undefined
