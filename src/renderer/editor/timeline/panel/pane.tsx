import { Index, Show } from "solid-js"
import { laneHeight } from "../../lanes/state/lane-heights"
import { GhostClips } from "../clips/ghost-clips"
import { pressBeside } from "../gestures/press-lane"
import { VerticalBar } from "../ruler/vertical-bar"
import type { PaneSide } from "../state/lane-layout"
import type { Timeline } from "../timeline"
import { LaneRow } from "./lane-row"
import styles from "./pane.module.css"

/** The lanes of pictures or of sounds, which scroll by themselves. */
export function Pane(props: { timeline: Timeline; side: PaneSide }) {
  const { timeline, side } = props
  const lanes = () => timeline.lanes.tracks()[side]
  const pane = () => timeline.layout.pane(side)
  const heights = () => lanes().map(timeline.layout.laneH)
  const newLaneH = () => laneHeight(side, {}, timeline.layout.heightPreset())
  /** Where a lane would begin that there isn't yet. */
  const newLane = () => {
    const { tops, isUp } = pane()
    const last = tops.at(-1) ?? 0
    return isUp ? last - newLaneH() : last + (heights().at(-1) ?? 0)
  }
  const isWanted = () => {
    const ghost = timeline.marks.ghost()
    return ghost?.side === side && ghost.clips.some(({ lane }) => lane > lanes().length)
  }
  const isEmpty = () => {
    const { video, audio } = timeline.lanes.tracks()
    // A project that is still opening isn't empty.
    if (side === "audio" || !timeline.project.picture.scene()) return false
    return [...video, ...audio].every(({ clips }) => clips.length === 0)
  }
  return (
    <div
      ref={(element) => {
        timeline.refs[side] = element
      }}
      class={styles.pane}
      style={{ height: `${timeline.layout.sizes()[side]}px` }}
      on:pointerdown={(event) => event.target === event.currentTarget && pressBeside(timeline, event)}
    >
      <Index each={lanes()}>
        {(lane, i) => (
          <div class={styles.placed} style={{ transform: `translateY(${pane().tops[i] ?? 0}px)` }}>
            <LaneRow timeline={timeline} lane={lane} />
          </div>
        )}
      </Index>
      <Show when={isWanted()}>
        <div class={styles.newLane} style={{ height: `${newLaneH()}px`, transform: `translateY(${newLane()}px)` }}>
          <div class={styles.strip} style={timeline.viewport.strip()}>
            <GhostClips timeline={timeline} side={side} lane={lanes().length + 1} />
          </div>
        </div>
      </Show>
      <Show when={isEmpty()}>
        <p class={styles.empty}>Add an element from the toolbar or drop media here.</p>
      </Show>
      <div class={styles.bar}>
        <VerticalBar
          height={timeline.layout.sizes()[side]}
          pane={pane()}
          onScroll={(scroll) => timeline.layout.setPaneScroll(side, scroll)}
        />
      </div>
    </div>
  )
}
