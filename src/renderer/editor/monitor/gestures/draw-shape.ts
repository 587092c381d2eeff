// The tools that make something by drawing it out: a rectangle in the scene, and a scene on the stage.

import type { Rect } from "../../../../runtime/draw/box"
import { inverse, mapPoint, type Point } from "../../../../runtime/draw/matrix"
import { frameSize } from "../../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../../runtime/scene/node"
import { STILL_SECONDS } from "../../../../shared/media/assets"
import { round } from "../../../../shared/numbers"
import { idOf, pendingAddress } from "../../../../shared/source/address"
import type { Placement } from "../../../../shared/source/edits"
import { topSpot } from "../../actions/top-spot"
import { rightOf, sceneFrame } from "../../elements/scene-frame"
import { notify } from "../../ui/toast"
import { contains } from "../canvas/drawn"
import type { ProgramMonitor } from "../canvas/program-monitor"
import type { Drag } from "./drag"
import { rectBetween } from "./marquee"

/** Smaller than that in one direction, it was a click. */
const LEAST_PX = 4
/**
 * Counts in the scene's own units, as it is added after the press has been mapped into the scene;
 * the zoom doesn't change it.
 */
const CLICKED_SIDE = 200

/** Hands over the rectangle that is drawn out, or nothing after a click. */
function startBand(monitor: ProgramMonitor, press: Point, make: (band: Rect | undefined, end: Point) => void): Drag {
  return {
    move: (to) => monitor.setBand(rectBetween(press, to)),
    drop(hasMoved, end) {
      const band = rectBetween(press, end)
      // Both sides have to be over the limit: a band of 100 by 3 pixels is handed over as
      // undefined, like a click.
      make(hasMoved && band.width > LEAST_PX && band.height > LEAST_PX ? band : undefined, end)
    },
    cancel() {},
  }
}

export function startRect(monitor: ProgramMonitor, press: Point): Drag | undefined {
  const { project } = monitor
  const frame = monitor.drawn().scene
  // The scene as it is drawn at the press decides. Outside of it no drag begins, and the notice
  // tells why.
  if (!frame || !contains(frame, press)) {
    notify("Draw a rect inside a scene", "error")
    return undefined
  }
  return startBand(monitor, press, (band) => {
    const toScene = inverse(frame.matrix)
    const parent = project.picture.scene()?.source
    // Another scene may be on show by the time of the drop. The matrix from the press would not
    // fit it, so nothing is made.
    if (!toScene || !parent || parent !== frame.node.source) return
    const from = mapPoint(toScene, band ?? press)
    const to = band
      ? mapPoint(toScene, { x: band.x + band.width, y: band.y + band.height })
      : { x: from.x + CLICKED_SIDE, y: from.y + CLICKED_SIDE }
    // The rect begins on the snapped time of the playhead. The same span goes to topSpot and into
    // the props, so the spot is looked for with the times that are written.
    const start = round(project.picture.snap(project.playhead.time()))
    const span = { start, end: round(start + STILL_SECONDS) }
    const props = {
      x: Math.round(from.x),
      y: Math.round(from.y),
      width: Math.round(to.x - from.x),
      height: Math.round(to.y - from.y),
      fill: "#3b82f6",
      ...span,
    }
    project.tools.setTool("move")
    void insert(monitor, { parent, ...topSpot(project.timeline, span) }, "rect", props, "Draw rect")
  })
}

export function startScene(monitor: ProgramMonitor, press: Point): Drag {
  const { project, view } = monitor
  return startBand(monitor, press, async (band, end) => {
    const world = project.picture.mount()?.world
    const parent = world?.stage?.source
    if (!world || !parent) return
    // The camera puts a stage point at point * scale + offset, so the way back takes the offset
    // off first: with a scale of 0.5 and an x of 100, a pointer at 300 is at 400 on the stage.
    // Sizes are divided only.
    const { scale, x, y } = view.camera()
    const drawn = band ?? { ...end, width: 0, height: 0 }
    const place = { x: (drawn.x - x) / scale, y: (drawn.y - y) / scale }
    const size = band && { width: band.width / scale, height: band.height / scale }
    const scenes = world.scenes()
    const props = { name: `Scene ${scenes.length + 1}`, ...newFrame(scenes.at(-1), place, size), fill: "black" }
    project.tools.setTool("move")
    // Has to be awaited: the address that the monitor turns to is known only after the write.
    const made = await insert(monitor, { parent }, "scene", props, "Draw scene")
    if (made) project.picture.setSceneId(idOf(made))
  })
}

/** Beside the last scene, so that it covers none. Without a size of its own it is as large as that one. */
function newFrame(last: SceneNode | undefined, place: Point, size = frameSize(last ?? { props: {} })): Rect {
  // Once there is a scene, the place that was drawn is dropped and only the size counts. The first
  // scene lies where it was drawn.
  const { x, y } = last ? { x: rightOf(last), y: sceneFrame(last).y } : place
  return { x: Math.round(x), y: Math.round(y), width: Math.round(size.width), height: Math.round(size.height) }
}

/** Adds an element and selects it; gives its address. */
async function insert(
  { project }: ProgramMonitor,
  place: Placement,
  tag: string,
  props: object,
  label: string,
): Promise<string | undefined> {
  // Names the element within the edit until it is written; the result's ids then give the real
  // address for it.
  const source = pendingAddress()
  const result = await project.edits.write(
    [{ kind: "insert", ...place, tag, props: { ...props }, source }],
    undefined,
    label,
  )
  const made = result?.ids[source]
  if (!made) return undefined
  // Selected before the timeline is asked to show the selection, which would otherwise still be
  // the old one.
  project.selection.set([made])
  void project.timeline.view()?.showSelected()
  return made
}
