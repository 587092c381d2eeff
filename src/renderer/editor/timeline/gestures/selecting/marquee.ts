/*
 * Turns a press on the lanes into a box selection or a click. Each move measures the box anew from
 * the press to the pointer, looks up the clips it meets and replaces the whole selection, so a
 * clip that the box leaves again drops out. Box and lanes share one set of coordinates: x as laneX
 * gives it, y counted down from the top of the body.
 */
import { pickedOf } from "../../../actions/cutting/picked"
import { DIVIDER_H } from "../../../lanes/panes"
import { CAPTION_H } from "../../../lanes/state/lane-heights"
import type { Clip, Lane } from "../../../lanes/tracks"
import { type Drag, dragOrClick } from "../../../ui/pointer-drag"
import { clipsBetween } from "../../clips/shown-clips"
import type { PaneSide } from "../../state/lane-layout"
import type { Box } from "../../state/marks"
import type { Timeline } from "../../timeline"
import { hasMod, laneX, pointerTime } from "../pointer"
import { selectGap } from "./gap"
import { withLinked } from "./selecting"

/** Draws a box that selects what it meets. A click picks the gap there, or nothing; beside all lanes there is no gap. */
export function dragMarquee(timeline: Timeline, press: PointerEvent, lane?: Lane): void {
  const { project, marks } = timeline
  // Read once at the press, while Alt is read from each move, so links can be turned off midway.
  const isAdding = press.shiftKey || hasMod(press)
  // Each move adds to this and not to its own last result; cancel puts it back.
  const before = project.selection.sources()
  const drag: Drag = {
    move(event) {
      const box = boxBetween(timeline, press, event)
      marks.setMarquee(box)
      const met = clipsIn(timeline, box).flatMap(({ node }) => node.source ?? [])
      project.selection.set([...(isAdding ? before : []), ...withLinked(timeline.project.view, event, met)])
    },
    drop: () => marks.setMarquee(null),
    cancel() {
      marks.setMarquee(null)
      project.selection.set(before)
    },
  }
  const click = () => {
    // An adding click keeps the clips, but the edit points go either way.
    if (!isAdding) project.selection.select(null)
    pickedOf(project).setEditPoints([])
    if (lane) selectGap(timeline, lane.id, pointerTime(timeline, press))
  }
  dragOrClick(press, () => drag, click)
}

/** Counted from the corner of the lanes below the ruler. */
function boxBetween(timeline: Timeline, a: PointerEvent, b: PointerEvent): Box {
  const top = timeline.refs.body?.getBoundingClientRect().top ?? 0
  const [ax, bx] = [laneX(timeline, a), laneX(timeline, b)]
  return {
    x: Math.min(ax, bx),
    y: Math.min(a.clientY, b.clientY) - top,
    w: Math.abs(ax - bx),
    h: Math.abs(a.clientY - b.clientY),
  }
}

/** The clips that a box meets, as far as their lanes are in view. */
function clipsIn({ viewport, lanes, layout }: Timeline, { x, y, w, h }: Box): Clip[] {
  const [from, to] = [viewport.timeAt(x), viewport.timeAt(x + w)]
  // A lane that the box only touches at its edge isn't met.
  const met = (lane: Lane, top: number, height: number) =>
    top < y + h && top + height > y ? clipsBetween(lane.clips, from, to) : []
  const captions = lanes.captionLanes()
  const { captions: captionsH, video: videoH, audio: audioH } = layout.sizes()
  const videoTop = captionsH + (captionsH > 0 ? DIVIDER_H : 0)
  const inPane = (side: PaneSide, paneTop: number, paneH: number) =>
    lanes.tracks()[side].flatMap((lane, i) => {
      // Tops count from the pane and may lie outside it. With a top of -30 and a clip height of
      // 50, only 0 to 20 can be met.
      const laneTop = layout.pane(side).tops[i]!
      const top = Math.max(0, laneTop)
      const bottom = Math.min(paneH, laneTop + layout.clipH(lane))
      return bottom > top ? met(lane, paneTop + top, bottom - top) : []
    })
  // Captions stack with the first lane lowest: of three, index 0 starts at 2 * CAPTION_H and index
  // 2 at 0.
  return [
    ...captions.flatMap((lane, i) => met(lane, (captions.length - 1 - i) * CAPTION_H, CAPTION_H)),
    ...inPane("video", videoTop, videoH),
    ...inPane("audio", videoTop + videoH + DIVIDER_H, audioH),
  ]
}
