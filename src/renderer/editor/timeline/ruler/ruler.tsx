/*
 * Draws the strip above the lanes: ticks, time labels, the work area, the render bar and the
 * markers, and turns a press on it into a scrub. Ticks come from the stretch that the viewport has
 * drawn, which may reach past what is in view, and both the SVG path and the labels are made from
 * them. What lies on the strip is placed relative to it, while labels are placed in lane pixels.
 * The work area keeps its own presses from reaching the ruler, so dragging it doesn't move the
 * playhead.
 */
import { createMemo, Index } from "solid-js"
import { clamp } from "../../../../shared/numbers"
import { timeFormat } from "../../project/playback/preferences"
import { rulerTicks } from "../../ui/times/ruler-ticks"
import { formatTime } from "../../ui/times/time-format"
import { placeOf } from "../clips/place"
import { clipsBetween } from "../clips/shown-clips"
import { scrub } from "../gestures/view/scrub"
import { clearWorkArea, dragWorkArea, type WorkAreaPart } from "../gestures/view/work-area"
import { MarkerRow } from "../markers/marker-row"
import type { Timeline } from "../timeline"
import { TICK_BASE, TICK_MAJOR_H, TICK_MINOR_H, WORK_EDGE_PX } from "../view/sizes"
import { labelWidth } from "./label-width"
import { BAR_LEGENDS, renderBar } from "./render-bar"
import styles from "./ruler.module.css"

/** Tells the time above the lanes. A press on it puts the playhead there. */
export function Ruler(props: { timeline: Timeline; onMenu: (event: MouseEvent) => void }) {
  // Read once, as a component's body doesn't run again: a ruler keeps the timeline that it was
  // made with.
  const { timeline } = props
  const { project } = timeline
  const text = (time: number) => formatTime(time, timeFormat(), project.picture.fps())

  // Shared by the path and the labels, so that a label can't stand apart from its tick.
  const ticks = createMemo(() => {
    const { from, to } = timeline.viewport.drawn()
    return rulerTicks(from, to, timeline.viewport.zoom(), project.picture.fps())
  })
  // One path for all ticks, rather than an element for each. It depends on the drawn stretch and
  // the zoom, not directly on the scroll.
  const path = createMemo(() =>
    ticks()
      .map(({ frame, isLabelled }) => {
        // Counted from the start of the drawn stretch, because the SVG's left edge is put there.
        // The half pixel centres the line on a pixel column: frame 30 at 30 fps, drawn from 0 at a
        // zoom of 100, lands on 100.5.
        const x =
          Math.round((frame / project.picture.fps() - timeline.viewport.drawn().from) * timeline.viewport.zoom()) + 0.5
        return `M${x} ${TICK_BASE}v-${isLabelled ? TICK_MAJOR_H : TICK_MINOR_H}`
      })
      .join(""),
  )
  // Labels stand outside the strip, so their places are worked out again whenever the viewport
  // moves.
  const labels = () => {
    const width = timeline.viewport.laneW()
    return ticks().flatMap(({ frame, isLabelled }) => {
      const time = frame / project.picture.fps()
      const x = timeline.viewport.x(time)
      // A tick outside the lane gets no label; otherwise the clamp below would pile such labels up
      // at the edges.
      if (!isLabelled || x < 0 || x > width) return []
      const own = text(time)
      const room = labelWidth(own)
      // Centred on the tick, but pushed inside the lane: a label 40 px wide at x = 10 would begin
      // at -10 and is put at 0. In a lane narrower than the label it begins at 0, too.
      return { text: own, left: Math.round(clamp(x - room / 2, 0, Math.max(0, width - room))) }
    })
  }

  function press(event: PointerEvent): void {
    if (event.button === 0) scrub(timeline, event)
  }

  return (
    <div class={styles.ruler} on:pointerdown={press} on:contextmenu={(event) => props.onMenu(event)}>
      <div class={styles.strip} style={timeline.viewport.strip()}>
        <svg
          class={styles.ticks}
          style={{ left: `${timeline.viewport.onStrip(timeline.viewport.drawn().from)}%` }}
          aria-hidden="true"
        >
          <path d={path()} />
        </svg>
        <WorkArea timeline={timeline} text={text} />
        <RenderBar timeline={timeline} />
        <MarkerRow timeline={timeline} />
      </div>
      <Index each={labels()}>
        {(label) => (
          <time class={styles.label} style={{ transform: `translateX(${label().left}px)` }}>
            {label().text}
          </time>
        )}
      </Index>
    </div>
  )
}

