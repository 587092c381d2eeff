import { Index, type JSX, Show } from "solid-js"
import type { Research } from "../research"
import { type Card, TopicCard } from "./topic-card"
import styles from "./topic-card.module.css"

export function TopicCards(props: { research: Research; cards: readonly Card[]; none?: JSX.Element }) {
  return (
    <Show when={props.cards.length > 0} fallback={props.none}>
      <div class={styles.cards}>
        {/* By place: a card that changes keeps the focus that it has. */}
        <Index each={props.cards}>
          {(card) => <TopicCard research={props.research} run={card().run} topic={card().topic} />}
        </Index>
      </div>
    </Show>
  )
}
