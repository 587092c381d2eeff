/*
 * Tells whether a clip's picture departs from its file shown plainly across the frame. The clip's
 * own numbers are compared first, then its transition, then its direct children. Audio has no
 * picture, so it is never styled.
 */
import type { SceneNode } from "../../runtime/scene/node"
import { GPU_PAINT_TAGS } from "../../runtime/shader/gpu-paints"

const NUMBER_DEFAULTS: Record<string, number> = {
  x: 0,
  y: 0,
  rotation: 0,
  scale: 1,
  scaleX: 1,
  scaleY: 1,
  opacity: 1,
  cropLeft: 0,
  cropTop: 0,
  cropRight: 0,
  cropBottom: 0,
}

/** Whether a clip looks otherwise than its file does over the whole frame. */
export function isStyled({ tag, props, children }: SceneNode, frame: { width: number; height: number }): boolean {
  if (tag === "audio") return false
  const plain = { ...NUMBER_DEFAULTS, width: frame.width, height: frame.height }
  return (
    Object.entries(plain).some(([name, value]) => differs(props[name], value)) ||
    Boolean(props.transition) ||
    children.some(changesLook)
  )
}

/**
 * A missing or non-numeric value counts as plain, and so does 1.0000005 against 1.
 */
const differs = (value: unknown, plain: number) => typeof value === "number" && Math.abs(value - plain) > 1e-6

function changesLook({ tag, props }: SceneNode): boolean {
  if (tag === "animation") return props.type !== "gain"
  // These two are only heard, so their keyframes leave the picture alone.
  if (tag === "keyframeTrack") return props.property !== "volume" && props.property !== "pan"
  return tag === "effect" || GPU_PAINT_TAGS.has(tag)
}
