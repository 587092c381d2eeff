import type { SceneNode } from "../../../../runtime/scene/node"
import type { Clip, Lane, Tracks } from "../tracks"

const LANES = ["captions", "video", "audio"] as const

/** The new lanes with the clips that didn't change as they were, so that a timeline draws only those that did. */
export function keepClips(before: Tracks, tracks: Tracks): Tracks {
  const kept = { ...tracks }
  for (const side of LANES) {
    const known = new Map<SceneNode, Clip>()
    for (const { clips } of before[side]) for (const clip of clips) known.set(clip.node, clip)
    const keep = (clip: Clip) => {
      const last = known.get(clip.node)
      return last && isSame(last, clip) ? last : clip
    }
    kept[side] = tracks[side].map((lane): Lane => ({ ...lane, clips: lane.clips.map(keep) }))
  }
  return kept
}

const isSame = (a: Clip, b: Clip) =>
  a.owner === b.owner && a.start === b.start && a.end === b.end && a.linked === b.linked
