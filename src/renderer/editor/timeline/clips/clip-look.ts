// What a clip says about itself at a glance: its colour, speed and effects, and where its media ends.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Span } from "../../../../runtime/timing/spans"
import { clipColor } from "../../lanes/colors"
import type { Clip, Side } from "../../lanes/tracks"
import type { Selection } from "../../project/selection/selection"

/** Each channel goes that share of the way to white. */
export const lightened = (color: string, share: number) =>
  mapChannels(color, (channel) => Math.round(channel + (255 - channel) * share))

const halved = (color: string) => mapChannels(color, (channel) => Math.floor(channel / 2))

function mapChannels(color: string, change: (channel: number) => number): string {
  const channels = [1, 3, 5].map((at) => change(Number.parseInt(color.slice(at, at + 2), 16)))
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`
}

export function clipFill(tag: string, isDisabled: boolean, isSelected: boolean): string {
  const color = clipColor(tag)
  if (isDisabled) return halved(color)
  return isSelected ? lightened(color, 0.06) : color
}

/** A part of a cut clip is selected with the whole, too, and a clip of a layer with that. */
export const isSelected = (selection: Selection, { node, owner }: Clip) =>
  selection.isSelected(node.source) ||
  selection.isSelected(owner.source) ||
  (node instanceof CutPart && selection.isSelected(node.cut.source))

/** Whether the clip is neither seen nor heard where it lies. */
export const isDisabled = ({ node, owner, side }: Clip) =>
  Boolean(node.props.hidden || owner.props.hidden || (side === "audio" && node.props.muted))

/** "[50%]"; nothing at the media's own speed. */
export function speedLabel(rate: number): string {
  return Math.abs(rate - 1) > 1e-6 ? `[${Math.round(rate * 100)}%]` : ""
}

const EFFECT_TAGS: ReadonlySet<string> = new Set(["effect", "stroke", "shadow", "mask"])

/** Whether the clip has effects, or at least its own opacity, motion or volume. Its sound and its picture differ. */
export function fxOf({ props, children }: SceneNode, side: Side): "effect" | "intrinsic" | undefined {
  const differs = (prop: string, fallback: number) => {
    const value = props[prop]
    return typeof value === "number" && Math.abs(value - fallback) > 1e-9
  }
  const isKeyed = (isSound: boolean) =>
    children.some((child) => child.tag === "keyframeTrack" && (child.props.property === "volume") === isSound)
  if (side === "audio") return differs("volume", 0) || isKeyed(true) ? "intrinsic" : undefined
  if (children.some((child) => EFFECT_TAGS.has(child.tag) && !child.props.hidden)) return "effect"
  const isOwn =
    differs("opacity", 1) ||
    differs("rotation", 0) ||
    ["scale", "scaleX", "scaleY"].some((prop) => differs(prop, 1)) ||
    isKeyed(false) ||
    children.some((child) => child.tag === "animation" && child.props.type !== "gain" && !child.props.hidden)
  return isOwn ? "intrinsic" : undefined
}

/** At which of its ends the clip has no more media. */
export function mediaEnds(
  { start, end, rate, sourceIn }: Pick<Span, "start" | "end" | "rate" | "sourceIn">,
  duration: number | undefined,
  fps: number,
): { head: boolean; tail: boolean } {
  const last = sourceIn + (end - start) * (rate || 1)
  return { head: sourceIn <= 0, tail: Boolean(duration) && last >= duration! - 1 / Math.max(1, fps) }
}
