import type { Matrix } from "../../../../runtime/draw/box"
import type { Canvas2D } from "../../../../runtime/draw/canvas"
import { drawScene } from "../../../../runtime/draw/draw-scene"
import type { MediaProvider } from "../../../../runtime/draw/media-provider"
import type { SceneNode } from "../../../../runtime/scene/node"
import { sceneFrame } from "../../elements/scene-frame"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import type { Camera } from "./camera"
import { boundsOf, Drawn } from "./drawn"

interface PictureOptions {
  camera: Camera
  /** Pixels of the canvas for one of the monitor. */
  density: number
  /** The text that is being written, and what it says so far. */
  typed?: { node: SceneNode; text: string }
}

/** Draws the scene on show as the camera sees it, and tells what stands where. */
export function drawPicture(
  ctx: Canvas2D,
  { picture, playhead }: EditorProject,
  media: MediaProvider | undefined,
  { camera, density, typed }: PictureOptions,
): Drawn {
  const [scene, spans] = [picture.scene(), picture.spans()]
  if (!media || !scene || !spans) return new Drawn()

  const { x, y, width, height } = sceneFrame(scene)
  const { scale } = camera
  // On whole pixels a picture of its own size is as sharp as it is.
  const onPixel = (place: number) => Math.round(place * density) / density
  const place: Matrix = [scale, 0, 0, scale, onPixel(camera.x + scale * x), onPixel(camera.y + scale * y)]
  const drawn = new Drawn({ node: scene, matrix: place, width, height })
  ctx.translate(place[4] * density, place[5] * density)
  const share = 1 / density
  drawScene(ctx, scene, playhead.time(), {
    media,
    spans,
    scale: scale * density,
    typed,
    // Called for thousands of elements on every frame.
    onBox(node, toDevice, width, height, words) {
      const { a, b, c, d, e, f } = toDevice
      const matrix: Matrix = [a * share, b * share, c * share, d * share, e * share, f * share]
      drawn.boxes.push({ node, matrix, width, height, words })
    },
  })
  return drawn
}

/**
 * Shows the stage behind the picture, and where the frame of a scene lies that paints no ground of its own. It is no part
 * of the picture: nothing blends with it, and no scope counts it.
 */
export function showGround({ style }: HTMLCanvasElement, picture: Picture, { scene }: Drawn): void {
  const ground = picture.mount()?.world.stage?.props.background
  const { x, y, width, height } = scene && !scene.node.props.fill ? boundsOf(scene) : NOWHERE
  style.backgroundColor = typeof ground === "string" ? ground : ""
  style.backgroundPosition = `${x}px ${y}px`
  style.backgroundSize = `${width}px ${height}px`
}

const NOWHERE = { x: 0, y: 0, width: 0, height: 0 }
