import { playbackRate, type SceneNode } from "../../../../runtime/scene/node"
import { writtenTime } from "../../../../shared/time"
import type { SceneReader } from "../tracks"
import { type Played, pairApart } from "./apart"

interface PlayedNode extends Played {
  node: SceneNode
}

/**
 * The muted videos whose sound is an element of its own, as unlinking leaves them, wherever that has been moved since.
 * One sound serves one video.
 */
export function soundApart(nodes: readonly SceneNode[], reader: SceneReader): Set<SceneNode> {
  const muted = nodes.filter(({ tag, props }) => tag === "video" && props.muted)
  if (muted.length === 0) return new Set()
  const sounds = byFile(
    nodes.filter(({ tag }) => tag === "audio"),
    reader,
  )
  if (sounds.size === 0) return new Set()
  const videos = byFile(muted, reader)
  const apart = Array.from(sounds, ([src, heard]) => [...pairApart(videos.get(src) ?? [], heard).keys()])
  return new Set(apart.flat().map(({ node }) => node))
}

function byFile(nodes: readonly SceneNode[], reader: SceneReader): Map<string, PlayedNode[]> {
  const files = new Map<string, PlayedNode[]>()
  for (const node of nodes) {
    const { src } = node.props
    const span = reader.span(node)
    if (typeof src !== "string" || !span) continue
    const from = writtenTime(node.props.sourceIn) ?? 0
    const rate = playbackRate(node)
    const played = { node, from, to: from + (span[1] - span[0]) * rate, zero: span[0] - from / rate }
    const ofFile = files.get(src)
    if (ofFile) ofFile.push(played)
    else files.set(src, [played])
  }
  return files
}
