/*
 * Draws a button for each keyframe of a row's parameter, placed along the lane by its time on the
 * clip. A left press goes to pressKey, which selects the key and then drags it or moves the
 * playhead. The context menu selects first and opens after, because its commands act on the
 * selection.
 */
import { createMemo, For, Show } from "solid-js"
import type { SceneNode } from "../../../../../runtime/scene/node"
import { round } from "../../../../../shared/numbers"
import { interpolationOf, isOnLane } from "../../../lanes/keyframes/curves"
import { keyTime } from "../../../lanes/keyframes/key-edits"
import type { EffectControls } from "../effect-controls"
import type { Row } from "../shown-clip"
import { pickKey, pressKey } from "./drag-keys"
import styles from "./key-lane.module.css"
import { openKeyMenu } from "./key-menu"

/** The keyframes of one parameter, each at its time on the clip. */
export function KeyLane(props: { panel: EffectControls; row: Row }) {
  return <For each={props.row.param.keys}>{(key) => <Key panel={props.panel} node={key} />}</For>
}

function Key({ panel, node }: { panel: EffectControls; node: SceneNode }) {
  const { project } = panel
  // Position, label and tip all derive from this one reading of the node.
  const key = createMemo(() => {
    project.picture.follow(node)
    const { value, easing } = node.props
    return { value, easing, time: keyTime(node) }
  })
  // At a share of 0.25, in a lane 400 px wide, the button's left is 100 px. Keys that isOnLane
  // refuses are not drawn at all.
  const share = () => panel.shareOf(key().time)
  const at = () => `at ${round(key().time, 4)}s`
  const tip = () => `${JSON.stringify(key().value)} ${at()}${key().easing ? ` (${key().easing})` : ""}`
  return (
    <Show when={isOnLane(share())}>
      <button
        type="button"
        class={styles.key}
        tabIndex={-1}
        data-kind={interpolationOf(key().easing)}
        data-selected={project.selection.isSelected(node.source) ? "" : undefined}
        aria-label={`Keyframe ${at()}`}
        data-tip={tip()}
        style={{ left: `${share() * panel.laneWidth()}px` }}
        on:pointerdown={(event) => pressKey(panel, event, node)}
        on:contextmenu={(event) => {
          // No toggle here: a key that is already selected leaves the others selected with it.
          pickKey(panel, node)
          openKeyMenu(event)
        }}
      />
    </Show>
  )
}
