import type { Accessor } from "solid-js"
import type { Lane } from "../../lanes/tracks"
import { LaneClips } from "../clips/lane-clips"
import { laneHas } from "../heads/lane-actions"
import { LaneHead } from "../heads/lane-head"
import type { Timeline } from "../timeline"
import styles from "./lane-row.module.css"

/** One lane: its head and its clips, and below them the keyframes that are open. */
export function LaneRow(props: { timeline: Timeline; lane: Accessor<Lane> }) {
  const { timeline, lane } = props
  const tint = () => timeline.project.laneState(lane().id).tint
  return (
    <div class={styles.lane} style={{ height: `${timeline.laneH(lane())}px` }}>
      <div class={styles.row} style={{ height: `${timeline.clipH(lane())}px` }}>
        <LaneHead timeline={timeline} lane={lane} />
        <div
          class={styles.clips}
          data-side={lane().side}
          data-locked={laneHas(timeline, lane(), "locked") ? "" : undefined}
          data-tinted={tint() ? "" : undefined}
          style={{ "--tint": tint() }}
        >
          <div class={styles.strip} style={{ transform: `translateX(${timeline.shift()}px)` }}>
            <LaneClips timeline={timeline} lane={lane} />
          </div>
        </div>
      </div>
    </div>
  )
}
