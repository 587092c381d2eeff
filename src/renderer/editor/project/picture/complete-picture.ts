import { drawScene } from "../../../../runtime/draw/draw-scene"
import type { SceneNode } from "../../../../runtime/scene/node"
import { watchPictures } from "../../../host/steady-canvas"
import type { PreviewMount } from "./picture"

/** Whoever changes a colour sees it within half a second, however long a film takes to load. */
const WAIT_MS = 250

/**
 * Waits until a new mount can show a frame with all its pictures. They load anew with each mount, and what stands on
 * screen would go dark meanwhile.
 */
export async function completePicture(mount: PreviewMount, scene: SceneNode, time: () => number): Promise<void> {
  const unseen = new OffscreenCanvas(1, 1).getContext("2d")!
  const until = performance.now() + WAIT_MS
  for (;;) {
    let isComplete = true
    const media = watchPictures(mount.media, () => {
      isComplete = false
    })
    drawScene(unseen, scene, time(), { media, spans: mount.spans(), scale: 1 / 16 })
    if (isComplete || performance.now() > until) return
    // Not by frames: a hidden window has none.
    await new Promise((look) => setTimeout(look, 16))
  }
}
