import { drawScene } from "../../../../runtime/draw/draw-scene"
import type { MediaProvider } from "../../../../runtime/draw/media-provider"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { BrowserMedia } from "../../../host/media/browser-media"
import type { PreviewMount } from "./picture"

/** Whoever changes a colour sees it within half a second, however long a film takes to load. */
const WAIT_MS = 250

/** What a provider answers with null until it has it. */
const LOADED: ReadonlySet<PropertyKey> = new Set(["info", "image", "frame", "lottie", "html", "shader"])

/**
 * Waits until a new mount can show a frame with all its pictures. They load anew with each mount, and what stands on
 * screen would go dark meanwhile.
 */
export async function completePicture(mount: PreviewMount, scene: SceneNode, time: () => number): Promise<void> {
  const unseen = new OffscreenCanvas(1, 1).getContext("2d")!
  const until = performance.now() + WAIT_MS
  for (;;) {
    let isComplete = true
    const media = watched(mount.media, () => {
      isComplete = false
    })
    drawScene(unseen, scene, time(), { media, spans: mount.spans(), scale: 1 / 16 })
    if (isComplete || performance.now() > until) return
    // Not by frames: a hidden window has none.
    await new Promise((look) => setTimeout(look, 16))
  }
}

/** The provider itself, with a word for each picture that is still to come. */
function watched(media: BrowserMedia, onMissing: () => void): MediaProvider {
  const isLost = (src: unknown, node: SceneNode) =>
    typeof src === "string" && Boolean(media.info(src)?.error || media.failed?.(src, node))
  return new Proxy(media, {
    get(media, name) {
      const member = Reflect.get(media, name)
      if (typeof member !== "function") return member
      return (...asked: [unknown, SceneNode]) => {
        const answer = member.apply(media, asked)
        if (answer == null && LOADED.has(name) && !isLost(...asked)) onMissing()
        return answer
      }
    },
  })
}
