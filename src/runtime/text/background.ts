// The coloured box behind a text, as large as its words.
import { clamp } from "../../shared/numbers"
import { cssColor } from "../color"
import type { Rect } from "../draw/box"
import type { Canvas2D } from "../draw/canvas"
import { numberOr, shareOr } from "../prop-numbers"
import type { Props } from "../scene/node"
import type { TextLayout } from "./layout"
import { setFont, type TextContext } from "./style"

export function drawTextBackground(ctx: Canvas2D, props: Readonly<Props>, layout: TextLayout): void {
  const opacity = shareOr(props.backgroundOpacity, 1)
  const bounds = props.background && opacity > 0 ? textBlockBounds(ctx, layout) : null
  if (!bounds) return
  const pad = Math.max(0, numberOr(props.backgroundPadding, 0))
  const [width, height] = [bounds.width + 2 * pad, bounds.height + 2 * pad]
  const radius = clamp(numberOr(props.backgroundRadius, 0), 0, Math.min(width, height) / 2)
  ctx.save()
  ctx.globalAlpha *= opacity
  ctx.fillStyle = cssColor(props.background)
  ctx.beginPath()
  ctx.roundRect(bounds.x - pad, bounds.y - pad, width, height, radius)
  ctx.fill()
  ctx.restore()
}

/** The box around what is seen of the words; null when that is nothing. */
function textBlockBounds(context: TextContext, { lines, baseline }: TextLayout): Rect | null {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  context.save()
  for (const { tokens } of lines) {
    const written = tokens.filter((token) => token.chars)
    const last = written.at(-1)
    if (!last) continue
    for (const { chars, style, y } of written) {
      setFont(context, style, baseline)
      const metrics = context.measureText(chars)
      top = Math.min(top, y - (metrics.emHeightAscent ?? metrics.fontBoundingBoxAscent ?? style.fontSize * 0.8))
      bottom = Math.max(bottom, y + (metrics.emHeightDescent ?? metrics.fontBoundingBoxDescent ?? style.fontSize * 0.2))
    }
    left = Math.min(left, written[0]!.x)
    // The blank behind a word stands on its right only where the word reads from left to right.
    const blank = last.rtl ? 0 : context.measureText(last.chars.slice(last.chars.trimEnd().length)).width
    right = Math.max(right, last.x + last.width - blank)
  }
  context.restore()
  return right > left || bottom > top ? { x: left, y: top, width: right - left, height: bottom - top } : null
}
