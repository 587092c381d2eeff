/*
 * Lays out a lane's head by how much of the lane is in view. The visible part sets where the
 * controls sit and whether they, and the line with the name, are shown at all. Pressing the head
 * marks its lane in the timeline's shared marks, which is also where the head learns that its lane
 * is being renamed.
 */
import { type Accessor, Show } from "solid-js"
import { shownPart } from "../../lanes/panes"
import { laneName } from "../../lanes/state/lane-state"
import type { Lane } from "../../lanes/tracks"
import { oneStop } from "../../ui/buttons/one-stop"
import { openContextMenu } from "../../ui/menu/context-menu"
import { dragLaneEdge } from "../gestures/view/lane-edge"
import { laneMenu, tintMenu } from "../menus/lane-menus"
import type { Timeline } from "../timeline"
import { NAME_LINE_H } from "../view/sizes"
import { laneHas, toggleHeight } from "./lane-actions"
import { LaneBadges } from "./lane-badges"
import styles from "./lane-head.module.css"
import { LaneNameLine } from "./lane-name-line"
import { LaneSwitches } from "./lane-switches"

/** A smaller part of a head shows no controls: it would look broken. */
const SLIVER_H = 20

/** The controls of one lane, at its left. They stay in the part of the lane that is in view. */
export function LaneHead(props: { timeline: Timeline; lane: Accessor<Lane> }) {
  const { timeline, lane } = props
  const { project, layout, marks } = timeline
  // Read once, unlike the rest, so the accessor must keep giving lanes of the same side for as
  // long as this head lives.
  const side = lane().side
  // Top and height of the visible part. Captions count as wholly in view.
  const part = () => {
    const height = layout.clipH(lane())
    if (side === "caption") return { top: 0, height }
    // Lane numbers start at 1 and tops at 0, so lane 1 reads tops[0]. A lane that has no top yet
    // gets its full height.
    const top = layout.pane(side).tops[lane().n - 1]
    return top === undefined ? { top: 0, height } : shownPart(top, height, layout.sizes()[side])
  }
  const tint = () => project.view.laneState(lane().id).tint
  const isRenaming = () => marks.renaming() === lane().id
  // When this is false, the name moves into the tips of the head and of the target badge.
  const hasNameLine = () => side === "caption" || part().height >= NAME_LINE_H
  const name = () => laneName(project.view.tracks(), lane())

  // The tint button and the edge stand outside the height check, so even a sliver can be coloured
  // and, unless it holds captions, dragged taller. The name line appears when there is room or
  // while renaming. On a low track the switches are then hidden but stay mounted.
  return (
    <div
      ref={oneStop}
      class={styles.head}
      role="toolbar"
      aria-label={`${lane().id} ${name()}`}
      data-tip={hasNameLine() ? undefined : name()}
      data-locked={laneHas(project.view, lane(), "locked") ? "" : undefined}
      data-active={marks.headLane() === lane().id ? "" : undefined}
      style={{ "--tint": tint() }}
      data-tinted={tint() ? "" : undefined}
      on:pointerdown={() => marks.setHeadLane(lane().id)}
      on:dblclick={(event) => {
        // A double click on a button or in the name's input belongs to that control and must not
        // change the height too.
        const isOwn = event.target instanceof Element && !event.target.closest("button, input")
        if (isOwn) toggleHeight(timeline, lane())
      }}
      on:contextmenu={(event) => openContextMenu(event, laneMenu(timeline, lane()))}
    >
      <button
        type="button"
        class={styles.tint}
        aria-label="Track colour"
        data-tip="Track colour"
        on:click={(event) => openContextMenu(event, tintMenu(project.view, lane()))}
      />
      <Show when={part().height >= SLIVER_H}>
        <div class={styles.body} style={{ top: `${part().top}px`, height: `${part().height}px` }}>
          <Show when={side !== "caption"} fallback={<span class={styles.badge}>{lane().id}</span>}>
            <LaneBadges timeline={timeline} lane={lane} unseenName={hasNameLine() ? undefined : name()} />
          </Show>
          <div class={styles.main}>
            {/* On a low track the name is typed in their place. */}
            <div class={styles.toggles} hidden={isRenaming() && !hasNameLine()}>
              <LaneSwitches timeline={timeline} lane={lane} />
            </div>
            <Show when={hasNameLine() || isRenaming()}>
              <LaneNameLine timeline={timeline} lane={lane} />
            </Show>
          </div>
        </div>
      </Show>
      <Show when={side !== "caption"}>
        <div
          class={styles.edge}
          data-up={side === "video" ? "" : undefined}
          data-tip="Drag to change the track height"
          on:pointerdown={(event) => dragLaneEdge(timeline, event, lane())}
        />
      </Show>
    </div>
  )
}
