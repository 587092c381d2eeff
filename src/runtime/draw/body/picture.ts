// Pictures in boxes.

import type { Props, SceneNode } from "../../scene/node"
import { syncSurfaceSize } from "../../scene/surface"
import type { Rect, Size } from "../box"
import { type Canvas2D, type Drawing, scoped } from "../drawing"

/**
 * What the host or the project has drawn for a node or paint at `local`: null while there is none, and nothing for an
 * element that shows no picture.
 */
export function pictureOf(
  { media }: Drawing,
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
      return typeof src === "string" ? media.frame(src, node, local) : null
    case "html":
    case "htmlPaint":
      return media.html(node, width, height)
    default:
      if (node.element) syncSurfaceSize(node, width, height)
      return node.element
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

/** Draws a picture into a box of that size, where it may overflow. */
export function drawFit(ctx: Canvas2D, picture: CanvasImageSource, width: number, height: number, fit: unknown): void {
  const size = pictureSize(picture)
  const { x, y, width: w, height: h } = fitted(size.width, size.height, width, height, fit)
  // Shrunk below half, a picture needs smaller copies of itself. The browser keeps those of an image element alone;
  // for anything else it would make them on each frame, at the price of the frame.
  ctx.imageSmoothingQuality = picture instanceof HTMLImageElement ? "medium" : "low"
  ctx.drawImage(picture, x, y, w, h)
}

/** Draws a picture inside the current path, which is that of a box of that size. */
export function drawInPath(
  ctx: Canvas2D,
  picture: CanvasImageSource,
  width: number,
  height: number,
  fit: unknown,
): void {
  scoped(ctx, () => {
    ctx.clip()
    drawFit(ctx, picture, width, height, fit)
  })
}

export function pictureSize(picture: CanvasImageSource): Size {
  const sizes = picture as unknown as Partial<Record<string, number>>
  return {
    width: sizes.videoWidth || sizes.naturalWidth || sizes.displayWidth || sizes.width || 1,
    height: sizes.videoHeight || sizes.naturalHeight || sizes.displayHeight || sizes.height || 1,
  }
}
