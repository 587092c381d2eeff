// The paints that the canvas fills with by itself: plain colours and gradients.

import { keyframed } from "../../animation/keyframes"
import { cssColor } from "../../color"
import { numberOr, shareOr } from "../../prop-numbers"
import type { Props, SceneNode } from "../../scene/node"
import type { Canvas2D } from "../canvas"

/**
 * What a solid or gradient paint fills a box of that size with, or the glyphs in it; nothing for other paints and
 * for one without colours. `props` are the paint's at the time `local` on its holder's source clock.
 */
export function fillStyleOf(
  ctx: Canvas2D,
  paint: SceneNode,
  props: Props,
  width: number,
  height: number,
  local: number,
): string | CanvasGradient | undefined {
  if (paint.tag === "solidPaint") return props.color ? cssColor(props.color) : undefined
  if (paint.tag !== "linearGradientPaint" && paint.tag !== "radialGradientPaint") return undefined
  const stops = stopsOf(paint, local)
  if (stops.length === 0) return undefined
  const line = paint.tag === "linearGradientPaint" ? linear : radial
  const gradient = line(ctx, props, width, height)
  for (const { offset, color } of stops) gradient.addColorStop(offset, color)
  return gradient
}

/** A gradient lies in the box as if the box were a unit square: half its scale to either side of its centre. */
function linear(ctx: Canvas2D, props: Props, width: number, height: number): CanvasGradient {
  const { x, y, cos, sin, scaleX } = placeOf(props)
  const [dx, dy] = [0.5 * scaleX * cos, 0.5 * scaleX * sin]
  return ctx.createLinearGradient((x - dx) * width, (y - dy) * height, (x + dx) * width, (y + dy) * height)
}

function radial(ctx: Canvas2D, props: Props, width: number, height: number): CanvasGradient {
  const { x, y, cos, sin, scaleX, scaleY } = placeOf(props)
  const across = Math.hypot(0.5 * scaleX * cos * width, 0.5 * scaleX * sin * height)
  const down = Math.hypot(0.5 * scaleY * sin * width, 0.5 * scaleY * cos * height)
  return ctx.createRadialGradient(x * width, y * height, 0, x * width, y * height, Math.max(0.0001, across, down))
}

function placeOf({ x, y, scale, scaleX, scaleY, rotation }: Props) {
  const angle = (numberOr(rotation, 0) * Math.PI) / 180
  const both = numberOr(scale, Number.NaN)
  return {
    x: numberOr(x, 0.5),
    y: numberOr(y, 0.5),
    cos: Math.cos(angle),
    sin: Math.sin(angle),
    scaleX: Number.isNaN(both) ? numberOr(scaleX, 1) : both,
    scaleY: Number.isNaN(both) ? numberOr(scaleY, 1) : both,
  }
}

function stopsOf(paint: SceneNode, local: number): { offset: number; color: string }[] {
  return paint.children
    .filter(({ tag, props }) => tag === "colorStop" && !props.hidden)
    .map((stop) => {
      const { offset, color, opacity } = keyframed(stop, local)
      return { offset: stopOffset(numberOr(offset, 0)), color: cssColor(color, shareOr(opacity, 1)) }
    })
    .sort((a, b) => a.offset - b.offset)
}

/** A stop beyond the end comes round again; one before the start stands on it. */
const stopOffset = (offset: number) => (offset > 1 ? offset % 1 : Math.max(0, offset))
