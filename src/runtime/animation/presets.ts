// Preset animations: how an `<animation>` brings its element in or takes it out.

import { clamp } from "../../shared/numbers"
import { timeProp } from "../../shared/time"
import { frameRateOf, type Props, type SceneNode } from "../scene/node"
import { bezier, type Easing, linear } from "./easing"
import { revealChars, revealWords, scrambleText } from "./reveal"

/** Where a node is in its own clip: seconds since it started and its length, both on its parent's clock. */
export type ClipTime = { u: number; rate: number; duration: number }

/** A preset that shows now. `x` is how far its window has run, 1 on its last frame. */
export type ActiveAnimation = { type: string; out: boolean; x: number }

/**
 * What a preset does to its element, by how far that is from its place: 1 where it comes from or goes to, 0 in place.
 */
type Preset = {
  curve: Easing
  /** The curve on the way out, where it is another one. */
  curveOut?: Easing
  props?: (away: number, out: boolean) => Props
  /** Shows a share of the text. */
  reveal?: (text: string, share: number) => string
}

const EASE_SLIDE = bezier(0.1, 0.7, 0.5, 1)
const EASE_SPIN = bezier(0.44, 0.02, 0.252, 0.992)
const EASE_BLUR_IN = bezier(0.33, 0, 0.2, 1)
const EASE_BLUR_OUT = bezier(0.4, 0, 1, 1)
const EASE_GAIN = bezier(0.4, 0.095, 0.546, 0.875)

const scaled = (factor: number) => ({ scaleX: factor, scaleY: factor })

/** Slides come from one side, 100 pixels away, go on to the other and fade on the way. */
const slide = (axis: "offsetX" | "offsetY", from: number): Preset => ({
  curve: EASE_SLIDE,
  props: (away, out) => ({ [axis]: (out ? -from : from) * away, opacity: 1 - away }),
})

const PRESETS = new Map<string, Preset>([
  ["fade", { curve: EASE_SLIDE, props: (away) => ({ opacity: 1 - away }) }],
  ["grow", { curve: EASE_SLIDE, props: (away) => scaled(1 - 0.5 * away) }],
  ["shrink", { curve: EASE_SLIDE, props: (away) => scaled(1 + 0.5 * away) }],
  ["blur", { curve: EASE_BLUR_IN, curveOut: EASE_BLUR_OUT, props: (away) => ({ blur: 24 * away }) }],
  ["slideLeft", slide("offsetX", 100)],
  ["slideRight", slide("offsetX", -100)],
  ["slideUp", slide("offsetY", 100)],
  ["slideDown", slide("offsetY", -100)],
  ["spin", { curve: EASE_SPIN, props: (away) => ({ ...scaled(1 - away), rotation: -45 * away }) }],
  [
    "twist",
    {
      curve: EASE_SLIDE,
      props: (away) => ({ ...scaled(1 + away), rotation: -10 * away, offsetX: -30 * away, offsetY: -30 * away }),
    },
  ],
  ["appearWord", { curve: linear, reveal: revealWords }],
  ["appearChar", { curve: linear, reveal: revealChars }],
  ["scramble", { curve: linear, reveal: scrambleText }],
])

const NONE: readonly ActiveAnimation[] = []

/** The presets that show now, in the order of the element's children. */
export function activeAnimations(node: SceneNode, { u, rate, duration }: ClipTime): readonly ActiveAnimation[] {
  let active: ActiveAnimation[] | undefined
  const fps = frameRateOf(node)
  for (const { tag, props } of node.children) {
    if (tag !== "animation" || typeof props.type !== "string" || !props.type || props.hidden) continue
    const speed = rate || 1
    const frame = u * speed * fps
    const out = props.phase === "out"
    const length = Math.round((timeProp(props.duration, fps) ?? 1) * fps)
    const delay = Math.round((timeProp(props.delay, fps) ?? 0) * fps)
    const first = out ? Math.round(duration * speed * fps) - length - delay : delay
    // Before a late entrance its first state holds, and after an early exit its last one.
    if (length <= 0 || (out ? frame < first : frame >= first + length)) continue
    active ??= []
    active.push({ type: props.type, out, x: clamp((frame - first) / Math.max(1, length - 1), 0, 1) })
  }
  return active ?? NONE
}

/** The props that the preset sets now. */
export function animatedProps(animation: ActiveAnimation): Props | undefined {
  const preset = PRESETS.get(animation.type)
  return preset?.props?.(away(preset, animation), animation.out)
}

/** What a preset for text makes of it now; nothing from any other preset. */
export function textReveal(animation: ActiveAnimation): ((text: string) => string) | undefined {
  const preset = PRESETS.get(animation.type)
  const reveal = preset?.reveal
  if (!reveal) return undefined
  const share = 1 - away(preset, animation)
  return (text) => reveal(text, share)
}

/** The share of the full level that a fade of sound has reached. */
export function gainCurve(progress: number): number {
  return clamp(EASE_GAIN(clamp(progress, 0, 1)), 0, 1)
}

function away({ curve, curveOut = curve }: Preset, { out, x }: ActiveAnimation): number {
  return out ? curveOut(x) : 1 - curve(x)
}
