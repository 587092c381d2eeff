// The rows of keyframes below an open lane: one for each animated prop of each of its clips.

import type { SceneNode } from "../../../../runtime/scene/node"
import { type Clip, keyOf, type Lane } from "../tracks"

export interface KeyRow {
  key: string
  clip: Clip
  /** The `<keyframeTrack>`. */
  track: SceneNode
}

/** Their keys run on the clock of the clip that they stand in. */
const HOLDERS: ReadonlySet<string> = new Set(["effect", "stroke", "shadow", "animation"])

export function keyRows({ side, clips }: Pick<Lane, "side" | "clips">): KeyRow[] {
  if (side === "caption") return []
  // A video's rows stand below its picture.
  const shown = side === "audio" ? clips.filter(({ node }) => node.tag === "audio") : clips
  return shown.flatMap((clip) => tracksIn(clip.node).map((track) => ({ key: keyOf(track), clip, track })))
}

function tracksIn({ children }: SceneNode): SceneNode[] {
  return children.flatMap((child) => {
    if (child.tag === "keyframeTrack") return child
    return HOLDERS.has(child.tag) ? child.childrenOf("keyframeTrack") : []
  })
}

/** The time of the next key after the playhead, or of the last one before it. */
export function neighbourKey(times: readonly number[], playhead: number, step: 1 | -1): number | undefined {
  const ahead = times.filter((time) => (time - playhead) * step > 0.001)
  return ahead.length > 0 ? step * Math.min(...ahead.map((time) => time * step)) : undefined
}
