/*
 * Gathers what the monitor's footer needs for the Program side into one object, passed on from the
 * project's playhead, picture, playback and canvas. Dragged marks go through a single open
 * gesture: setMarks begins it, changes it with each call and commits it when the drag is done,
 * while cancelMarks drops it. Flags follow the live markers, and each carries what opens it or
 * shows its menu.
 */
import { createMemo } from "solid-js"
import { goToMarker, liveMarkers, openMarker } from "../../actions/markers/edit-markers"
import { markerMenu } from "../../actions/markers/marker-menu"
import type { EditorProject } from "../../project/editor-project"
import type { Gesture } from "../../project/edits/gesture"
import { loop, setLoop, timeFormat } from "../../project/playback/preferences"
import { openContextMenu } from "../../ui/menu/context-menu"
import { marksEdit } from "../marks/edit-marks"
import { markedRange, programMarks } from "../marks/marks"
import type { Flag } from "../time-bar/scrub-clock"
import { programZoom } from "../view/monitor-view"
import type { MonitorClock } from "./monitor-clock"

/** The Program monitor plays the scene on show. Its marks are the scene's work area. */
export function createProgramClock(project: EditorProject): MonitorClock {
  const marks = createMemo(() => programMarks(project.picture))
  const flags = programFlags(project)
  /** The brace that is being dragged. */
  let gesture: Gesture | undefined

  return {
    which: "program",
    label: "Program playhead",
    ready: () => true,
    time: project.playhead.time,
    duration: project.picture.duration,
    fps: project.picture.fps,
    format: timeFormat,
    playing: project.playhead.playing,
    setTime: project.playback.setTime,
    flags,
    marks,
    setMarks(next, isDone) {
      // The first call of a drag begins the gesture and later ones change the same one, so a whole
      // drag is one "Move Mark".
      gesture ??= project.edits.begin()
      gesture.change(marksEdit(project.picture, next))
      if (!isDone) return
      void gesture.commit("Move Mark")
      // Cleared so that the next drag begins a gesture of its own and doesn't go on with a
      // committed one.
      gesture = undefined
    },
    cancelMarks() {
      gesture?.cancel()
      gesture = undefined
    },
    span() {
      const { start, end } = markedRange(marks(), project.picture.duration())
      return end - start
    },
    zoom: programZoom,
    setZoom(zoom) {
      // Other choices are percentages: "50" becomes zoomTo(0.5). Without a canvas nothing happens.
      if (zoom === "fit") project.canvas()?.fit()
      else project.canvas()?.zoomTo(Number(zoom) / 100)
    },
    loop,
    setLoop,
    loopLabel: "Loop",
  }
}

/** The markers of the scene on show. */
function programFlags(project: EditorProject): () => Flag[] {
  const markers = liveMarkers(project.picture)
  return createMemo(() =>
    markers().map((marker) => ({
      time: marker.time,
      duration: marker.duration,
      color: marker.color,
      title: [marker.name, marker.comment].filter(Boolean).join("\n") || undefined,
      open: () => openMarker(project.picture, marker),
      menu(event) {
        goToMarker(project, marker)
        openContextMenu(event, markerMenu(project, marker))
      },
    })),
  )
}
