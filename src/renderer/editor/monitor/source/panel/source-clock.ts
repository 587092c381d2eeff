/*
 * Wraps the Source monitor as the clock that the monitor footer works with. Most members hand on
 * the source's own signals and setters, while its markers become flags. The one state kept here is
 * the marks from before a brace drag, which lasts until the drag is done or cancelled.
 */
import { createMemo } from "solid-js"
import type { EditorProject } from "../../../project/editor-project"
import { timeFormat } from "../../../project/playback/preferences"
import { openContextMenu } from "../../../ui/menu/context-menu"
import type { MonitorClock } from "../../footer/monitor-clock"
import type { Marks } from "../../marks/marks"
import type { Flag } from "../../time-bar/scrub-clock"
import { monitorView, setMonitorView } from "../../view/monitor-view"
import { sourceOf } from "../source-monitor"

const MARKER_COLOR = "#4d9be8"

export function createSourceClock(project: EditorProject): MonitorClock {
  const source = sourceOf(project)
  /** The marks as they were before a brace was dragged. */
  let before: Marks | undefined

  const flags = createMemo(() =>
    source.markers().map(
      (time): Flag => ({
        time,
        duration: 0,
        color: MARKER_COLOR,
        // A marker is nothing but its time, so the time is enough to remove it.
        menu: (event) => openContextMenu(event, [{ label: "Clear Marker", run: () => source.removeMarker(time) }]),
      }),
    ),
  )

  return {
    which: "source",
    label: "Source playhead",
    ready: () => source.item() !== null,
    time: source.time,
    duration: source.duration,
    fps: source.fps,
    format: timeFormat,
    playing: source.playing,
    setTime: source.setTime,
    flags,
    marks: createMemo(source.marks),
    setMarks(next, isDone) {
      // Only the first move of a drag is remembered. With In dragged from 2 over 3 to 4, this
      // stays at 2, and cancelling goes back there.
      before ??= source.marks()
      source.setMarks(next, isDone)
      if (isDone) before = undefined
    },
    // Without a drag under way there is nothing to restore, and the marks stay as they are.
    cancelMarks() {
      if (before) source.setMarks(before, false)
      before = undefined
    },
    span() {
      const { start, end } = source.range()
      return end - start
    },
    zoom: () => monitorView("source").zoom,
    setZoom: (zoom) => setMonitorView("source", { zoom }),
    loop: source.loop,
    setLoop: source.setLoop,
    loopLabel: "Loop marked range",
  }
}
