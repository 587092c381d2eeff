import type { SceneNode } from "../../../../runtime/scene/node"
import { groupBy } from "../../../../shared/group-by"

/**
 * Leads from each clip of a new build to the one of the last build whose place it takes: that played the same file there.
 * Whoever writes a whole source file anew may leave out the ids that name its places: then clips go by their order.
 */
export function forebearsOf(root: SceneNode, lastRoot: SceneNode): Map<number, number> {
  const forebears = new Map<number, number>()
  const taken = new Set<SceneNode>()
  const [clips, last] = [clipsOf(root), clipsOf(lastRoot)]
  for (const keyOf of [placeOf, fileOf]) {
    const free = groupBy(
      last.filter((clip) => !taken.has(clip)),
      keyOf,
    )
    for (const clip of clips.filter(({ uid }) => !forebears.has(uid))) {
      // A loop renders several clips at one address.
      const forebear = free.get(keyOf(clip))?.shift()
      if (!forebear) continue
      taken.add(forebear)
      forebears.set(clip.uid, forebear.uid)
    }
  }
  return forebears
}

const clipsOf = (root: SceneNode) =>
  [...root.walk()].filter(({ source, props }) => source !== undefined && Boolean(props.src))

const fileOf = ({ tag, props }: SceneNode) => `${tag}\n${props.src}`
const placeOf = (clip: SceneNode) => `${clip.source}\n${fileOf(clip)}`
