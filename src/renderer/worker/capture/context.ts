import type { SceneNode } from "../../../runtime/scene/node"
import { sceneMarkers } from "../../../runtime/timing/markers"
import { round } from "../../../shared/numbers"
import type { FilmContext, FilmOrder } from "../../../shared/worker/films"
import { type ExactMount, lengthOf, rateOf, SOON_MS, settleCaptions, withMount } from "../exact-frame"

/** What an agent should know of a project before it works on it. */
export function context(film: FilmOrder): Promise<FilmContext> {
  return withMount(film, async (mount) => {
    const { media, world } = mount
    // Captions without a file are made from the scene's sound. Those that are there, or can't be made, are known soon.
    await settleCaptions(mount, world.root, SOON_MS)
    return {
      fontFamilies: fontFamilies(),
      generations: media.generations,
      scenes: world.scenes().map((scene) => sceneFacts(mount, scene)),
    }
  })
}

function fontFamilies(): string[] {
  const loaded = Array.from(document.fonts, ({ family }) => family.replace(/^(["'])(.*)\1$/, "$2"))
  return [...new Set(["Inter", ...loaded])].sort()
}

function sceneFacts(mount: ExactMount, scene: SceneNode) {
  const { name, width, height, active } = scene.props
  const spans = mount.spans()
  return {
    id: scene.id,
    name: name ?? null,
    width,
    height,
    fps: round(rateOf(mount, scene, spans)),
    duration: round(lengthOf(scene, spans)),
    active: Boolean(active),
    markers: sceneMarkers(scene).map(({ id, time, duration, name, comment, label }) => ({
      id: id ?? null,
      time,
      duration,
      name,
      comment,
      color: label,
    })),
  }
}
