/*
 * Draws a project's plan as a row of small chips: its stage, its date, the dates of single videos,
 * and its first labels. PlanBadges hands each part to a chip component of its own, and the stage's
 * dot and the label colours are exported for use elsewhere. Dates are compared with the today()
 * signal, so wording and lateness turn over with the day while the chips stay on screen.
 */
import { For, type JSX, Show } from "solid-js"
import { LABEL_HEX, type Label } from "../../../../shared/plan/labels"
import { type Plan, STAGE_LABELS, type Stage } from "../../../../shared/plan/plan"
import { planDay, planTime } from "../../../../shared/plan/publish-date"
import { Icon } from "../../ui/icon"
import type { ProjectRow } from "../projects"
import styles from "./chips.module.css"
import { dayLabel, formatDay, locale, today } from "./days"
import { movingWords, overdue } from "./plan-words"
import { STAGE_HEX } from "./stages"

/** More than these stand behind a number. */
const SHOWN_LABELS = 3

const LONG_DAY = { weekday: "long", day: "numeric", month: "long", year: "numeric" } as const

/** What is planned for a project, behind its name. */
export function PlanBadges(props: {
  plan: Plan | undefined
  /**
   * Undefined where no move is pending, null where the date is to be taken away, else the date it
   * moves to. DateChip tells the first two apart, so they must not be merged.
   */
  movesTo?: ProjectRow["movesTo"]
  /** Those that go out on days of their own. */
  videos?: ProjectRow["videos"]
  /**
   * Looked up for colours only; the names that show come from the plan.
   */
  labels: readonly Label[]
}) {
  const names = () => props.plan?.labels ?? []
  // With five labels the first three get chips, and "+2" carries the last two in its tip.
  const rest = () => names().slice(SHOWN_LABELS)
  return (
    <Show when={props.plan}>
      {(plan) => (
        <span class={styles.badges}>
          <Show when={plan().stage}>{(stage) => <StageChip stage={stage()} />}</Show>
          <DateChip plan={plan()} movesTo={props.movesTo} />
          <For each={props.videos}>
            {({ title, publishAt, movesTo }) => <DateChip plan={{ publishAt }} title={title} movesTo={movesTo} />}
          </For>
          <For each={names().slice(0, SHOWN_LABELS)}>{(name) => <LabelChip name={name} labels={props.labels} />}</For>
          <Show when={rest().length > 0}>
            <span class={styles.chip} data-tip={rest().join(", ")}>
              +{rest().length}
            </span>
          </Show>
        </span>
      )}
    </Show>
  )
}

function StageChip(props: { stage: Stage }) {
  return (
    <span class={styles.chip} data-tip={`Stage: ${STAGE_LABELS[props.stage]}`}>
      <StageDot stage={props.stage} />
      {STAGE_LABELS[props.stage]}
    </span>
  )
}

/** Without a stage only its outline shows. */
export function StageDot(props: { stage: Stage | undefined }) {
  return <i class={styles.dot} style={{ background: props.stage && STAGE_HEX[props.stage] }} />
}

/**
 * Shared by the project and its videos. A video passes a plan of publishAt alone, so without a
 * stage its lateness hangs on the day only. Nothing is drawn where publishAt yields no day.
 */
function DateChip(props: { plan: Plan; title?: string; movesTo?: string | null }) {
  const day = () => planDay(props.plan.publishAt)
  const time = () => planTime(props.plan.publishAt)
  const isLate = () => overdue(props.plan, today())
  // Puts the full date first, then the time if one is set, then a pending move, as in "Publishes …
  // at 18:00; planned for Tomorrow, not yet on YouTube". A title takes the place of the general
  // opening words.
  const tip = (day: string) => {
    const at = formatDay(day, locale(), LONG_DAY) + (time() ? ` at ${time()}` : "")
    const moving = movingWords(props.movesTo, today(), locale())
    const when = moving ? `${at}; ${moving}` : at
    if (props.title) return `"${props.title}" ${isLate() ? "was due" : "publishes"} ${when}`
    return `${isLate() ? "Overdue: was due" : "Publishes"} ${when}`
  }
  return (
    <Show when={day()}>
      {(day) => (
        <span
          class={styles.chip}
          data-today={day() === today() ? "" : undefined}
          data-moving={props.movesTo === undefined ? undefined : ""}
          data-late={isLate() ? "" : undefined}
          data-tip={tip(day())}
        >
          <Icon name={isLate() ? "warning" : "calendar"} size={12} />
          {[dayLabel(day(), today(), locale()), time()].filter(Boolean).join(", ")}
          <Show when={props.movesTo !== undefined}>
            {" → "}
            {props.movesTo ? dayLabel(planDay(props.movesTo)!, today(), locale()) : "no date"}
          </Show>
        </span>
      )}
    </Show>
  )
}

/** Grey, once its workspace doesn't have it any more. */
function LabelChip(props: { name: string; labels: readonly Label[] }) {
  // Matched by name, since a plan keeps label names and not the labels themselves.
  const color = () => props.labels.find(({ name }) => name === props.name)?.color ?? "gray"
  return (
    <span class={styles.label} style={labelHue(color())}>
      {props.name}
    </span>
  )
}

/** The colour that a label's chip, swatch or button is drawn in. */
export const labelHue = (color: Label["color"]): JSX.CSSProperties => ({ "--hue": LABEL_HEX[color] })
