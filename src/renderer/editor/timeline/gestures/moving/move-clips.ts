/*
 * Turns a press on a clip, or on a selected layer through one of its clips, into a move gesture.
 * The press fixes the selection, the moving elements and their bounds; `begin` opens the edit and
 * holds the lanes once the drag starts. `move` previews a shift in time and lanes and keeps it in
 * `by` and `away`, from which `drop` plans the final edits. Only `drop` decides whether clips
 * leave their layer, so the preview still moves them within it.
 */
import { CutPart } from "../../../../../runtime/scene/node"
import { planMove } from "../../../cuts/time/move"
import type { Clip } from "../../../lanes/tracks"
import { CLICK_PX, type Drag, dragOrClick } from "../../../ui/pointer-drag"
import type { Timeline } from "../../timeline"
import { editsInSight } from "../in-sight"
import { ownSet } from "../selecting/selecting"
import { isSnapping, snapTargets, snapTimes } from "../snapping"
import { offsetText, timeText } from "../texts"
import { beginLaneDrag, ghostOf, laneEdits, lanesAway } from "./lane-change"
import { leaveLayers } from "./leave-layer"
import { movingElements, ownerOf } from "./moving"
import { offerFiles } from "./offer-files"

/**
 * Drags what is selected through time and onto other lanes. A press on another clip selects that one first. A click on one
 * of several takes it alone, unless they were selected by this very press.
 */
export function moveClips(timeline: Timeline, press: PointerEvent, clip: Clip, isJustSelected = false): void {
  const { project } = timeline
  // A layer that is selected moves as one.
  const node = project.selection.isSelected(clip.owner.source) ? clip.owner : clip.node
  const own = ownSet(timeline.project.view, press, clip)
  // Read before the selection changes below. With a selected layer `node` is the layer and not the
  // clip, so a click counts as one of several and narrows the selection to the clip, even if
  // nothing else is selected.
  const isOfMany =
    !isJustSelected &&
    project.selection.isSelected(node.source) &&
    (project.selection.sources().length > own.length || node !== clip.node)
  if (!project.selection.isSelected(node.source)) project.selection.set(own)

  const moving = movingElements(timeline.project, node)
  // One locked element stops the whole press: neither a drag nor a click follows.
  if (timeline.lanes.locked(moving.map((each) => each.node))) return
  const elements = new Set(moving.map((each) => each.node))
  const isMoving = (each: typeof node) => elements.has(each instanceof CutPart ? each.cut : each)
  // Lanes hold children of the scene, so a clip inside a layer is matched to its lane through that
  // layer.
  const owners = new Set([...elements].map(ownerOf))
  const targets = snapTargets(timeline, isMoving)
  const lanes = beginLaneDrag(timeline.lanes, clip, (owner) => owners.has(owner instanceof CutPart ? owner.cut : owner))
  const pressed = moving.find((each) => isMoving(node) && each.node === (node instanceof CutPart ? node.cut : node))!
  const first = Math.min(...moving.map(({ from }) => from))
  const last = Math.max(...moving.map(({ to }) => to))

  function begin(): Drag {
    const gesture = project.edits.begin()
    const inSight = editsInSight(timeline)
    // Has to be let go on both ways out: `cancel` releases it at once, a written drop through
    // `releaseWith`.
    const hold = timeline.lanes.holdLanes()
    const files = offerFiles(
      moving.flatMap(({ node }) => project.libraries.knownAsset(String(node.props.src))?.source ?? []),
    )
    let by = 0
    let away = 0

    function clear(): void {
      timeline.marks.setSnapLine(null)
      timeline.marks.setReadout(null)
    }

    function cancel(): void {
      clear()
      files.leave()
      gesture.cancel()
      timeline.marks.setGhost(null)
      hold.release()
    }

    return {
      move(event) {
        if (files.isOver(event)) {
          clear()
          timeline.marks.setGhost(null)
          // Withdraws the previewed edits while the pointer is over the chat, where a drop offers
          // files and moves nothing.
          gesture.change([])
          return
        }
        // Asks the page where things are, which costs nothing as long as this step hasn't changed it.
        away = lanes ? lanesAway(timeline, lanes, event) : 0
        const dx = event.clientX - press.clientX
        by = Math.abs(dx) < CLICK_PX ? 0 : dx / timeline.viewport.zoom()
        // Both ends of the group are offered, so either the earliest start or the latest end can
        // catch a target. Without a shift in time nothing snaps, which keeps a pure lane change
        // from moving clips sideways.
        const snapped =
          by !== 0 && isSnapping(event)
            ? snapTimes([first + by, last + by], targets, timeline.viewport.zoom())
            : undefined
        timeline.marks.setSnapLine(snapped?.line ?? null)
        // Keeps the earliest element at zero or later, even after a snap: with `first` at 1, a
        // shift of -1.4 becomes -1.
        by = Math.max(-first, by + (snapped?.by ?? 0))
        gesture.change(inSight(planMove(moving, by, project.picture.fps()), by))
        timeline.marks.setGhost(lanes ? ghostOf(timeline.lanes, lanes, away) : null)
        timeline.marks.setReadout({
          x: event.clientX,
          y: event.clientY,
          lines: [
            offsetText(timeline.project.picture, by),
            `In ${timeText(timeline.project.picture, pressed.from + by)}`,
          ],
        })
      },
      async drop() {
        clear()
        if (files.drop()) return cancel()
        // Undefined when the lanes stay the same, and also when a looped clip refuses to change
        // lanes. In the second case the shift in time is still written.
        const change = lanes && laneEdits(timeline, lanes, away, by)
        // A lane change takes whole layers along, so clips are only checked for leaving theirs
        // when there is none.
        const leaving = leaveLayers(timeline, change ? [] : moving, by)
        const staying = moving.filter((each) => !leaving.clips.includes(each))
        const times = planMove(staying, by, project.picture.fps())
        // Leaving clips are counted by clip, as each can bring several edits. Two edits in `times`
        // and one leaving clip read "Move 3 clips".
        const count = times.length + leaving.clips.length
        if (count === 0 && !change) {
          cancel()
          return
        }
        gesture.change([...times, ...leaving.edits, ...(change?.edits ?? [])])
        const label = count === 1 ? "Move clip" : `Move ${count} clips`
        const written = gesture.commit(change ? `Move clip to ${change.lane}` : label)
        // Waits for the result, because the lanes are kept under the ids that the written source
        // gives the clips. A failed write skips it.
        void written.then((result) => result && leaving.keepLanes(result))
        // Until the source says it, the clips show where they were dropped.
        await hold.releaseWith(written)
        timeline.marks.setGhost(null)
        // `laneEdits` may already show the new lanes in the view, so a failed write has to put the
        // earlier ones back.
        if (!(await written)) change?.takeBack()
      },
      cancel,
    }
  }
  dragOrClick(press, begin, () => isOfMany && project.selection.set(own))
}
