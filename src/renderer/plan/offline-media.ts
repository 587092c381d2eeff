import type { SceneNode } from "../../runtime/scene/node"
import type { Spans } from "../../runtime/timing/spans"
import type { Lack, OfflineMedia } from "../../shared/export/offline"
import { srcFileName } from "../../shared/media/src-name"
import { CONTAINER_TAGS } from "../../shared/source/tags"
import { filesOf } from "../host/media/named-files"
import { sceneClips, type Window } from "./scene-clips"

/** What is known of a film's files after a look into them. */
export interface InspectedMedia {
  /** What is wrong with a file, by each `src` that names it. */
  errors: ReadonlyMap<string, string>
  lacksOf(element: SceneNode): readonly Lack[]
}

/**
 * The files that the part of the scene needs and that are missing or damaged, and whatever else an element lacks that
 * shows all the same. Each comes with the clips that need it.
 */
export function offlineMedia(media: InspectedMedia, scene: SceneNode, spans: Spans, window: Window): OfflineMedia[] {
  const missing = new Map<string, OfflineMedia>()
  const clips = Array.from(sceneClips(scene, spans, window), ({ node }) => node)
  for (const node of [scene, ...clips]) {
    for (const [key, lack] of lacksIn(media, partsOf(node))) {
      const entry = missing.get(key) ?? { ...lack, clips: [] }
      entry.clips.push(node.id ?? node.tag)
      missing.set(key, entry)
    }
  }
  return [...missing.values()]
}

/** What a film lacks as a whole whose code waited for data in vain. */
export const lostData = (why: string, { id, tag }: SceneNode): OfflineMedia => ({
  kind: "data",
  src: "",
  name: "data",
  clips: [id ?? tag],
  reason: `Data that the film waits for didn't come: ${why}`,
})

/** Each once, however many of the parts lack it. */
function lacksIn(media: InspectedMedia, parts: readonly SceneNode[]): Map<string, Omit<OfflineMedia, "clips">> {
  const files = parts.flatMap(filesOf).flatMap((src) => {
    const reason = media.errors.get(src)
    return reason === undefined ? [] : { src, name: srcFileName(src), reason }
  })
  const others = parts.flatMap((part) => media.lacksOf(part)).map((lack) => ({ src: "", ...lack }))
  return new Map([...files, ...others].map((lack) => [Object.values(lack).join("\n"), lack]))
}

/** What stands in a box is a part of it; what a container holds are clips by themselves. */
function partsOf(node: SceneNode): SceneNode[] {
  const isHolder = node.tag === "scene" || CONTAINER_TAGS.has(node.tag)
  const inside = isHolder || node.tag === "html" ? [] : node.nodeChildren().filter(({ props }) => !props.hidden)
  return [node, ...inside.flatMap(partsOf)]
}
