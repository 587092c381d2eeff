import { createEffect, type JSX, on, onCleanup, Show } from "solid-js"
import { soloLanes } from "../../lanes/solo-lanes"
import { sounding } from "../../lanes/state/lane-elements"
import { type BottomTab, bottomTab, metersShown, setBottomTab } from "../../layout/shell"
import { MetersPanel } from "../../meters/meters-panel"
import { type LaneMute, Mixer } from "../../mixer/mixer"
import type { EditorProject } from "../../project/editor-project"
import { filmIsComing } from "../../project/picture/film-first"
import { IconButton } from "../../ui/buttons/button"
import { openContextMenu } from "../../ui/menu/context-menu"
import { Sash } from "../../ui/sash"
import { windowHeight } from "../../ui/window-size"
import { turnWheel } from "../gestures/view/wheel"
import { hasSound, isMuted, toggleMute } from "../heads/lane-actions"
import { panelMenu } from "../menus/panel-menus"
import { ZoomBar } from "../ruler/zoom-bar"
import type { LaneLayout } from "../state/lane-layout"
import { createTimeline, type Timeline } from "../timeline"
import { ToolStrip } from "../tools/tool-strip"
import { usedTool } from "../tools/used-tool"
import { LEAST_H, MONITOR_ROOM } from "../view/sizes"
import { DragReadout } from "./drag-readout"
import { Stack } from "./stack"
import styles from "./timeline-panel.module.css"
import { TrimMonitor } from "./trim-monitor"

/** The scene in time: what plays when, and what paints over what. */
export function TimelinePanel(props: { project: EditorProject }) {
  const { project } = props
  const timeline = createTimeline(project)
  const { lanes, viewport, layout, nests } = timeline
  const { holdView, reveal } = viewport
  project.timeline.setView({ ...lanes, holdView, reveal, showSelected: layout.showSelected, nests })
  onCleanup(() => project.timeline.setView(null))
  // Whoever asks for another view of it wants to see it.
  createEffect(on([bottomTab, metersShown], () => timeline.layout.setMinimized(false), { defer: true }))

  return (
    <section
      class={styles.panel}
      aria-label="Timeline"
      data-tool={usedTool(project.tools)}
      data-place="timeline"
      style={{ height: timeline.layout.minimized() ? undefined : `${timeline.layout.height()}px` }}
      // Nothing rescales under a drag.
      on:pointerdown={{ handleEvent: timeline.viewport.holdView, capture: true }}
      on:wheel={{ handleEvent: (event: WheelEvent) => turnWheel(timeline, event), passive: false }}
    >
      <Show when={!timeline.layout.minimized()}>
        <Sash
          axis="y"
          isBehind
          label="Height of the timeline"
          size={timeline.layout.height()}
          min={LEAST_H}
          max={Math.max(LEAST_H, windowHeight() - MONITOR_ROOM)}
          onResize={timeline.layout.setHeight}
        />
      </Show>
      <Show when={!filmIsComing()}>
        <div class={styles.row}>
          <ToolStrip timeline={timeline} />
          <div class={styles.main} data-part="bottom">
            <TabRow timeline={timeline} />
            <Show when={!timeline.layout.minimized()}>
              <Show when={bottomTab() === "timeline"} fallback={<Mixer project={project} mute={laneMute(timeline)} />}>
                <Stack timeline={timeline} />
                <ZoomBar timeline={timeline} />
              </Show>
            </Show>
          </div>
          <Show when={metersShown() && !timeline.layout.minimized()}>
            <aside class={styles.meters}>
              <MetersPanel project={project} />
            </aside>
          </Show>
        </div>
      </Show>
      <DragReadout marks={timeline.marks} />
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
        if (target === currentTarget) timeline.layout.setMinimized(!timeline.layout.minimized())
      }}
    >
      <Tab layout={timeline.layout} tab="timeline">
        Timeline
      </Tab>
      <IconButton
        icon="menu"
        iconSize={14}
        label="Timeline menu"
        onClick={(event) => openContextMenu(event, panelMenu(timeline))}
      />
      <Tab layout={timeline.layout} tab="mixer">
        Audio Mixer
        <Show when={soloLanes(timeline.project.view.tracks(), timeline.lanes.tracks().audio).size > 0}>
          <i data-tip="A track is soloed: you hear only that track here, and the export is unchanged" />
        </Show>
      </Tab>
    </header>
  )
}

function Tab(props: { layout: LaneLayout; tab: BottomTab; children: JSX.Element }) {
  return (
    <button
      type="button"
      class={styles.tab}
      aria-pressed={bottomTab() === props.tab}
      onClick={() => {
        setBottomTab(props.tab)
        props.layout.setMinimized(false)
      }}
    >
      {props.children}
    </button>
  )
}

const laneMute = (timeline: Timeline): LaneMute => ({
  isMuted: (lane) => isMuted(timeline.lanes, lane),
  isFixed: (lane) => !hasSound(lane) || timeline.lanes.locked(sounding(lane)),
  toggle: (lane) => toggleMute(timeline, lane),
})
