import { Index, onCleanup, onMount, Show } from "solid-js"
import { EDITOR_AREA } from "../../commands/keys/press-targets"
import type { EditorProject } from "../../project/editor-project"
import { IconButton } from "../../ui/buttons/button"
import { openContextMenu } from "../../ui/menu/context-menu"
import { Sash } from "../../ui/sash"
import { windowHeight } from "../../ui/window-size"
import { dragDivider } from "../gestures/divider"
import { turnWheel } from "../gestures/wheel"
import { panelMenu, rulerMenu } from "../menus/panel-menus"
import { Ruler } from "../ruler/ruler"
import { TimeMarks } from "../ruler/time-marks"
import { ZoomBar } from "../ruler/zoom-bar"
import { createTimeline, type Timeline } from "../timeline"
import { ToolStrip } from "../tools/tool-strip"
import { usedTool } from "../tools/used-tool"
import { HEAD_W, LEAST_H, MONITOR_ROOM } from "../view/sizes"
import { DragReadout } from "./drag-readout"
import { LaneRow } from "./lane-row"
import { MixRow } from "./mix-row"
import { Pane } from "./pane"
import { TimelineBar } from "./timeline-bar"
import styles from "./timeline-panel.module.css"
import { TrimMonitor } from "./trim-monitor"

/** The scene in time: what plays when, and what paints over what. */
export function TimelinePanel(props: { project: EditorProject }) {
  const { project } = props
  const timeline = createTimeline(project)
  project.setTimeline(timeline)
  onCleanup(() => project.setTimeline(null))

  return (
    <section
      class={styles.panel}
      aria-label="Timeline"
      data-tool={usedTool(project)}
      {...{ [EDITOR_AREA]: "" }}
      style={{ height: timeline.minimized() ? undefined : `${timeline.height()}px` }}
      // Before any part of it answers the press.
      on:pointerdown={{ handleEvent: () => takeFocus(timeline), capture: true }}
      on:wheel={{ handleEvent: (event: WheelEvent) => turnWheel(timeline, event), passive: false }}
    >
      <Show when={!timeline.minimized()}>
        <Sash
          axis="y"
          isBehind
          label="Height of the timeline"
          size={timeline.height()}
          min={LEAST_H}
          max={Math.max(LEAST_H, windowHeight() - MONITOR_ROOM)}
          onResize={timeline.setHeight}
        />
      </Show>
      <div class={styles.row}>
        <ToolStrip timeline={timeline} />
        <div class={styles.main}>
          <TabRow timeline={timeline} />
          <Show when={!timeline.minimized()}>
            <Stack timeline={timeline} />
            <ZoomBar timeline={timeline} />
          </Show>
        </div>
      </div>
      <DragReadout timeline={timeline} />
      <TrimMonitor timeline={timeline} />
    </section>
  )
}

function TabRow(props: { timeline: Timeline }) {
  const { timeline } = props
  return (
    <header
      class={styles.tabs}
      on:dblclick={({ target, currentTarget }) => {
        if (target === currentTarget) timeline.setMinimized(!timeline.minimized())
      }}
    >
      <button type="button" class={styles.tab} onClick={() => timeline.setMinimized(false)}>
        Timeline
      </button>
      <IconButton
        icon="menu"
        iconSize={14}
        label="Timeline menu"
        onClick={(event) => openContextMenu(event, panelMenu(timeline))}
      />
    </header>
  )
}

/** The arrow keys go by frames now, and nothing rescales under a drag. */
function takeFocus({ project, holdView }: Timeline): void {
  project.setTimelineFocus(true)
  holdView()
}

function Stack(props: { timeline: Timeline }) {
  const { timeline } = props
  const { refs } = timeline
  let overlay!: HTMLDivElement
  let body!: HTMLDivElement

  onMount(() => {
    Object.assign(refs, { lanes: overlay, body })
    const observer = new ResizeObserver(() => {
      timeline.setLaneW(overlay.clientWidth)
      timeline.setBodyH(body.clientHeight)
    })
    observer.observe(overlay)
    observer.observe(body)
    onCleanup(() => observer.disconnect())
  })

  return (
    <div class={styles.stack}>
      <div class={styles.top}>
        <TimelineBar timeline={timeline} />
        <div class={styles.rulerRoom}>
          <Ruler timeline={timeline} onMenu={(event) => openContextMenu(event, rulerMenu())} />
        </div>
      </div>
      <div ref={body} class={styles.body}>
        <Show when={timeline.captionLanes().length > 0}>
          <div class={styles.captions}>
            <Index each={timeline.captionLanes().toReversed()}>
              {(lane) => <LaneRow timeline={timeline} lane={lane} />}
            </Index>
          </div>
        </Show>
        <Pane timeline={timeline} side="video" />
        <div
          class={styles.divider}
          data-tip="Drag to share the height between video and audio"
          on:pointerdown={(event) => dragDivider(timeline, event)}
        />
        <Pane timeline={timeline} side="audio" />
        <MixRow timeline={timeline} />
        <Show when={timeline.marquee()}>
          {(box) => (
            <div
              class={styles.marquee}
              style={{
                left: `${HEAD_W + box().x}px`,
                top: `${box().y}px`,
                width: `${box().w}px`,
                height: `${box().h}px`,
              }}
            />
          )}
        </Show>
      </div>
      <div ref={overlay} class={styles.overlay}>
        <TimeMarks timeline={timeline} />
      </div>
    </div>
  )
}
