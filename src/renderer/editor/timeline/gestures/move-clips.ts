/*
 * Turns one press on a clip into a move gesture. The press settles the selection and collects the
 * elements that move, then hands `begin` and a click handler to `dragOrClick`. During the drag,
 * `move` works out a shift in seconds, `by`, and one in lanes, `away`, and previews both; `drop`
 * plans again from the last values of these two and commits. Over the file target the timeline
 * edits are withdrawn, and a drop there cancels the move.
 */
import { CutPart } from "../../../../runtime/scene/node"
import { planMove } from "../../cuts/time/move"
import type { Clip } from "../../lanes/tracks"
import { CLICK_PX, type Drag, dragOrClick } from "../../ui/pointer-drag"
import type { Timeline } from "../timeline"
import { editsInSight } from "./in-sight"
import { beginLaneDrag, ghostOf, laneEdits, lanesAway } from "./lane-change"
import { movingElements, ownerOf, syncedWith } from "./moving"
import { offerFiles } from "./offer-files"
import { ownSet } from "./selecting"
import { isSnapping, snapTargets, snapTimes } from "./snapping"
import { offsetText, timeText } from "./texts"

/**
 * Drags what is selected through time and onto other lanes. A press on another clip selects that one first. A click on one
 * of several takes it alone, unless they were selected by this very press.
 */
export function moveClips(timeline: Timeline, press: PointerEvent, clip: Clip, isJustSelected = false): void {
  const { project } = timeline
  const { node } = clip
  const own = ownSet(timeline, press, clip)
  // Has to be read before the next line, which may replace the selection and make the pressed clip
  // look as if it had been selected all along.
  const isOfMany = !isJustSelected && project.isSelected(node.source) && project.sel().length > own.length
  if (!project.isSelected(node.source)) project.setSelection(own)

  const moving = movingElements(timeline, node)
  if (timeline.locked(moving.map((each) => each.node))) return
  // Synced elements shift in time with the rest, but stay out of `elements`, so they count neither
  // for the lock check, the lanes, nor the bounds `first` and `last`.
  const timed = [...moving, ...syncedWith(timeline, moving)]
  const elements = new Set(moving.map((each) => each.node))
  // `movingElements` puts the whole cut in place of its parts, so a part has to be looked up
  // through its cut.
  const isMoving = (each: typeof node) => elements.has(each instanceof CutPart ? each.cut : each)
  const owners = new Set([...elements].map(ownerOf))
  const targets = snapTargets(timeline, isMoving)
  const lanes = beginLaneDrag(timeline, clip, (owner) => owners.has(owner instanceof CutPart ? owner.cut : owner))
  const pressed = moving.find((each) => isMoving(node) && each.node === (node instanceof CutPart ? node.cut : node))!
  const first = Math.min(...moving.map(({ from }) => from))
  const last = Math.max(...moving.map(({ to }) => to))

  function begin(): Drag {
    const gesture = project.begin()
    const inSight = editsInSight(timeline)
    const hold = timeline.holdLanes()
    const files = offerFiles(moving.flatMap(({ node }) => project.knownAsset(String(node.props.src))?.source ?? []))
    let by = 0
    let away = 0

    function clear(): void {
      timeline.setSnapLine(null)
      timeline.setReadout(null)
    }

    function cancel(): void {
      clear()
      files.leave()
      gesture.cancel()
      timeline.setGhost(null)
      hold.release()
    }

    return {
      move(event) {
        if (files.isOver(event)) {
          clear()
          timeline.setGhost(null)
          gesture.change([])
          return
        }
        // Asks the page where things are, which costs nothing as long as this step hasn't changed it.
        away = lanes ? lanesAway(timeline, lanes, event) : 0
        const dx = event.clientX - press.clientX
        // Sideways travel under the click threshold counts as none, so a drag straight up or down
        // changes lanes without shifting time. Beyond it, 50 px at a zoom of 100 px per second
        // gives 0.5.
        by = Math.abs(dx) < CLICK_PX ? 0 : dx / timeline.zoom()
        const snapped =
          by !== 0 && isSnapping(event) ? snapTimes([first + by, last + by], targets, timeline.zoom()) : undefined
        timeline.setSnapLine(snapped?.line ?? null)
        // Clamped after snapping, so that a snap can't push the earliest element before zero
        // either: with `first` at 2, a drag of -3 ends as -2 and the whole group keeps its
        // spacing.
        by = Math.max(-first, by + (snapped?.by ?? 0))
        gesture.change(inSight(planMove(timed, by, project.fps()), by))
        timeline.setGhost(lanes ? ghostOf(timeline, lanes, away) : null)
        timeline.setReadout({
          x: event.clientX,
          y: event.clientY,
          lines: [offsetText(timeline, by), `In ${timeText(timeline, pressed.from + by)}`],
        })
      },
      async drop() {
        clear()
        if (files.drop()) return cancel()
        const times = planMove(timed, by, project.fps())
        const change = lanes && laneEdits(timeline, lanes, away, by)
        if (times.length === 0 && !change) {
          cancel()
          return
        }
        gesture.change([...times, ...(change?.edits ?? [])])
        const count = times.length === 1 ? "Move clip" : `Move ${times.length} clips`
        const written = gesture.commit(change ? `Move clip to ${change.lane}` : count)
        // Until the source says it, the clips show where they were dropped.
        await hold.releaseWith(written)
        timeline.setGhost(null)
        // A commit that comes to nothing also has to undo the lane change.
        if (!(await written)) change?.takeBack()
      },
      cancel,
    }
  }
  // Taking the clip alone waits for the click, as doing it on the press would break up the
  // selection that a drag is meant to move.
  dragOrClick(press, begin, () => isOfMany && project.setSelection(own))
}