function WorkArea(props: { timeline: Timeline; text: (time: number) => string }) {
  const { timeline, text } = props
  const { project } = timeline
  const isSet = () => {
    const scene = project.picture.scene()
    if (!scene) return false
    project.picture.follow(scene)
    return Boolean(scene.props.workarea)
  }
  // In pixels and at least 2, so that a very short work area still has zones to tell apart.
  const width = () => {
    const [start, end] = project.picture.workarea()
    return Math.max(2, (end - start) * timeline.viewport.zoom())
  }
  const tip = () => {
    const [start, end] = project.picture.workarea()
    return [
      "Work Area Bar: drag to move, drag an end to trim, double-click to clear",
      `Start: ${text(start)}`,
      `End: ${text(end)}`,
      `Duration: ${text(end - start)}`,
    ].join("\n")
  }

  // Tells which part a press or a hover means, from its distance to the bar's left edge.
  function partAt({ offsetX }: MouseEvent): WorkAreaPart {
    // An end takes at most a third, so that the middle of a short bar can still be grabbed: at 12
    // px each end gets no more than 4.
    const zone = Math.min(WORK_EDGE_PX, width() / 3)
    if (offsetX < zone) return "start"
    return offsetX > width() - zone ? "end" : "whole"
  }

  return (
    <div
      class={styles.workArea}
      data-set={isSet() ? "" : undefined}
      data-tip={tip()}
      style={placeOf(timeline.viewport, ...project.picture.workarea())}
      on:pointerdown={(event) => {
        if (event.button !== 0) return
        // Without this the ruler's own handler would scrub as well.
        event.stopPropagation()
        dragWorkArea(timeline, event, partAt(event))
      }}
      on:pointermove={(event) => {
        event.currentTarget.style.cursor = partAt(event) === "whole" ? "grab" : "ew-resize"
      }}
      on:dblclick={(event) => {
        event.stopPropagation()
        clearWorkArea(timeline.project.picture, timeline.project.edits)
      }}
    />
  )
}

function RenderBar(props: { timeline: Timeline }) {
  const { timeline } = props
  const { project } = timeline
  // Computed anew when the drawn stretch, the lanes or the dropped ranges change.
  const spans = createMemo(() => {
    const { from, to } = timeline.viewport.drawn()
    // Cut to the scene, as the drawn stretch may begin before 0 or go on after the end. If nothing
    // is left, there are no spans.
    const [start, end] = [Math.max(0, from), Math.min(project.picture.duration(), to)]
    if (end <= start) return []
    const { captions, video, audio } = timeline.lanes.tracks()
    const clips = [...captions, ...video, ...audio].flatMap((lane) => clipsBetween(lane.clips, start, end))
    const playing = clips
      .filter(({ node, owner }) => !node.props.hidden && !owner.props.hidden)
      .map(({ start, end }) => [start, end] as const)
    // Ranges that only touch an edge are left out. One that reaches over it stays whole here and
    // is cut by renderBar.
    const dropped = project.playback.droppedRanges().filter((range) => range[0] < end && range[1] > start)
    return renderBar(playing, dropped, start, end)
  })
  return (
    <Index each={spans()}>
      {(span) => (
        <div
          class={styles.rendered}
          data-state={span().state}
          data-tip={BAR_LEGENDS[span().state]}
          style={placeOf(timeline.viewport, span().start, span().end)}
        />
      )}
    </Index>
  )
}
