// `syncTo`: a clip lies where its recording lines up with another one.

import { round } from "../../shared/numbers"
import { MEDIA_TAGS } from "../../shared/source/tags"
import { frameRateOf, isCut, playbackRate, type SceneNode, sceneOf } from "../scene/node"
import type { MediaLookup } from "./media-lookup"
import { clockInside, SCENE_CLOCK, type SceneClock, sceneTime } from "./scene-clock"
import type { Spans } from "./spans"
import { type Head, headOf, sourceInOf } from "./trim"

/** Where a clip starts on its parent's clock, by its props or by the sound of another clip; null while that is measured. */
export function clipHead(clip: SceneNode, media: MediaLookup, spans: Spans): Head | null {
  return place(clip, media, spans, [])
}

/** The clip that `syncTo` names, or a sentence that says why it can't be one. */
export function syncTarget(node: SceneNode): SceneNode | string {
  const { syncTo } = node.props
  if (typeof syncTo !== "string" || !syncTo) {
    return "syncTo must be the id of a <video> or <audio> in the same scene."
  }
  const scene = sceneOf(node)
  const target = scene && named(scene, syncTo)
  if (!target) return `syncTo names "${syncTo}", but no element in this scene has that id.`
  if (target === node) return `syncTo names "${syncTo}", which is this element. Name the clip to line up with.`
  if (!MEDIA_TAGS.has(target.tag)) {
    return `syncTo names "${syncTo}", a <${target.tag}>. Name a <video> or <audio> with sound.`
  }
  if (isCut(target)) {
    const reason = "a cut clip, whose ranges no other clip can follow in one piece"
    return `syncTo names "${syncTo}", ${reason}. Sync to the uncut recording, or give this clip the same keep.`
  }
  return target
}

/** Where the second half of a clip that is split `seconds` into its source starts in it. */
export function splitSourceIn(node: SceneNode, seconds: number): number {
  // A synced clip lies off the frame grid: starting a bit early plays the same moment, starting late leaves a gap.
  const fps = frameRateOf(node)
  if (node.props.syncTo) return Math.floor((seconds + 1e-6) * fps) / fps
  return round(seconds)
}

/** `placing` are the clips that wait for this one. */
function place(clip: SceneNode, media: MediaLookup, spans: Spans, placing: readonly SceneNode[]): Head | null {
  const { syncTo, src } = clip.props
  if (syncTo === undefined || syncTo === null) return headOf(clip)
  const refuse = (message: string) => {
    spans.report(clip, message)
    return headOf(clip)
  }
  const target = syncTarget(clip)
  if (typeof target === "string") return refuse(target)
  if (placing.includes(target)) {
    return refuse(
      `syncTo goes round in a circle through "${target.id}". Leave one clip out of it to anchor the others.`,
    )
  }
  const clock = parentClock(clip)
  const targetClock = parentClock(target)
  const speed = playbackRate(clip) / clock.scale
  const targetSpeed = playbackRate(target) / targetClock.scale
  if (Math.abs(speed - targetSpeed) > 1e-6) {
    const speeds = `this one plays at ${round(speed, 6)}x and "${syncTo}" at ${round(targetSpeed, 6)}x`
    return refuse(`syncTo needs both clips at one speed, but ${speeds}.`)
  }
  const { src: heard } = target.props
  const measured = typeof heard === "string" && typeof src === "string" ? media.sync?.(heard, src) : null
  if (!measured) return null
  if ("error" in measured) return refuse(measured.error)
  const reference = place(target, media, spans, [...placing, clip])
  if (!reference) return null
  const { offset, confidence } = measured
  spans.synced.set(clip, { to: target, offset, confidence })
  const sourceIn = sourceInOf(clip)
  const at = sceneTime(targetClock, reference.start) + (offset - reference.sourceIn + sourceIn) / speed
  // On the frame grid the clip would be up to a frame out of sync.
  return { start: (at - clock.offset) / clock.scale, sourceIn, isBetweenFrames: true }
}

/** By the props of what holds the node: its spans may not be known yet. */
function parentClock({ parent }: SceneNode): SceneClock {
  if (!parent || parent.tag === "scene" || parent.tag === "stage") return SCENE_CLOCK
  return clockInside(parentClock(parent), { origin: headOf(parent).start, rate: playbackRate(parent) })
}

/** The elements of each scene by id and by address, as of a shape of its world. */
const names = new WeakMap<SceneNode, { shape: number | undefined; nodes: Map<string, SceneNode> }>()

function named(scene: SceneNode, name: string): SceneNode | undefined {
  const shape = scene.world?.shape
  const known = names.get(scene)
  if (known && shape !== undefined && known.shape === shape) return known.nodes.get(name)
  const nodes = new Map<string, SceneNode>()
  for (const node of scene.walk()) {
    if (node.isText) continue
    for (const key of [node.id, node.source]) if (key !== undefined && !nodes.has(key)) nodes.set(key, node)
  }
  names.set(scene, { shape, nodes })
  return nodes.get(name)
}
