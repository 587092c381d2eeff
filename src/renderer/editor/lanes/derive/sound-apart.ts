import { playbackRate, type SceneNode } from "../../../../runtime/scene/node"
import { writtenTime } from "../../../../shared/time"
import type { SceneReader } from "../tracks"

/** Two clips play the same part of a file when they share more than this, in seconds. */
const TOUCH = 0.001

/**
 * The muted videos whose sound is an element of its own, as unlinking leaves them, wherever that has been moved since.
 * One sound serves one video.
 */
export function soundApart(nodes: readonly SceneNode[], reader: SceneReader): Set<SceneNode> {
  const apart = new Set<SceneNode>()
  const muted = nodes.filter(({ tag, props }) => tag === "video" && props.muted)
  if (muted.length === 0) return apart
  const sounds = new Map<unknown, Part[]>()
  for (const node of nodes) {
    const { src } = node.props
    if (node.tag !== "audio" || typeof src !== "string") continue
    const part = playedPart(node, reader)
    const ofFile = sounds.get(src)
    if (part && ofFile) ofFile.push(part)
    else if (part) sounds.set(src, [part])
  }
  for (const node of muted) {
    const left = sounds.get(node.props.src)
    const seen = left && playedPart(node, reader)
    if (!seen) continue
    const found = left.findIndex((heard) => seen.from < heard.to - TOUCH && heard.from < seen.to - TOUCH)
    if (found === -1) continue
    left.splice(found, 1)
    apart.add(node)
  }
  return apart
}

/** The seconds of its file that a clip plays. */
interface Part {
  from: number
  to: number
}

function playedPart(node: SceneNode, reader: SceneReader): Part | undefined {
  const span = reader.span(node)
  const from = writtenTime(node.props.sourceIn) ?? 0
  return span && { from, to: from + (span[1] - span[0]) * playbackRate(node) }
}
