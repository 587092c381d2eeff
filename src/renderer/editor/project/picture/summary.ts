import { newCanvas } from "../../../../runtime/draw/canvas"
import { drawScene } from "../../../../runtime/draw/draw-scene"
import { frameSize } from "../../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../../runtime/scene/node"
import { watchPictures } from "../../../host/steady-canvas"
import type { Main } from "../main"
import type { Playhead } from "../playback/playhead"
import { encoded } from "./encoded"
import type { Picture, PreviewMount } from "./picture"

const POSTER_SIDE = 320

/**
 * Tells the main process what the list of projects shows of this one: its facts, and the frame at the playhead. All of
 * it is read before anything is waited for, so the project may be closed right after the call.
 */
export async function reportProject(
  { invoke }: Main,
  { id, picture, playhead }: { id: string; picture: Picture; playhead: Pick<Playhead, "time"> },
): Promise<void> {
  const mount = picture.mount()
  const scene = picture.scene()
  if (!mount || !scene) return
  const { width, height } = frameSize(scene)
  const summary = { width, height, fps: picture.fps(), duration: picture.duration() }
  const poster = drawPoster(mount, scene, posterMoment(playhead.time(), summary))
  try {
    await invoke("project:summary", id, summary)
    if (poster) await invoke("project:poster", id, encoded(poster, "image/jpeg", 0.8))
  } catch {
    // The list can do without.
  }
}

/** A film that was played to its end shows nothing there any more, and so is known by a moment within. */
const posterMoment = (time: number, { duration, fps }: { duration: number; fps: number }) =>
  time > 0 && time > duration - 1.5 / fps ? 0.3 * duration : time

/** None while pictures are still to come: the poster from before tells more than a black one. */
function drawPoster(mount: PreviewMount, scene: SceneNode, time: number): HTMLCanvasElement | undefined {
  const { width, height } = frameSize(scene)
  const scale = Math.min(1, POSTER_SIDE / Math.max(width, height))
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  const ctx = newCanvas(side(width), side(height))
  let isComplete = true
  const media = watchPictures(mount.media, () => {
    isComplete = false
  })
  try {
    drawScene(ctx, scene, time, { media, spans: mount.spans(), scale })
  } catch {
    return undefined
  }
  return isComplete ? ctx.canvas : undefined
}
