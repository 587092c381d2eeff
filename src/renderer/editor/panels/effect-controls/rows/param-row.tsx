/*
 * Lays out one parameter as a row of controls with its keyframe lane beside it, and the two graphs
 * below when they are open. The row's pointerdown makes it the active row before the click of a
 * button inside it runs, so commands such as effects.stopwatch need no argument to find their
 * parameter. Whether the graphs are open is kept in the panel state and not here, so it outlives
 * the row.
 */
import { Show } from "solid-js"
import { run } from "../../../commands/command"
import { Icon } from "../../../ui/icon"
import type { EffectControls } from "../effect-controls"
import { ValueGraph } from "../graphs/value-graph"
import { VelocityGraph } from "../graphs/velocity-graph"
import { KeyLane } from "../lane/key-lane"
import { isGraphOpen, pickRow, toggleGraph } from "../panel-state"
import type { Row } from "../shown-clip"
import { KeySteps } from "./key-steps"
import { ParamValue } from "./param-value"
import { RowButton } from "./row-button"
import styles from "./rows.module.css"

/** One parameter: its value at the playhead, its keyframes beside it and, when opened, their graphs below. */
export function ParamRow(props: { panel: EffectControls; row: Row }) {
  // Only the panel is taken out of the props. The row is read through props each time, because a
  // destructured prop would no longer follow a rebuilt clip.
  const { panel } = props
  const def = () => props.row.param.def
  const isAnimated = () => props.row.param.track !== undefined
  // A colour or a choice can have keyframes, but only numbers get graphs.
  const hasGraphs = () => isAnimated() && def().kind === "number"
  // Asked for at each use, since a rebuild puts another node in the clip's place. It needs a clip
  // on show.
  const clip = () => panel.shown()!.clip
  // hasGraphs comes first, so that losing the track hides the graphs even if the row is still
  // remembered as open.
  const isOpen = () => hasGraphs() && isGraphOpen(clip(), props.row.key)

  return (
    <>
      <div
        class={`${styles.row} ${styles.param}`}
        on:pointerdown={() => pickRow(panel.project.selection, clip(), props.row.section, props.row.key)}
      >
        <div class={styles.list}>
          <span class={styles.twirl}>
            <Show when={hasGraphs()}>
              <RowButton
                label={`Show graphs of ${def().label}`}
                tip="Show graphs"
                expanded={isOpen()}
                onClick={() => toggleGraph(clip(), props.row.key)}
              >
                <Icon name={isOpen() ? "chevronDown" : "chevronRight"} size={14} />
              </RowButton>
            </Show>
          </span>
          <span class={styles.watch}>
            <Show when={def().isAnimatable}>
              <RowButton
                label={`Toggle animation of ${def().label}`}
                tip="Toggle animation"
                command="effects.stopwatch"
                pressed={isAnimated()}
              >
                <Icon name="stopwatch" size={13} />
              </RowButton>
            </Show>
          </span>
          <span class={styles.name} data-tip={def().label} on:dblclick={() => run("effects.resetParameter")}>
            {def().label}
          </span>
          <ParamValue panel={panel} param={props.row.param} />
          <Show when={def().kind !== "select"}>
            <span class={styles.steps}>
              <Show when={isAnimated()}>
                <KeySteps panel={panel} row={props.row} />
              </Show>
            </span>
          </Show>
          <RowButton
            class={styles.reset}
            label={`Reset ${def().label}`}
            tip="Reset Parameter"
            command="effects.resetParameter"
          >
            <Icon name="undo" size={12} />
          </RowButton>
        </div>
        <div class={styles.lane}>
          <KeyLane panel={panel} row={props.row} />
        </div>
      </div>
      <Show when={isOpen()}>
        <ValueGraph panel={panel} row={props.row} />
        <VelocityGraph panel={panel} row={props.row} />
      </Show>
    </>
  )
}
