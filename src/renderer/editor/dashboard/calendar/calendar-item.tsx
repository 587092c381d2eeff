/*
 * Draws one calendar entry as a button, for a whole project or for one of its videos. The plan
 * gives the time and the facts, which feed the second line, the tooltip and the data attributes. A
 * project that isn't available neither opens nor drags, though its menu still does.
 */
import { Show } from "solid-js"
import { STAGE_LABELS } from "../../../../shared/plan/plan"
import { planTime } from "../../../../shared/plan/publish-date"
import { StageDot } from "../plan/chips"
import { locale, today } from "../plan/days"
import { movingWords, overdue } from "../plan/plan-words"
import type { ProjectRow } from "../projects"
import { entryName, type Video } from "./by-day"
import styles from "./calendar-item.module.css"
import { dragProject } from "./project-drag"

/** A project on the calendar: a press opens it, a drag moves it to another day. */
export function CalendarItem(props: {
  /** With one of its videos it stands for that one alone. */
  project: ProjectRow & { video?: Video }
  /** There is room for a second line, with what is planned. */
  isRoomy: boolean
  onOpen: () => void
  onMenu: (event: MouseEvent) => void
}) {
  // Functions, since Solid tracks a prop where it is read: a plan read once here would go stale on
  // the button.
  const plan = () => props.project.plan
  const name = () => entryName(props.project)
  const time = () => planTime(plan()?.publishAt)
  const moving = () => movingWords(props.project.movesTo, today(), locale())
  // Parts without a value drop out before the join. With none left the text is empty, and a roomy
  // entry shows no second line.
  const facts = () => {
    const stage = plan()?.stage
    // A video's entry goes by the video, so the project's name becomes a fact. For a project it
    // would stand there twice.
    const of = props.project.video && props.project.name
    return [of, stage && STAGE_LABELS[stage], time(), plan()?.labels?.join(", "), moving()].filter(Boolean).join(" · ")
  }
  return (
    <button
      type="button"
      class={styles.item}
      draggable={props.project.available}
      data-tip={[name(), facts()].filter(Boolean).join(" · ")}
      data-roomy={props.isRoomy ? "" : undefined}
      data-late={overdue(plan(), today()) ? "" : undefined}
      data-moving={moving() ? "" : undefined}
      data-done={plan()?.stage === "published" ? "" : undefined}
      data-missing={props.project.available ? undefined : ""}
      onClick={() => props.project.available && props.onOpen()}
      on:contextmenu={props.onMenu}
      onDragStart={(event) => dragProject(event, props.project.id, props.project.video?.scene)}
    >
      <StageDot stage={plan()?.stage} />
      <span class={styles.name}>{name()}</span>
      <Show when={props.isRoomy ? facts() : time()}>{(more) => <small>{more()}</small>}</Show>
    </button>
  )
}
