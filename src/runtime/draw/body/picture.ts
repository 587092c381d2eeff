// Pictures in boxes.

import type { Props, SceneNode } from "../../scene/node"
import { syncSurfaceSize } from "../../scene/surface"
import { isRounded, type Rect, type Shape, type Size } from "../box"
import { type Canvas2D, scoped } from "../canvas"
import type { Drawing } from "../drawing"
import { rasterScale } from "../drawn-box"

/**
 * What the host or the project has drawn for a node or paint at `local`: null while there is none, and nothing for an
 * element that shows no picture.
 */
export function pictureOf(
  { ctx, media }: Drawing,
  node: SceneNode,
  { src }: Readonly<Props>,
  width: number,
  height: number,
  local: number,
): CanvasImageSource | null | undefined {
  switch (node.tag) {
    case "image":
    case "imagePaint":
      return typeof src === "string" ? media.image(src, node, local) : null
    case "video":
    case "videoPaint":
      if (typeof src !== "string") return null
      return media.frame(src, node, local, { width, height, scale: rasterScale(ctx.getTransform()) })
    case "html":
    case "htmlPaint":
      return media.html(node, width, height, local, rasterScale(ctx.getTransform()))
    default:
      if (node.element) syncSurfaceSize(node, width, height)
      // A project can size its canvas to nothing, and such a one can't be drawn.
      return node.element?.width && node.element.height ? node.element : undefined
  }
}

/** How a picture goes into its box: footage covers it unless its `objectFit` says otherwise, all else is made for it. */
export function fitOf({ element, tag }: SceneNode, { objectFit }: Props): unknown {
  return element || tag === "html" || tag === "htmlPaint" ? "fill" : objectFit
}

/** Where a picture of that size goes in a box, centred, by an `objectFit`. */
export function fitted(pictureWidth: number, pictureHeight: number, width: number, height: number, fit: unknown): Rect {
  if (fit === "fill") return { x: 0, y: 0, width, height }
  const [across, down] = [width / pictureWidth, height / pictureHeight]
  const scale = fit === "none" ? 1 : fit === "contain" ? Math.min(across, down) : Math.max(across, down)
  const [w, h] = [pictureWidth * scale, pictureHeight * scale]
  return { x: (width - w) / 2, y: (height - h) / 2, width: w, height: h }
}

/** Draws a picture inside the current path, which is that of the shape. */
export function drawInShape(ctx: Canvas2D, picture: CanvasImageSource, shape: Shape, fit: unknown): void {
  if (!isRounded(shape)) {
    drawFit(ctx, picture, shape, fit)
    return
  }
  scoped(ctx, () => {
    ctx.clip()
    drawFit(ctx, picture, shape, fit)
  })
}

/** Draws a picture into a box of that size. What overflows is cut from the picture, which costs less than a clip. */
export function drawFit(ctx: Canvas2D, picture: CanvasImageSource, { width, height }: Size, fit: unknown): void {
  const size = pictureSize(picture)
  const place = fitted(size.width, size.height, width, height, fit)
  const [x, y] = [Math.max(0, place.x), Math.max(0, place.y)]
  const [w, h] = [Math.min(width, place.width), Math.min(height, place.height)]
  const [across, down] = [size.width / place.width, size.height / place.height]
  // Shrunk below half, a picture needs smaller copies of itself. The browser keeps those of an image element alone;
  // for anything else it would make them on each frame, at the price of the frame.
  ctx.imageSmoothingQuality = picture instanceof HTMLImageElement ? "medium" : "low"
  ctx.drawImage(picture, (x - place.x) * across, (y - place.y) * down, w * across, h * down, x, y, w, h)
}

/** Whether a picture that is drawn so is all that its canvas shows, with each pixel in its place. */
export function isWhole(picture: Size, canvas: Size, toDevice: DOMMatrix, shape: Shape, fit: unknown): boolean {
  const { width, height } = picture
  if (width !== canvas.width || height !== canvas.height || isRounded(shape)) return false
  const place = fitted(width, height, shape.width, shape.height, fit)
  const { a, b, c, d, e, f } = toDevice
  // The canvas calculates in single precision.
  const sides = [place.width * a, place.height * d].map(Math.fround)
  return sides[0] === width && sides[1] === height && [place.x, place.y, b, c, e, f].every((offset) => offset === 0)
}

export function pictureSize(picture: CanvasImageSource): Size {
  const sizes = picture as unknown as Partial<Record<string, number>>
  return {
    width: sizes.videoWidth || sizes.naturalWidth || sizes.displayWidth || sizes.width || 1,
    height: sizes.videoHeight || sizes.naturalHeight || sizes.displayHeight || sizes.height || 1,
  }
}
