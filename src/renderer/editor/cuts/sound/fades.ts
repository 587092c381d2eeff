// Fades of a clip's sound: each is an `<animation type="gain">` in the clip, and plays the same everywhere.

import type { SceneNode } from "../../../../runtime/scene/node"
import { clamp, round } from "../../../../shared/numbers"
import type { Address } from "../../../../shared/source/edits"
import { writtenTime } from "../../../../shared/time"
import { lengthOf, near, speedOf, type Timed } from "../clips/timed"
import { blocked, nothing, PART_HINT, type Plan, refuse, type TimeEdit } from "../plan/plan"

/** At the clip's head or at its tail. */
export type FadePhase = "in" | "out"

/** A fade that a clip has. Its duration is in seconds of the clip's own clock. */
export interface Fade {
  source?: Address
  duration: number
}

/** Reads a clip's fade from the scene. */
export type FadeOf = (clip: Timed, phase: FadePhase) => Fade | undefined

/** Gives one end of a clip a fade of so many seconds of the scene, or takes it away when that is no whole frame. */
export function planFade(clip: Timed, phase: FadePhase, seconds: number, fps: number, fadeOf: FadeOf): Plan {
  const hint = blocked(clip)
  if (hint) return refuse(hint)
  if (clip.source === undefined) return refuse("This clip cannot take a fade.")
  if (clip.joins?.[phase]) return refuse(PART_HINT)
  const speed = speedOf(clip)
  const other = fadeOf(clip, phase === "in" ? "out" : "in")
  // The two fades of a clip never overlap.
  const room = Math.max(0, lengthOf(clip) - (other ? other.duration / speed : 0))
  const asked = clamp(seconds, 0, room)
  const frames = Math.round(asked * fps)
  const fade = fadeOf(clip, phase)
  if (frames === 0) {
    return fade?.source ? { edits: [{ kind: "remove", source: fade.source }], delta: 0 } : nothing()
  }
  const duration = round((frames / fps) * speed)
  if (fade?.source) {
    if (near(fade.duration, duration)) return { edits: [], delta: asked }
    return { edits: [{ kind: "set", source: fade.source, props: { duration } }], delta: frames / fps }
  }
  const props = { type: "gain", duration, ...(phase === "out" && { phase }) }
  const insert: TimeEdit = { kind: "insert", parent: clip.source, tag: "animation", props }
  return { edits: [insert], delta: frames / fps }
}

/** The fade that a clip's element has. */
export function gainFade(clip: SceneNode, phase: FadePhase): { node: SceneNode; duration: number } | undefined {
  const node = clip.childrenOf("animation").find(({ props }) => {
    return props.type === "gain" && !props.hidden && (props.phase === "out") === (phase === "out")
  })
  return node && { node, duration: writtenTime(node.props.duration) ?? 1 }
}
