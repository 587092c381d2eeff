import type { SceneNode } from "../../../../runtime/scene/node"

/** Leads from each clip of a tree to the one in a new build that takes its place: it plays the same file there. */
export function heirsOf(last: SceneNode, next: SceneNode): Map<number, number> {
  const heirs = new Map<number, number>()
  const standing = clipsByPlace(next)
  for (const [place, clips] of clipsByPlace(last)) {
    for (const [i, clip] of clips.entries()) {
      const heir = standing.get(place)?.[i]
      if (heir !== undefined) heirs.set(clip, heir)
    }
  }
  return heirs
}

/** A loop renders several clips at one address. */
function clipsByPlace(root: SceneNode): Map<string, number[]> {
  const clips = new Map<string, number[]>()
  for (const { uid, source, props } of root.walk()) {
    if (source === undefined || !props.src) continue
    const place = `${source}\n${props.src}`
    const others = clips.get(place)
    if (others) others.push(uid)
    else clips.set(place, [uid])
  }
  return clips
}
