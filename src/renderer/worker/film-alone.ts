// Most frames of most films are nothing but a frame of their footage. Those need no drawing: they go from the decoder to the
// encoder. Whether a frame is one of them, the drawing itself tells: it runs on a context that only watches.

import type { Canvas2D } from "../../runtime/draw/canvas"
import { drawScene } from "../../runtime/draw/draw-scene"
import type { DrawOptions } from "../../runtime/draw/drawing"
import type { MediaProvider } from "../../runtime/draw/media-provider"
import type { SceneNode } from "../../runtime/scene/node"
import type { PictureSize } from "../../shared/export/picture"

/** The film, where one of its frames is all that the scene shows at that second, pixel on pixel. */
export function filmAlone(
  scene: SceneNode,
  time: number,
  { media, ...options }: DrawOptions,
  place: { x: number; y: number },
  canvas: PictureSize,
): SceneNode | undefined {
  const watch = new Watch(canvas)
  watch.translate(place.x, place.y)
  try {
    drawScene(watch as unknown as Canvas2D, scene, time, { ...options, media: filmsOf(media) })
  } catch (error) {
    if (error === DRAWS_MORE) return undefined
    throw error
  }
  return watch.film
}

const DRAWS_MORE = new Error("There is more to draw than a film.")

const drawsMore = (): never => {
  throw DRAWS_MORE
}

/** Stands in for a film's frame. */
class StandIn {
  constructor(
    readonly node: SceneNode,
    readonly width: number,
    readonly height: number,
  ) {}
}

function filmsOf(media: MediaProvider): MediaProvider {
  return {
    info: (src, node) => media.info(src, node),
    transcript: (node) => media.transcript(node),
    frame(src, node) {
      const { width, height, damage, error } = media.info(src, node) ?? {}
      if (!width || !height || damage || error) return drawsMore()
      return new StandIn(node, width, height) as unknown as CanvasImageSource
    },
    image: drawsMore,
    html: drawsMore,
  }
}

type Rect = readonly [x: number, y: number, width: number, height: number]

/** What a canvas knows that puts one picture on another. Whoever asks it for anything else draws more than that. */
class Watch {
  film: SceneNode | undefined
  globalAlpha = 1
  globalCompositeOperation = "source-over"
  fillStyle: unknown
  imageSmoothingQuality = "low"
  toDevice = new DOMMatrix()
  private path: Rect | undefined
  private readonly saved: Pick<Watch, "globalAlpha" | "globalCompositeOperation" | "toDevice">[] = []

  constructor(readonly canvas: PictureSize) {}

  save(): void {
    const { globalAlpha, globalCompositeOperation, toDevice } = this
    this.saved.push({ globalAlpha, globalCompositeOperation, toDevice })
  }

  restore(): void {
    Object.assign(this, this.saved.pop())
  }

  getTransform(): DOMMatrix {
    return DOMMatrix.fromMatrix(this.toDevice)
  }

  translate(x: number, y: number): void {
    this.toDevice = this.toDevice.translate(x, y)
  }

  scale(x: number, y: number): void {
    this.toDevice = this.toDevice.scale(x, y)
  }

  beginPath(): void {
    this.path = undefined
  }

  rect(...rect: Rect): void {
    this.path = this.path ? drawsMore() : this.onDevice(rect)
  }

  clip(): void {
    const [x, y, width, height] = this.path ?? drawsMore()
    if (x > 0 || y > 0 || x + width < this.canvas.width || y + height < this.canvas.height) drawsMore()
  }

  /** What is covered in the end doesn't matter. */
  fill(): void {
    if (this.film) drawsMore()
  }

  drawImage(picture: unknown, ...places: number[]): void {
    const { width, height } = this.canvas
    const [from, to] = [places.slice(0, 4), places.slice(4)] as unknown as [Rect, Rect]
    if (!(picture instanceof StandIn) || places.length !== 8) throw DRAWS_MORE
    const isPlain = this.globalAlpha === 1 && this.globalCompositeOperation === "source-over"
    const isWhole =
      isSame(from, [0, 0, picture.width, picture.height]) && isSame(this.onDevice(to), [0, 0, width, height])
    // Larger ones are halved before they are drawn.
    const halvings = [picture.width / width, picture.height / height].map(Math.log2)
    if (!isPlain || !isWhole || halvings.some((times) => times < 0 || !Number.isInteger(times))) drawsMore()
    this.film = picture.node
  }

  private onDevice([x, y, width, height]: Rect): Rect {
    const { a, b, c, d, e, f } = this.toDevice
    if (b !== 0 || c !== 0 || a <= 0 || d <= 0) return drawsMore()
    // The canvas calculates in single precision.
    return [a * x + e, d * y + f, a * width, d * height].map(Math.fround) as unknown as Rect
  }
}

Object.setPrototypeOf(Watch.prototype, new Proxy({}, { get: drawsMore, has: drawsMore, set: drawsMore }))

const isSame = (a: Rect, b: Rect) => a.every((side, i) => Math.fround(side) === b[i])
