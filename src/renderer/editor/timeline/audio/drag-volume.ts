// Changes of a clip's level on the clip itself.

import type { Accessor } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { dragKeys } from "../../actions/keyframes/drag-keys"
import { dbAfterDrag } from "../../lanes/mix/fader"
import type { Clip, Lane } from "../../lanes/tracks"
import { CLICK_PX, track } from "../../ui/pointer-drag"
import { addKey } from "../gestures/pen"
import { travel } from "../gestures/pointer"
import { pressLane } from "../gestures/press-lane"
import { selectIfOther } from "../gestures/selecting/selecting"
import type { Timeline } from "../timeline"
import { mediaSpeed } from "../view/media-speed"
import { heldVolumes, volumeAt, volumeEdits, volumeTrack } from "./volume-line"

/**
 * What the handlers below share. The clip is an accessor, so each press reads the clip as it is at
 * that moment.
 */
export interface SoundDrag {
  timeline: Timeline
  clip: Accessor<Clip>
  /** Shows the level that a drag has come to. */
  setLevel(db: number | null): void
}

/**
 * A press on the line, which runs through the middle of most clips: up and down it moves the level, and sideways the clip
 * as everywhere else.
 */
export function pressVolumeLine(drag: SoundDrag, press: PointerEvent, local: number, lane: Lane): void {
  // Other buttons return before stopPropagation, so a right press still reaches the elements
  // around.
  if (press.button !== 0) return
  press.stopPropagation()
  selectIfOther(drag.timeline.project.selection, drag.clip())
  const stop = track(
    (event) => {
      if (travel(press, event) < CLICK_PX) return
      // This must come before the hand-over, or two trackers would follow the same pointer. A
      // press that never gets this far has only selected the clip.
      stop()
      const [dx, dy] = [event.clientX - press.clientX, event.clientY - press.clientY]
      // The first step past CLICK_PX decides for the whole drag. A move by (1, 6) changes the
      // level and one by (6, 1) moves the clip; a tie goes to the level.
      if (Math.abs(dx) > Math.abs(dy)) pressLane(drag.timeline, press, lane)
      else dragVolumeLine(drag, press, local)
      // Whoever takes over has missed this step.
      dispatchEvent(new PointerEvent(event.type, event))
    },
    () => {},
  )
}

/** Moves the clip's level, or the keys on both sides of the press. Shift makes it five times finer. */
function dragVolumeLine({ timeline, clip, setLevel }: SoundDrag, press: PointerEvent, local: number): void {
  const { node } = clip()
  if (timeline.lanes.isLocked(node)) return
  const { project } = timeline
  // Levels are taken once, at the press, and each step applies the whole distance to them, so
  // nothing adds up between steps. If the line goes from -8 to -5 dB, keys at -12 and -6 become -9
  // and -3.
  const levels = heldVolumes(node, local)
  const before = volumeAt(node, local)
  const gesture = project.edits.begin()
  // The gesture and the hold both stay open until the drag ends, so either way out below has to
  // call `end` and then close the gesture.
  const hold = timeline.lanes.holdLanes()
  let db = before
  const end = () => {
    setLevel(null)
    hold.release()
  }
  track(
    ({ clientY, shiftKey }) => {
      // Back at the height of the press, the level is exactly `before`. That makes the shift 0,
      // which yields no edits, and lets the comparison at the end cancel instead of committing an
      // empty step.
      db = clientY === press.clientY ? before : dbAfterDrag(before, clientY - press.clientY, shiftKey)
      setLevel(db)
      gesture.change(volumeEdits(levels, db - before))
    },
    () => {
      end()
      if (db === before) gesture.cancel()
      else void gesture.commit("Change volume")
    },
    () => {
      end()
      gesture.cancel()
    },
  )
}

export function addVolumeKey({ timeline, clip }: SoundDrag, press: PointerEvent, local: number): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { node } = clip()
  selectIfOther(timeline.project.selection, clip())
  // A locked clip is still selected, but gets no key.
  if (!timeline.lanes.isLocked(node)) void addKey(timeline, node, "volume", timeline.project.picture.snap(local))
}

export function dragVolumeKey({ timeline, clip, setLevel }: SoundDrag, press: PointerEvent, key: SceneNode): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { node, start, end } = clip()
  const { project } = timeline
  project.selection.select(key.source)
  const span = project.picture.spans()?.get(node)
  if (timeline.lanes.isLocked(node) || !span) return
  // Seconds of source for a second of the scene. At speed 2 and zoom 10 a pixel moves the key by
  // 0.2 seconds, and a clip of 5 seconds whose source starts at 4 gives it room from 4 to 14.
  const speed = mediaSpeed(span, end - start)
  const before = Number(key.props.value ?? 0)
  dragKeys(project, press, {
    clip: node,
    keys: () => [key],
    secondsPerPx: () => speed / timeline.viewport.zoom(),
    room: { low: span.sourceIn, high: span.sourceIn + (end - start) * speed },
    valueAt({ clientY, shiftKey }) {
      const db = dbAfterDrag(before, clientY - press.clientY, shiftKey)
      setLevel(db)
      return db
    },
    // The returned function also clears the readout, so the level disappears when the hold is let
    // go.
    hold() {
      const { release } = timeline.lanes.holdLanes()
      return () => {
        setLevel(null)
        release()
      }
    },
  })
}

/** A track goes with its last key. */
export function removeVolumeKey({ timeline, clip }: SoundDrag, event: MouseEvent, key: SceneNode): void {
  event.preventDefault()
  event.stopPropagation()
  const track = volumeTrack(clip().node)
  // Without its track the clip falls back to its own volume, and isLevel no longer sees a changing
  // line.
  const last = track?.childrenOf("keyframe").length === 1 ? track : key
  if (timeline.lanes.isLocked(clip().node) || last.source === undefined) return
  void timeline.project.edits.write([{ kind: "remove", source: last.source }], undefined, "Remove keyframe")
}
