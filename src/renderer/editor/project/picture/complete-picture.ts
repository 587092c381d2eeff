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
  // With the second look it is known what the files are.
  for (let looks = 1; !drawUnseen(mount, scene, time()); looks++) {
    if (performance.now() > until || (isFirst && looks === 2)) return
    await new Promise((look) => setTimeout(look, isFirst ? 0 : LOOK_MS))
  }
}

/** Asks for all that a frame shows; tells whether that is there. */
function drawUnseen(mount: PreviewMount, scene: SceneNode, time: number): boolean {
  const unseen = new OffscreenCanvas(1, 1).getContext("2d")!
  let isComplete = true
  const media = watchPictures(mount.media, () => {
    isComplete = false
  })
  drawScene(unseen, scene, time, { media, spans: mount.spans(), scale: 1 / 16 })
  return isComplete
}
