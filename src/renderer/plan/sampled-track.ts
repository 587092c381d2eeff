/*
 * Turns a clip's keyframed volume or pan into pairs of time and value, one for each STEP, with
 * times counted from the clip's `from`. Both exports run the same loop and differ only in the
 * property and in how its raw value is read. A clip without a keyframe track for the property
 * gives undefined.
 */
import { decibels } from "../../runtime/animation/gain"
import { sampleTracks } from "../../runtime/animation/keyframes"
import type { SceneNode } from "../../runtime/scene/node"
import { clampPan } from "../../shared/export/pan"
import type { SampledTrack } from "../../shared/export/plan"
import { round } from "../../shared/numbers"
import { type SceneClip, sourceTime } from "./scene-clips"

const STEP = 0.01

/** The clip's keyframed volume in dB, with the scene's. */
export function volumeTrack(clip: SceneClip, sceneDb: number): SampledTrack | undefined {
  return sampledTrack(clip, "volume", (volume) => decibels(volume) + sceneDb)
}

export function panTrack(clip: SceneClip): SampledTrack | undefined {
  return sampledTrack(clip, "pan", clampPan)
}

export function trackOf(node: SceneNode, property: string): SceneNode | undefined {
  return node.childrenOf("keyframeTrack").find((track) => track.props.property === property)
}

function sampledTrack(clip: SceneClip, property: string, read: (value: unknown) => number): SampledTrack | undefined {
  const { node, from, to } = clip
  if (!trackOf(node, property)) return undefined
  const samples: [number, number][] = []
  // Counted, since steps that are added up would drift over a long clip.
  for (let i = 0; from + i * STEP < to + STEP / 2; i++) {
    // The loop runs up to half a step past the end: 0.027 s give a fourth sample at 0.03, drawn
    // back to 0.027.
    const time = Math.min(from + i * STEP, to)
    // Stays the value when sampling reports nothing for this property.
    let value = node.props[property]
    sampleTracks(node, sourceTime(clip, time), (name, sampled) => {
      if (name === property) value = sampled
    })
    samples.push([round(time - from, 4), read(value)])
  }
  return samples
}
