/*
 * Lists the research history as buttons, in the order in which history() gives it. Pressing one
 * hands its entry to openEntry, and the entry that is open is marked as current. Whether an entry
 * has a chatId decides if its tip and icon promise a chat or only topics.
 */
import { Index, Show } from "solid-js"
import { counted } from "../../../shared/numbers"
import { Spinner } from "../chat/view/spinner"
import { Icon } from "../ui/icon"
import type { HistoryEntry } from "./history"
import styles from "./history-tab.module.css"
import type { Research } from "./research"
import { runDate } from "./wording"

/** Every research chat, and the sets of topics whose chat is gone. */
export function HistoryTab(props: { research: Research }) {
  const { history, entry, openEntry } = props.research
  // Index keeps the element of each position and passes the entry as a signal, hence row(). A
  // rebuilt list so updates the buttons in place. The current one is found by identity, so entry()
  // has to be an object out of history().
  return (
    <ul class={styles.list}>
      <Index each={history()}>
        {(row) => (
          <li>
            <button
              type="button"
              aria-current={row() === entry() ? "true" : undefined}
              data-tip={row().chatId ? "Show its topics and reopen the chat" : "Show its topics"}
              onClick={() => openEntry(row())}
            >
              <time>{runDate(row().at)}</time>
              <Show when={row().running}>
                <Spinner label="Running" />
              </Show>
              <b>{row().title}</b>
              <span>{found(row())}</span>
              <Icon name={row().chatId ? "chat" : "chevronRight"} size={14} />
            </button>
          </li>
        )}
      </Index>
    </ul>
  )
}

/**
 * With 12 topics from two runs the text ends in "in 2 sets"; a single run gets no such ending. An
 * entry with a run that found nothing is still counted, as only an entry without runs says "No
 * topics yet".
 */
function found({ runs, topics }: HistoryEntry): string {
  if (runs.length === 0) return "No topics yet"
  return counted(topics, "topic") + (runs.length > 1 ? ` in ${runs.length} sets` : "")
}
