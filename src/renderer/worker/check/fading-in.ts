import { CutPart, type SceneNode } from "../../../runtime/scene/node"
import { sceneSpan } from "../../../runtime/timing/scene-clock"
import type { ExactMount } from "../exact-frame"
import { isFaded } from "./survey"

/** The parts of an element's life at which to look, those first at which most have arrived. */
const MOMENTS = [1 / 2, 1 / 4, 3 / 4, 1 / 8, 7 / 8, 1 / 16, 15 / 16]
/** Each look has the project compute a moment of its scene. Whom none is left for gets the benefit of the doubt. */
const MOST_LOOKS = 100

/**
 * Tells which elements code fades in: they are transparent at the scene's first moment, which is all that the tree
 * shows, and not for the rest of their lives.
 */
export async function findFadingIn(mount: ExactMount, root: SceneNode): Promise<(node: SceneNode) => boolean> {
  const spans = mount.spans()
  const faded = new Map<string | undefined, readonly [start: number, end: number]>()
  for (const node of root.walk()) {
    const life = isFaded(node) && node.source ? sceneSpan(spans, node) : undefined
    if (life) faded.set(node.source, life)
  }
  const fadingIn = new Set<string | undefined>()
  const seen = new Set<number>()
  for (const moment of MOMENTS) {
    for (const [source, [start, end]] of [...faded]) {
      const time = start + (end - start) * moment
      if (!faded.has(source) || seen.has(time)) continue
      if (seen.size === MOST_LOOKS) {
        if (moment === MOMENTS[0]) fadingIn.add(source)
        continue
      }
      seen.add(time)
      mount.host.setTime(time)
      await mount.sync()
      for (const node of root.walk()) {
        const life = faded.get(node.source)
        if (!life || isFaded(node) || time < life[0] || time >= life[1]) continue
        faded.delete(node.source)
        fadingIn.add(node.source)
      }
    }
  }
  if (seen.size > 0) {
    mount.host.setTime(0)
    await mount.sync()
  }
  return (node) => fadingIn.has((node instanceof CutPart ? node.cut : node).source)
}
