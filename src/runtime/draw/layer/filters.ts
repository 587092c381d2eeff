// Effects are filters that the canvas has by itself, applied to a node's picture as a whole.

import { keyframed } from "../../animation/keyframes"
import { numberOr, shareOr } from "../../prop-numbers"
import type { Props, SceneNode } from "../../scene/node"

/** Below this a filter changes nothing that anyone sees. */
export const LEAST = 0.0001

/** The filter of a node's own `blur`, if it has one. `scale` is device pixels for one pixel of the composition. */
export function blurFilter({ blur }: Props, scale: number): string {
  const radius = numberOr(blur, 0)
  return radius > LEAST ? `blur(${radius * scale}px)` : ""
}

/** Layers grow in steps: a blur that changes on each frame would take a new canvas each time. */
const MARGIN_STEP = 32
const MOST_MARGIN = 1024

/** How far a blur looks, in device pixels: three times its radius away nothing counts any more. */
export const blurMargin = (radius: number) => Math.min(Math.ceil((3 * radius) / MARGIN_STEP) * MARGIN_STEP, MOST_MARGIN)

/** Effects by a share from 0 to 1, each with the share that changes nothing. */
const IDLE_SHARES: ReadonlyMap<unknown, number> = new Map([
  ["brightness", 1],
  ["contrast", 1],
  ["saturate", 1],
  ["opacity", 1],
  ["grayscale", 0],
  ["invert", 0],
  ["sepia", 0],
])

/** The filter of an `<effect>` at a time on its node's source clock; empty when it changes nothing. */
export function effectFilter(effect: SceneNode, local: number, scale: number): string {
  const { type, value } = keyframed(effect, local)
  if (type === "blur") return blurFilter({ blur: value }, scale)
  if (type === "hueRotate") return Math.abs(numberOr(value, 0)) > LEAST ? `hue-rotate(${value}deg)` : ""
  const idle = IDLE_SHARES.get(type)
  if (idle === undefined) return ""
  const share = shareOr(value, idle)
  return Math.abs(share - idle) > LEAST ? `${type}(${share})` : ""
}
