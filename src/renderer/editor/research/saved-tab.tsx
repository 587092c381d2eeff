/*
 * Shows the saved topics as cards, each paired with the run it came from, since acting on a topic
 * needs both.
 */
import type { Research } from "./research"
import { TopicCards } from "./topics/topic-cards"
import styles from "./topics-tab.module.css"

export function SavedTab(props: { research: Research }) {
  const cards = () => props.research.saved().map(({ runId, topic }) => ({ run: runId, topic }))
  return (
    <TopicCards
      research={props.research}
      cards={cards()}
      none={<p class={styles.none}>Topics you save show here, from every run.</p>}
    />
  )
}
