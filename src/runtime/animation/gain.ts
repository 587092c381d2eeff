// How loud an element is, for the live mix and for exports.

import { writtenTime } from "../../shared/time"
import { numberOr } from "../prop-numbers"
import type { SceneNode } from "../scene/node"
import { type ClipTime, gainCurve } from "./presets"

/** A volume as written, in dB; minus infinity is silence. */
export function decibels(volume: unknown): number {
  return volume === Number.NEGATIVE_INFINITY ? volume : numberOr(volume, 0)
}

/** A fade of sound. Before it and behind it its first and its last level hold. */
export interface GainFade {
  /** Seconds since the clip started. */
  start: number
  seconds: number
  isOut: boolean
}

/** The node's fades of sound. Unlike what is seen they lie between frames too: some only take the edge off a cut. */
export function gainFades(node: SceneNode, { rate, duration }: Omit<ClipTime, "u">): GainFade[] {
  const fades: GainFade[] = []
  for (const { tag, props } of node.children) {
    if (tag !== "animation" || props.type !== "gain" || props.hidden) continue
    const seconds = (writtenTime(props.duration) ?? 1) / (rate || 1)
    const delay = (writtenTime(props.delay) ?? 0) / (rate || 1)
    const isOut = props.phase === "out"
    if (seconds > 0) fades.push({ start: isOut ? duration - delay - seconds : delay, seconds, isOut })
  }
  return fades
}

/** The share of the full level that a fade leaves at a second of its clip. */
export function fadeLevel({ start, seconds, isOut }: GainFade, time: number): number {
  const level = gainCurve((time - start) / seconds)
  return isOut ? 1 - level : level
}

/** What the node's fades add to its volume now, in dB; minus infinity is silence. */
export function gainDb(node: SceneNode, clip: ClipTime): number {
  const level = gainFades(node, clip).reduce((level, fade) => level * fadeLevel(fade, clip.u), 1)
  return 20 * Math.log10(level)
}
