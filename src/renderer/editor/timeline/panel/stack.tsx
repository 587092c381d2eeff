import { Index, onCleanup, onMount, Show } from "solid-js"
import { openContextMenu } from "../../ui/menu/context-menu"
import { dragAssetsOut, dragAssetsOver, dropAssets } from "../gestures/dropping/drop"
import { dragEffectOut, dragEffectOver } from "../gestures/dropping/drop-effect"
import { dragDivider } from "../gestures/view/divider"
import { rulerMenu } from "../menus/panel-menus"
import { Ruler } from "../ruler/ruler"
import { TimeMarks } from "../ruler/time-marks"
import type { Timeline } from "../timeline"
import { HEAD_W } from "../view/sizes"
import { LaneRow } from "./lane-row"
import { MixRow } from "./mix-row"
import { Pane } from "./pane"
import styles from "./stack.module.css"
import { TimelineBar } from "./timeline-bar"

/** The ruler with all lanes below it. */
export function Stack(props: { timeline: Timeline }) {
  const { timeline } = props
  const { refs } = timeline
  let overlay!: HTMLDivElement
  let body!: HTMLDivElement

  onMount(() => {
    Object.assign(refs, { lanes: overlay, body })
    const observer = new ResizeObserver(() => {
      timeline.viewport.setLaneW(overlay.clientWidth)
      timeline.layout.setBodyH(body.clientHeight)
    })
    observer.observe(overlay)
    observer.observe(body)
    onCleanup(() => observer.disconnect())
  })

  return (
    <div
      class={styles.stack}
      on:dragover={(event) => {
        dragAssetsOver(timeline, event)
        dragEffectOver(timeline, event)
      }}
      on:dragleave={(event) => {
        const { relatedTarget, currentTarget } = event
        if (relatedTarget instanceof Node && currentTarget.contains(relatedTarget)) return
        dragAssetsOut(timeline)
        dragEffectOut(timeline.marks, event)
      }}
      on:drop={(event) => dropAssets(timeline, event)}
    >
      <div class={styles.top}>
        <TimelineBar timeline={timeline} />
        <div class={styles.rulerRoom}>
          <Ruler timeline={timeline} onMenu={(event) => openContextMenu(event, rulerMenu())} />
        </div>
      </div>
      <div ref={body} class={styles.body}>
        <Show when={timeline.lanes.captionLanes().length > 0}>
          <div class={styles.captions}>
            <Index each={timeline.lanes.captionLanes().toReversed()}>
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
        <MixRow project={timeline.project} />
        <Show when={timeline.marks.marquee()}>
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
