// How loud an element is, for the live mix and for exports.

import { writtenTime } from "../../shared/time"
import { numberOr } from "../prop-numbers"
import type { SceneNode } from "../scene/node"
import { activeAnimations, animatedGainDb, type ClipTime } from "./presets"

/** A volume as written, in dB; minus infinity is silence. */
export function decibels(volume: unknown): number {
  return volume === Number.NEGATIVE_INFINITY ? volume : numberOr(volume, 0)
}

/** What the node's fades add to its volume now, in dB; minus infinity is silence. */
export function gainDb(node: SceneNode, clip: ClipTime): number {
  let gain = 0
  for (const animation of activeAnimations(node, clip)) gain += animatedGainDb(animation)
  return gain
}

/** How long the node's sound fades in and out, in seconds. */
export function gainFades(node: SceneNode): { fadeIn: number; fadeOut: number } {
  const fades = { fadeIn: 0, fadeOut: 0 }
  for (const { tag, props } of node.children) {
    if (tag !== "animation" || props.type !== "gain" || props.hidden) continue
    fades[props.phase === "out" ? "fadeOut" : "fadeIn"] = writtenTime(props.duration) ?? 1
  }
  return fades
}
