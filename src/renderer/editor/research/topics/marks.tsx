/*
 * Draws the small marks of a topic: its score, and an icon for each kind of source behind it.
 * Tones, counts and labels come from the shared wording helpers, so this only lays them out.
 */
import { For, Show } from "solid-js"
import { counted } from "../../../../shared/numbers"
import type { Topic } from "../../../../shared/research/run"
import { Icon } from "../../ui/icon"
import { SOURCE_ICONS, scoreTone, sourceCounts, sourceLabel } from "../wording"
import styles from "./marks.module.css"

/**
 * The tone is high from 8 and mid from 5, so 7 is mid and 4 is low. `data-big` is present or
 * absent rather than true or false.
 */
export function ScoreBadge(props: { score: number; isBig?: boolean }) {
  return (
    <span
      class={styles.score}
      data-tone={scoreTone(props.score)}
      data-big={props.isBig ? "" : undefined}
      data-tip={`Score ${props.score} out of 10`}
    >
      {props.score}
      <small>/10</small>
    </span>
  )
}

/** Where a topic's evidence comes from. */
export function SourceIcons(props: { topic: Topic }) {
  // The group is one image to a screen reader, named with the total: two web rows and one from
  // Reddit read as three sources, while the icons show a 2 beside the globe only.
  return (
    <span class={styles.sources} role="img" aria-label={counted(props.topic.evidence.length, "source")}>
      <For each={sourceCounts(props.topic)}>
        {({ source, count }) => (
          <span data-tip={`${count} from ${sourceLabel(source)}`}>
            <Icon name={SOURCE_ICONS[source]} size={14} />
            <Show when={count > 1}>{count}</Show>
          </span>
        )}
      </For>
    </span>
  )
}
