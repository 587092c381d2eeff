/*
 * Draws the card for a topics item: how many were found, a link to the research run they came from
 * and, where the item has them, a summary and a list of what was dropped. The link shows only
 * while pageNamed finds a "research" page.
 */
import { Show } from "solid-js"
import type { TopicsItem } from "../../../../../shared/chat/transcript"
import { pageNamed } from "../../../commands/room"
import { Button } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { openResearch } from "../../open-research"
import { filled } from "../../view/filled"
import styles from "./topics-result.module.css"

/** What a research chat's agent handed in. */
export function TopicsResult(props: { item: TopicsItem }) {
  // A count of 1 gives "1 topic"; 0 and 5 give "0 topics" and "5 topics".
  const topics = () => (props.item.count === 1 ? "1 topic" : `${props.item.count} topics`)
  // Reads the item at the click, so it opens the run of the item shown then.
  const show = () => openResearch({ workspace: props.item.workspace, runId: props.item.runId })
  return (
    <fieldset class={styles.topics} aria-label={`Research found ${topics()}`}>
      <div>
        <Icon name="sparkle" size={14} />
        <b>Found {topics()}</b>
        <Show when={pageNamed("research")}>
          <Button kind="link" onClick={show}>
            Show in Topics
          </Button>
        </Show>
      </div>
      <Show when={props.item.summary}>{(summary) => <p data-tip={summary()}>{summary()}</p>}</Show>
      <Show when={filled(props.item.dropped)}>{(dropped) => <em>Left out as repeats: {dropped().join("; ")}</em>}</Show>
    </fieldset>
  )
}
