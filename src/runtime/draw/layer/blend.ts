import { shareOr } from "../../prop-numbers"
import type { Props } from "../../scene/node"
import type { Canvas2D } from "../canvas"

/** The canvas knows every blend mode that nodes, paints and strokes have. */
export const BLEND_MODES: ReadonlyMap<unknown, GlobalCompositeOperation> = new Map([
  ["sourceOver", "source-over"],
  ["multiply", "multiply"],
  ["screen", "screen"],
  ["overlay", "overlay"],
  ["darken", "darken"],
  ["lighten", "lighten"],
  ["colorDodge", "color-dodge"],
  ["colorBurn", "color-burn"],
  ["hardLight", "hard-light"],
  ["softLight", "soft-light"],
  ["difference", "difference"],
  ["exclusion", "exclusion"],
  ["hue", "hue"],
  ["saturation", "saturation"],
  ["color", "color"],
  ["luminosity", "luminosity"],
])

export function blendOf(blendMode: unknown): GlobalCompositeOperation | undefined {
  return BLEND_MODES.get(blendMode)
}

/** Everything drawn from here on mixes with what is behind it by this opacity and blend mode. */
export function setMix(ctx: Canvas2D, opacity: unknown, blendMode: unknown): void {
  ctx.globalAlpha *= shareOr(opacity, 1)
  const operation = blendOf(blendMode)
  if (operation) ctx.globalCompositeOperation = operation
}

/** Whether what is drawn so simply covers what is behind it. */
export const isPlainMix = ({ opacity, blendMode }: Readonly<Props>) =>
  shareOr(opacity, 1) === 1 && (blendOf(blendMode) ?? "source-over") === "source-over"
