// Elements are lined up with each other, or one with its scene.

import type { Point } from "../../../../runtime/draw/matrix"
import { counted } from "../../../../shared/numbers"
import type { EditorProject } from "../../project/editor-project"
import type { DrawnBounds } from "../../project/view/canvas-api"
import { notify } from "../../ui/toast"
import { moveInPicture } from "./move-in-picture"
import { selectedElements, unlocked } from "./selected"

export type AlignMode = "left" | "hcenter" | "right" | "top" | "vcenter" | "bottom" | "hdist" | "vdist"

export type Box = Omit<DrawnBounds, "scale">

export const isDistribution = (mode: AlignMode) => mode === "hdist" || mode === "vdist"

/** Lines up the selected elements as the Program monitor last drew them. */
export async function align(project: EditorProject, mode: AlignMode): Promise<void> {
  const canvas = project.canvas()
  if (!canvas) return
  const seen = selectedElements(project.selection).filter(({ tag }) => tag !== "scene" && tag !== "audio")
  const free = unlocked(project.timeline, seen)
  const drawn = free.flatMap((node) => {
    const box = canvas.bounds(node.source!)
    return box ? { node, box } : []
  })
  const [first] = drawn
  if (!first) {
    if (free.length > 0) notify("Only what shows can be aligned. Move the playhead onto it first.")
    return
  }
  if (isDistribution(mode) && drawn.length < 3) {
    notify("Distribute needs three or more elements")
    return
  }
  const scene = project.picture.sceneOf(first.node)?.source
  const around = scene === undefined ? undefined : canvas.bounds(scene)
  if (!around) return
  const offsets = alignOffsets(
    drawn.map(({ box }) => box),
    around,
    mode,
  )
  const ways = new Map(drawn.map(({ node }, i) => [node, offsets[i]!]))
  await moveInPicture(project, ways, `Align ${counted(drawn.length, "element")}`)
}

/** How far each box moves, in pixels of the scene. One box is lined up with `scene`, several with what holds them all. */
export function alignOffsets(boxes: readonly DrawnBounds[], scene: Box, mode: AlignMode): Point[] {
  const around = boxes.length > 1 ? boxAround(boxes) : scene
  const isAcross = ["left", "hcenter", "right", "hdist"].includes(mode)
  const [at, size] = isAcross ? (["x", "w"] as const) : (["y", "h"] as const)
  const starts = isDistribution(mode)
    ? distributed(boxes, around, at, size)
    : boxes.map((box) => around[at] + (around[size] - box[size]) * SHARE[mode]!)
  return boxes.map((box, i) => {
    const by = (starts[i]! - box[at]) / box.scale
    return isAcross ? { x: by, y: 0 } : { x: 0, y: by }
  })
}

/** How much of the room that is left goes before the box. */
const SHARE: Partial<Record<AlignMode, number>> = { left: 0, top: 0, hcenter: 0.5, vcenter: 0.5, right: 1, bottom: 1 }

/** Leaves the same gap between all of them. */
function distributed(boxes: readonly Box[], around: Box, at: "x" | "y", size: "w" | "h"): number[] {
  const taken = boxes.reduce((sum, box) => sum + box[size], 0)
  const gap = (around[size] - taken) / (boxes.length - 1)
  const starts = new Map<Box, number>()
  let next = around[at]
  for (const box of boxes.toSorted((a, b) => a[at] - b[at])) {
    starts.set(box, next)
    next += box[size] + gap
  }
  return boxes.map((box) => starts.get(box)!)
}

export function boxAround(boxes: readonly Box[]): Box {
  const x = Math.min(...boxes.map((box) => box.x))
  const y = Math.min(...boxes.map((box) => box.y))
  return {
    x,
    y,
    w: Math.max(...boxes.map((box) => box.x + box.w)) - x,
    h: Math.max(...boxes.map((box) => box.y + box.h)) - y,
  }
}
