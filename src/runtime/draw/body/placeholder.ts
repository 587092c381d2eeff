// What stands in for media that can't be shown, so that no export quietly ships a wrong frame.

import { srcFileName } from "../../../shared/media/src-name"
import type { Props, SceneNode } from "../../scene/node"
import type { Canvas2D } from "../canvas"
import type { Drawing } from "../drawing"

/** Fills a box whose file was found but can't be decoded. */
export const FAILED = "#5C2828"
/** Fills a box whose file can't be found, or breaks off before the moment that is shown. */
const MEDIA_OFFLINE = "#C8102E"

const isOffline = ({ media }: Drawing, node: SceneNode, src: string) => {
  const info = media.info(src, node)
  return Boolean(info?.error ?? info?.damage)
}

/** Whether there is no hope for a picture. One that is still loading will come. */
export function isMissing(drawing: Drawing, node: SceneNode, { src }: Props): boolean {
  return typeof src === "string" && (isOffline(drawing, node, src) || Boolean(drawing.media.failed?.(src, node)))
}

/** Covers the current path, that of a box of that size, for a picture that won't come. */
export function drawPlaceholder(drawing: Drawing, node: SceneNode, props: Props, width: number, height: number): void {
  const { ctx } = drawing
  const { src } = props
  if (typeof src !== "string") return
  if (isOffline(drawing, node, src)) drawOffline(ctx, src, width, height)
  else if (isMissing(drawing, node, props)) {
    ctx.fillStyle = FAILED
    ctx.fill()
  }
}

function drawOffline(ctx: Canvas2D, src: string, width: number, height: number): void {
  const size = Math.max(6, Math.min(height * 0.12, width * 0.075))
  ctx.save()
  ctx.fillStyle = MEDIA_OFFLINE
  ctx.fill()
  ctx.clip()
  ctx.fillStyle = "#FFFFFF"
  ctx.textAlign = "center"
  ctx.textBaseline = "middle"
  const write = (text: string, weight: number, px: number, y: number) => {
    ctx.font = `${weight} ${px}px "Inter", sans-serif`
    ctx.fillText(text, width / 2, y, width * 0.92)
  }
  write("Media Offline", 700, size, height / 2 - 0.3 * size)
  write(srcFileName(src), 500, 0.4 * size, height / 2 + 0.55 * size)
  ctx.restore()
}
