// Clips that a drag takes out of their layer. A layer takes its lane from its first clip to its last: one that goes past
// other clips of that lane would take the whole layer to another.

import { isClipPath, type SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import { PAINT_TAGS, STYLE_TAGS } from "../../../../shared/source/tags"
import { placeNew } from "../../cuts/paste/paste"
import { type Moving, planMove } from "../../cuts/time/move"
import { isLooped } from "../../elements/looped"
import { isFreeForLayer } from "../../lanes/landing/free-lanes"
import type { Timeline } from "../timeline"

export interface Leaving {
  /** In place of those that move the clips within their layers. */
  edits: Edit[]
  clips: readonly Moving[]
  /** Has them stay on the lanes of the layers that they were in. */
  keepLanes(): void
}

export function leaveLayers({ project, lanes }: Timeline, moving: readonly Moving[], by: number): Leaving {
  const tracks = lanes.tracks()
  const scene = project.picture.scene()
  const clips = moving.filter((clip) => {
    const layer = clip.node.parent
    if (!scene || layer?.tag !== "sequence" || layer.parent !== scene || !canLeave(clip, layer, scene)) return false
    const together = moving.filter(({ node }) => node.parent === layer)
    const staying = layer.children.filter((node) => together.every((each) => each.node !== node))
    const spans = staying.flatMap((node) => {
      const span = project.picture.sceneSpan(node)
      return span ? [span] : []
    })
    if (spans.length === 0 || (together.length > 1 && together.some(({ node }) => node.props.transition))) return false
    const first = Math.min(...spans.map(([start]) => start))
    const last = Math.max(...spans.map(([, end]) => end))
    const between = { start: Math.min(last, clip.to + by), end: Math.max(first, clip.from + by) }
    return between.start < between.end && !isFreeForLayer(tracks, layer, between)
  })
  const landed = clips.map(({ node: { source, parent } }) => {
    const key = tracks.keys.get(parent!)!
    return { source: source!, asked: { video: tracks.lanes.video[key], audio: tracks.lanes.audio[key] } }
  })
  return {
    clips,
    edits: clips.flatMap((clip): Edit[] => {
      const { source, parent, props } = clip.node
      const inScene = { ...clip, start: clip.start + clip.from - clip.seen, seen: clip.from, end: clip.to }
      return [
        ...planMove([inScene], by, project.picture.fps()),
        ...(props.transition ? [{ kind: "set" as const, source: source!, props: { transition: undefined } }] : []),
        { kind: "move", source: source!, parent: scene!.source!, after: parent!.source! },
      ]
    }),
    keepLanes() {
      if (landed.length > 0) project.view.setTracks({ placed: placeNew(project.view.tracks().placed, landed) })
    },
  }
}

/** Whether a clip looks, sounds and plays outside of its layer as it does inside. */
function canLeave({ node, seen, end, from, to }: Moving, layer: SceneNode, scene: SceneNode): boolean {
  const isWritten = [node, layer].every(
    (each) => each.source !== undefined && !isLooped(each) && each.uses === scene.uses,
  )
  const isPlain =
    Object.keys(layer.props).every((name) => name.startsWith("__") || LAYER_PROPS.has(name)) &&
    !layer.children.some((child) => STYLE_TAGS.has(child.tag) || PAINT_TAGS.has(child.tag) || isClipPath(child))
  // Captions and synced clips find their clip only beside them.
  const isAlone = !layer.children.some(({ tag, props }) => tag === "captions" || props.syncTo != null)
  return isWritten && isPlain && isAlone && Math.abs(to - from - (end - seen)) < 1e-6
}

const LAYER_PROPS: ReadonlySet<string> = new Set(["id", "name", "start", "end"])
