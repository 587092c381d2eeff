import type { SceneNode } from "../../../../runtime/scene/node"

/** Leads from each clip of a new build to the one of the last build whose place it takes: that played the same file there. */
export function forebearsOf(root: SceneNode, lastRoot: SceneNode): Map<number, number> {
  const forebears = new Map<number, number>()
  const last = clipsByPlace(lastRoot)
  for (const [place, clips] of clipsByPlace(root)) {
    for (const [i, clip] of clips.entries()) {
      const forebear = last.get(place)?.[i]
      if (forebear !== undefined) forebears.set(clip, forebear)
    }
  }
  return forebears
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
