import type { SceneNode } from "../../../runtime/scene/node"
import type { Spans } from "../../../runtime/timing/spans"
import type { OfflineMedia } from "../../../shared/export/offline"
import { srcFileName } from "../../../shared/media/src-name"
import { CONTAINER_TAGS } from "../../../shared/source/tags"
import { filesOf } from "../../host/media/named-files"
import { sceneClips, type Window } from "./scene-clips"

/** What is wrong with a file, by each `src` that names it. */
export interface InspectedMedia {
  errors: ReadonlyMap<string, string>
  captionsFailure(captions: SceneNode): string | undefined
}

/**
 * The files that the part of the scene needs and that are missing or damaged, each with the clips that need it, and the
 * captions that can't be made.
 */
export function offlineMedia(media: InspectedMedia, scene: SceneNode, spans: Spans, window: Window): OfflineMedia[] {
  const missing = new Map<string, OfflineMedia>()
  const clips = Array.from(sceneClips(scene, spans, window), ({ node }) => node)
  for (const node of [scene, ...clips]) {
    for (const src of new Set(filesIn(node))) {
      const reason = media.errors.get(src)
      if (reason === undefined) continue
      const file = missing.get(src) ?? { src, name: srcFileName(src), clips: [], reason }
      file.clips.push(node.id ?? node.tag)
      missing.set(src, file)
    }
  }
  const captions = clips.flatMap((node): OfflineMedia[] => {
    const reason = node.tag === "captions" ? media.captionsFailure(node) : undefined
    return reason === undefined ? [] : [{ src: "", name: "captions", clips: [node.id ?? node.tag], reason }]
  })
  return [...missing.values(), ...captions]
}

/** What stands in a box is a part of it; what a container holds are clips by themselves. */
function filesIn(node: SceneNode): string[] {
  const isHolder = node.tag === "scene" || CONTAINER_TAGS.has(node.tag)
  const inside = isHolder || node.tag === "html" ? [] : node.nodeChildren().filter(({ props }) => !props.hidden)
  return [...filesOf(node), ...inside.flatMap(filesIn)]
}
