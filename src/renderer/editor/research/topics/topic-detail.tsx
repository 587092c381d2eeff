/*
 * Shows one topic at full length in a dialog, from its score and format to the rows of evidence.
 * Its buttons call the same research actions as the card, so a change made here reaches the lists
 * too. The dialog holds no state and closes through the research object, which knows which topic
 * is open. Evidence links are handed to the bridge instead of being followed in the window.
 */
import { For, type JSX, Show } from "solid-js"
import type { Evidence } from "../../../../shared/research/run"
import { bridge } from "../../../host/bridge"
import { Button } from "../../ui/buttons/button"
import { Dialog } from "../../ui/dialog/dialog"
import { Icon } from "../../ui/icon"
import { attempt } from "../../ui/toast"
import type { Research } from "../research"
import { altWords, evidenceFacts, formatLabel, SOURCE_ICONS, sourceLabel } from "../wording"
import { ScoreBadge } from "./marks"
import type { Card } from "./topic-card"
import chips from "./topic-card.module.css"
import styles from "./topic-detail.module.css"

/** All that the research found about a topic. */
export function TopicDetail(props: Card & { research: Research }) {
  const { research } = props
  // Asked anew at each use, so the buttons and chips change while the dialog stays open.
  const is = (state: string) => props.topic.state === state

  // Dismissing closes the dialog, while restoring leaves it open.
  function dismiss(): void {
    // The state has to be looked at before the toggle, which turns it around. Closing first also
    // means that the dialog doesn't wait for the answer; if the dismissal fails, it stays closed.
    if (!is("dismissed")) research.closeDetail()
    void research.toggleDismissed(props.run, props.topic)
  }

  // A started topic can't be saved or dismissed any more, but the last button stays usable and
  // leads to its project. Optional parts, such as timeliness and the other format, take no room
  // when they are missing.
  return (
    <Dialog
      title={props.topic.title}
      width={680}
      hasCloseButton
      closesOnPressBeside
      onClose={research.closeDetail}
      buttons={
        <>
          <Button disabled={is("started")} onClick={dismiss}>
            {is("dismissed") ? "Restore" : "Dismiss"}
          </Button>
          <Button disabled={is("started")} onClick={() => research.toggleSaved(props.run, props.topic)}>
            {is("saved") ? "Unsave" : "Save"}
          </Button>
          <Button kind="primary" onClick={() => research.startProject(props.run, props.topic)}>
            {is("started") ? "Open Project" : "Start Project"}
          </Button>
        </>
      }
    >
      <div class={styles.facts}>
        <ScoreBadge score={props.topic.score} isBig />
        <span>{props.topic.scoreReason}</span>
        <span class={chips.chip}>{formatLabel(props.topic)}</span>
        <Show when={is("saved")}>
          <span class={chips.chip}>Saved</span>
        </Show>
        <Show when={is("started")}>
          <span class={chips.chip}>Project started</span>
        </Show>
      </div>
      <blockquote class={styles.hook}>“{props.topic.hook}”</blockquote>
      <Show when={props.topic.timeliness}>
        <p class={styles.timely}>
          <Icon name="history" size={14} />
          {props.topic.timeliness}
        </p>
      </Show>
      <Passage title="Format">
        {formatLabel(props.topic)}
        {props.topic.formatReason && `. ${props.topic.formatReason}`}
        <Show when={props.topic.altFormat}>
          {(other) => (
            <>
              <br />
              Also works as {altWords(other())}: {other().note}
            </>
          )}
        </Show>
      </Passage>
      <Passage title="Angle">{props.topic.angle}</Passage>
      <Passage title="Why it fits">{props.topic.why}</Passage>
      <div class={styles.pair}>
        <Passage title="Demand">{props.topic.demand}</Passage>
        <Passage title="Competition">{props.topic.competition}</Passage>
      </div>
      <section class={styles.passage}>
        <h3>Evidence ({props.topic.evidence.length})</h3>
        <ul>
          <For each={props.topic.evidence}>{(row) => <EvidenceRow {...row} />}</For>
        </ul>
      </section>
    </Dialog>
  )
}

/**
 * The children are wrapped in a paragraph, so they should be text or inline elements; a block such
 * as a list would not be valid inside it. They are read through the props to stay reactive.
 */
const Passage = (props: { title: string; children: JSX.Element }) => (
  <section class={styles.passage}>
    <h3>{props.title}</h3>
    <p>{props.children}</p>
  </section>
)

/** Its page opens in the person's browser, never in the app. */
function EvidenceRow(row: Evidence) {
  // Wrapped in `attempt`, as the other calls to the bridge that a press sets off.
  const open = () => attempt(() => bridge.invoke("app:open-external", row.url))
  // A source without a known icon gets the globe, and its label falls back to the source's own
  // name. Metrics, date and note are joined behind that label, and those that are empty leave no
  // separator: a row with nothing else shows only its source.
  return (
    <li>
      <span data-tip={sourceLabel(row.source)}>
        <Icon name={SOURCE_ICONS[row.source] ?? "globe"} />
      </span>
      <div>
        <Button kind="link" tip={row.url} onClick={open}>
          {row.title} <Icon name="linkExternal" size={12} />
        </Button>
        <small>{[sourceLabel(row.source), ...evidenceFacts(row)].join(" · ")}</small>
      </div>
    </li>
  )
}
