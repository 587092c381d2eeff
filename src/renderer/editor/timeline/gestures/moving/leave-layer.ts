// Clips that a drag takes out of their layer. A layer takes its lane from its first clip to its last: one that goes past
// other clips of that lane would take the whole layer to another. Those that dissolve into each other get one of their own.

import { isClipPath, type SceneNode } from "../../../../../runtime/scene/node"
import { groupBy } from "../../../../../shared/group-by"
import type { Address, Edit, EditResult } from "../../../../../shared/source/edits"
import { PAINT_TAGS, STYLE_TAGS } from "../../../../../shared/source/tags"
import { newLayer } from "../../../cuts/paste/layers"
import { placeNew } from "../../../cuts/paste/paste"
import { type Moving, planMove } from "../../../cuts/time/move"
import { isLooped } from "../../../elements/looped"
import { isFreeForLayer } from "../../../lanes/landing/free-lanes"
import type { Timeline } from "../../timeline"

export interface Leaving {
  /** In place of those that move the clips within their layers. */
  edits: Edit[]
  clips: readonly Moving[]
  /** Has them stay on the lanes of the layers that they were in, once they are written. */
  keepLanes(written: Pick<EditResult, "ids">): void
}

export function leaveLayers(timeline: Timeline, moving: readonly Moving[], by: number): Leaving {
  const { project, lanes } = timeline
  const { keys, lanes: known } = lanes.tracks()
  const scene = project.picture.scene()
  const left = [...groupBy(moving, ({ node }) => node.parent)].flatMap(([layer, clips]) => {
    if (!scene || layer?.tag !== "sequence" || layer.parent !== scene) return []
    if (!clips.every((clip) => canLeave(clip, layer, scene)) || !passOthers(timeline, layer, clips, by)) return []
    const key = keys.get(layer)!
    return {
      clips,
      edits: editsOf(layer, clips, scene.source!, by, project.picture.fps()),
      asked: { video: known.video[key], audio: known.audio[key] },
    }
  })
  return {
    clips: left.flatMap(({ clips }) => clips),
    edits: left.flatMap(({ edits }) => edits),
    keepLanes({ ids }) {
      const landed = left.flatMap(({ edits, asked }) =>
        edits.flatMap((edit) => {
          const isIn = "parent" in edit && edit.parent === scene!.source
          return isIn ? { source: ids[edit.source!] ?? edit.source!, asked } : []
        }),
      )
      if (landed.length > 0) project.view.setTracks({ placed: placeNew(project.view.tracks().placed, landed) })
    },
  }
}

/** Whether other clips lie between those and what stays in the layer. */
function passOthers({ project, lanes }: Timeline, layer: SceneNode, moving: readonly Moving[], by: number): boolean {
  const staying = layer.children.filter((node) => moving.every((each) => each.node !== node))
  const spans = staying.flatMap((node) => {
    const span = project.picture.sceneSpan(node)
    return span ? [span] : []
  })
  if (spans.length === 0) return false
  const first = Math.min(...spans.map(([start]) => start))
  const last = Math.max(...spans.map(([, end]) => end))
  return moving.some(({ from, to }) => {
    const between = { start: Math.min(last, to + by), end: Math.max(first, from + by) }
    return between.start < between.end && !isFreeForLayer(lanes.tracks(), layer, between)
  })
}

function editsOf(layer: SceneNode, leaving: readonly Moving[], scene: Address, by: number, fps: number): Edit[] {
  const clips = leaving.toSorted((a, b) => layer.children.indexOf(a.node) - layer.children.indexOf(b.node))
  const beside = { parent: scene, after: layer.source! }
  const own = clips.slice(0, -1).some(({ node }) => node.props.transition) ? newLayer(beside) : undefined
  const edits = clips.flatMap((clip): Edit[] => {
    const { source, props } = clip.node
    const inScene = { ...clip, start: clip.start + clip.from - clip.seen, seen: clip.from, end: clip.to }
    const isAlone = !own || clip === clips.at(-1)
    return [
      ...planMove([inScene], by, fps),
      ...(props.transition && isAlone
        ? [{ kind: "set" as const, source: source!, props: { transition: undefined } }]
        : []),
      { kind: "move", source: source!, ...(own ? { parent: own.source } : beside) },
    ]
  })
  return own ? [own, ...edits] : edits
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
