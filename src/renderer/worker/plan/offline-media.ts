import type { SceneNode } from "../../../runtime/scene/node"
import type { MediaLookup } from "../../../runtime/timing/media-lookup"
import type { Spans } from "../../../runtime/timing/spans"
import type { OfflineMedia } from "../../../shared/export/offline"
import { srcFileName } from "../../../shared/media/src-name"
import { sceneClips, type Window } from "./scene-clips"

const MEDIA_TAGS: ReadonlySet<string> = new Set(["video", "audio", "image", "lottie"])

/** The files that the part of the scene needs and that can't be read, each with the clips that miss it. */
export function offlineMedia(media: MediaLookup, scene: SceneNode, spans: Spans, window: Window): OfflineMedia[] {
  const missing = new Map<string, OfflineMedia>()
  for (const { node } of sceneClips(scene, spans, window)) {
    const { src } = node.props
    if (!MEDIA_TAGS.has(node.tag) || typeof src !== "string" || !src) continue
    const reason = media.info(src, node)?.error
    if (!reason) continue
    const file = missing.get(src) ?? { src, name: srcFileName(src), clips: [], reason }
    file.clips.push(node.id ?? node.tag)
    missing.set(src, file)
  }
  return [...missing.values()]
}
