/*
 * Groups muted videos and audio elements by the file they play, then has pairApart match the two
 * within each file. Both groups pass through byFile, which turns a node's span, source start and
 * rate into the stretch of the file that it plays.
 */
import { playbackRate, type SceneNode } from "../../../../runtime/scene/node"
import { writtenTime } from "../../../../shared/time"
import type { SceneReader } from "../tracks"
import { type Played, pairApart } from "./apart"

interface PlayedNode extends Played {
  node: SceneNode
}

type Reader = Pick<SceneReader, "span">

/**
 * The muted videos whose sound is an element of its own, as unlinking leaves them, each with that sound, wherever it has
 * been moved since.
 */
export function soundApart(nodes: readonly SceneNode[], reader: Reader): Map<SceneNode, SceneNode> {
  const apart = new Map<SceneNode, SceneNode>()
  const muted = nodes.filter(({ tag, props }) => tag === "video" && props.muted)
  if (muted.length === 0) return apart
  const sounds = byFile(
    nodes.filter(({ tag }) => tag === "audio"),
    reader,
  )
  if (sounds.size === 0) return apart
  const videos = byFile(muted, reader)
  for (const [src, heard] of sounds) {
    for (const [video, sound] of pairApart(videos.get(src) ?? [], heard)) apart.set(video.node, sound.node)
  }
  return apart
}

function byFile(nodes: readonly SceneNode[], reader: Reader): Map<string, PlayedNode[]> {
  const files = new Map<string, PlayedNode[]>()
  for (const node of nodes) {
    const { src } = node.props
    const span = reader.span(node)
    // A node without a file or a span can't be compared, so it never enters a pair.
    if (typeof src !== "string" || !span) continue
    const from = writtenTime(node.props.sourceIn) ?? 0
    const rate = playbackRate(node)
    // A span of 10 to 14 with a source start of 2 at rate 2 plays 2 to 10 of the file, whose zero
    // falls at 9.
    const played = { node, from, to: from + (span[1] - span[0]) * rate, zero: span[0] - from / rate }
    const ofFile = files.get(src)
    if (ofFile) ofFile.push(played)
    else files.set(src, [played])
  }
  return files
}
