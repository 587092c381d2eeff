// `syncTo`: a clip lies where its recording lines up with another one.

import { round } from "../../shared/numbers"
import { MEDIA_TAGS } from "../../shared/source/tags"
import { frameRateOf, isCut, playbackRate, type SceneNode, sceneOf, sourceTimeOf, timeOf } from "../scene/node"
import type { MediaLookup } from "./media-lookup"
import { clockInside, SCENE_CLOCK, type SceneClock, sceneTime } from "./scene-clock"
import type { Spans } from "./spans"

/**
 * When a clip starts on its parent's clock: where it is synced to, or where its props put it, as long as that is being
 * measured. A synced start is not put on the frame grid, which would undo the sync by up to a frame.
 */
export function clipStart(clip: SceneNode, media: MediaLookup, spans: Spans): { start: number; isMeasured: boolean } {
  const start = place(clip, media, spans, [])
  return { start: start ?? ownStart(clip), isMeasured: start !== null }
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
  return node.props.syncTo ? Math.floor((seconds + 1e-6) * fps) / fps : round(seconds)
}

/** The clip's start, or null while it is being measured. `placing` are the clips that wait for this one. */
function place(clip: SceneNode, media: MediaLookup, spans: Spans, placing: readonly SceneNode[]): number | null {
  const { syncTo, src } = clip.props
  if (syncTo === undefined || syncTo === null) return ownStart(clip)
  const refuse = (message: string) => {
    spans.report(clip, message)
    return ownStart(clip)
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
  const reference = target.props.src
  const measured = typeof reference === "string" && typeof src === "string" ? media.sync?.(reference, src) : null
  if (!measured) return null
  if ("error" in measured) return refuse(measured.error)
  const targetStart = place(target, media, spans, [...placing, clip])
  if (targetStart === null) return null
  const { offset, confidence } = measured
  spans.synced.set(clip, { to: target, offset, confidence })
  const sourceGap = offset - sourceIn(target) + sourceIn(clip)
  return (sceneTime(targetClock, targetStart) + sourceGap / speed - clock.offset) / clock.scale
}

const ownStart = (clip: SceneNode) => timeOf(clip, "start") ?? 0
const sourceIn = (clip: SceneNode) => sourceTimeOf(clip, "sourceIn") ?? 0

/** By the props of what holds the node: its spans may not be known yet. */
function parentClock({ parent }: SceneNode): SceneClock {
  if (!parent || parent.tag === "scene" || parent.tag === "stage") return SCENE_CLOCK
  return clockInside(parentClock(parent), { origin: ownStart(parent), rate: playbackRate(parent) })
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
