/*
 * Shows two toggle buttons for a lane, one for the source patch and one for the target switch.
 * Both read their state from the view's tracks through lane-actions and write back there, so the
 * component holds no state of its own.
 */
import type { Accessor } from "solid-js"
import type { Lane } from "../../lanes/tracks"
import type { Timeline } from "../timeline"
import { isPatched, laneHas, toggleLane, togglePatch } from "./lane-actions"
import styles from "./lane-head.module.css"

/** Whether new clips land on the lane: those of the Source monitor, and those that are pasted. */
export function LaneBadges(props: { timeline: Timeline; lane: Accessor<Lane>; unseenName: string | undefined }) {
  // Solid runs a component once. The lane is taken out as an accessor and still follows changes,
  // while unseenName has to be read through props in the markup.
  const { timeline, lane } = props
  const { view } = timeline.project
  const patched = () => isPatched(timeline, lane())
  const isTarget = () => laneHas(view, lane(), "target")
  // The patch badge is blank unless patched; the target badge keeps the lane's id, and its tip
  // starts with the name when the head has no room for it.
  return (
    <>
      <button
        type="button"
        class={`${styles.badge} ${styles.patch}`}
        aria-label={`Source patch ${lane().id}`}
        aria-pressed={patched()}
        data-tip={
          patched() ? "Source patch: Insert and Overwrite land on this track" : "Patch the source to this track"
        }
        on:click={() => togglePatch(timeline, lane())}
      >
        {patched() ? lane().id : ""}
      </button>
      <button
        type="button"
        class={styles.badge}
        aria-label={`Target ${lane().id}`}
        aria-pressed={isTarget()}
        data-tip={
          (props.unseenName === undefined ? "" : `${props.unseenName}. `) +
          (isTarget()
            ? "Targeted: paste and add edit act on this track"
            : "Not targeted: paste and add edit skip this track")
        }
        on:click={() => toggleLane(view, lane(), "target")}
      >
        {lane().id}
      </button>
    </>
  )
}
