/*
 * Draws one topic as a card and passes what is pressed on to the research object. The card keeps
 * no state of its own: labels, icons and disabled buttons follow from the topic's state, and a
 * change shows when the topic comes back through the props. The text in the middle is a single
 * button that opens the details.
 */
import { Show } from "solid-js"
import type { Topic } from "../../../../shared/research/run"
import { Button, IconButton } from "../../ui/buttons/button"
import type { Research } from "../research"
import { altWords, formatLabel } from "../wording"
import { ScoreBadge, SourceIcons } from "./marks"
import styles from "./topic-card.module.css"

/**
 * A topic together with the id of the run it belongs to; the research actions need both to address
 * it.
 */
export interface Card {
  run: string
  topic: Topic
}

/** A topic in short: what it is, why it fits, and what can be done with it. */
export function TopicCard(props: Card & { research: Research }) {
  const { research } = props
  // Reads the props at each call, so the places that use it update with the topic. A topic has one
  // state at a time, which is why saving and dismissing are disabled once it is started: either
  // would ask for a different state.
  const is = (state: string) => props.topic.state === state
  return (
    <article class={styles.card} data-state={props.topic.state}>
      <header>
        <span class={styles.chip} data-tip={props.topic.formatReason ?? undefined}>
          {formatLabel(props.topic)}
        </span>
        <Show when={props.topic.altFormat}>
          {(other) => (
            <span class={styles.chip} data-tip={`Also works as ${altWords(other())}: ${other().note}`}>
              + {other().kind === "short" ? "Short" : "Long"}
            </span>
          )}
        </Show>
        <Show when={props.topic.timeliness}>
          {(why) => (
            <span class={styles.chip} data-timely="" data-tip={why()}>
              Timely
            </span>
          )}
        </Show>
        <ScoreBadge score={props.topic.score} />
      </header>
      <button
        type="button"
        class={styles.open}
        aria-label={`${props.topic.title}: open the details`}
        onClick={() => research.openDetail(props.run, props.topic)}
      >
        <b>{props.topic.title}</b>
        <q>{props.topic.hook}</q>
        <span>{props.topic.why}</span>
      </button>
      <footer>
        <SourceIcons topic={props.topic} />
        <IconButton
          icon="marker"
          label={is("saved") ? "Unsave" : "Save"}
          tip={is("saved") ? "Saved: click to unsave" : "Save"}
          pressed={is("saved")}
          disabled={is("started")}
          onClick={() => research.toggleSaved(props.run, props.topic)}
        />
        <IconButton
          icon={is("dismissed") ? "undo" : "close"}
          label={is("dismissed") ? "Restore" : "Dismiss"}
          tip={is("dismissed") ? "Restore" : "Dismiss: later research avoids it"}
          disabled={is("started")}
          onClick={() => research.toggleDismissed(props.run, props.topic)}
        />
        <Button
          kind={is("started") ? "plain" : "primary"}
          onClick={() => research.startProject(props.run, props.topic)}
        >
          {is("started") ? "Open Project" : "Start Project"}
        </Button>
      </footer>
    </article>
  )
}
