/*
 * Offers a topic in two formats, the recommended one first, each as a button that hands its aspect
 * ratio to onPick. The picked shape is held by the parent and comes back in props.shape, which
 * decides the pressed button and the note below. The topic is read once, on creation; only the
 * shape is followed afterwards.
 */
import { For, Show } from "solid-js"
import type { Topic, TopicFormat } from "../../../../shared/research/run"
import styles from "./new-project-dialog.module.css"

/** The shape in which each kind of topic is made. */
export const TOPIC_SHAPES: Record<TopicFormat, string> = { short: "9:16", long: "16:9" }

interface Offer {
  kind: TopicFormat
  length?: string
  tag: string
  note?: string | null
}

/** The format that research recommends for a topic, and the other one. */
export function TopicFormats(props: { topic: Topic; shape: string; onPick: (shape: string) => void }) {
  const { format, length, formatReason, altFormat } = props.topic
  const kind = format === "short" ? "long" : "short"
  // altFormat counts only if it names the kind that isn't recommended. With format "short" and
  // altFormat.kind "long" its length and note are kept; otherwise the second offer is bare.
  const offers: Offer[] = [
    { kind: format, length, tag: "Recommended", note: formatReason },
    altFormat?.kind === kind ? { ...altFormat, tag: "Also works" } : { kind, tag: "Other format" },
  ]
  const note = () => offers.find((offer) => TOPIC_SHAPES[offer.kind] === props.shape)?.note
  return (
    <div class={styles.topic}>
      <For each={offers}>
        {({ kind, length, tag }) => (
          <button
            type="button"
            aria-pressed={TOPIC_SHAPES[kind] === props.shape}
            onClick={() => props.onPick(TOPIC_SHAPES[kind])}
          >
            <b>{[kind === "short" ? "Short" : "Long video", length].filter(Boolean).join(" · ")}</b>
            <small>
              {tag} · {TOPIC_SHAPES[kind]}
            </small>
          </button>
        )}
      </For>
      <Show when={note()}>
        <p>{note()}</p>
      </Show>
    </div>
  )
}
