/*
 * Shows the session's waiting messages as a numbered list that can be folded away, with buttons to
 * send, edit, move up or remove each one. It holds no message itself: the list and its state are
 * read from the session, and the buttons call back into the session. Editing is the exception, as
 * it is handed to the caller through `edit`. The only state kept here is whether the list is open.
 */
import { createSignal, For, Show } from "solid-js"
import { counted } from "../../../../shared/numbers"
import { IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import type { ChatSession } from "../session/chat-session"
import { fileNameOf } from "../session/draft"
import type { Queued } from "../session/queues"
import styles from "./queue-tray.module.css"

/** Messages that wait for the agent. */
export function QueueTray(props: { session: ChatSession; edit: (message: Queued) => void }) {
  // Taken out once, when the tray is made. The values stay live because they are functions that
  // are called where they are shown.
  const { queue, running, reviewing, paused, canSteer, sendQueued, moveQueued, unqueue } = props.session
  const [isOpen, setOpen] = createSignal(true)
  // A pause goes before a review: when both hold, the hint says that the messages are held.
  const hint = () => {
    if (paused()) return "held: send or remove them"
    return reviewing() ? "sent after the review" : "sent when this turn ends"
  }
  // A message may consist of files alone. With an empty text and two attachments, the row shows
  // their two names joined by a comma.
  const textOf = ({ text, attachments }: Queued) => text || attachments.map(fileNameOf).join(", ")
  // While a turn runs, a row has its send button only if the agent can be steered; with no turn
  // running it is there for each row.
  return (
    <section class={styles.tray} aria-label="Queued messages">
      <button type="button" aria-expanded={isOpen()} onClick={() => setOpen(!isOpen())}>
        <Icon name={isOpen() ? "chevronDown" : "chevronRight"} size={12} />
        {counted(queue().length, "queued message")}
        <small>{hint()}</small>
      </button>
      <Show when={isOpen()}>
        <ol>
          <For each={queue()}>
            {(message, i) => (
              <li>
                <span data-tip={textOf(message)}>{textOf(message)}</span>
                <Show when={!running() || canSteer()}>
                  <IconButton
                    icon="send"
                    iconSize={14}
                    label="Send now"
                    tip={running() ? "Send it into the running turn now" : "Send it now"}
                    onClick={() => sendQueued(message)}
                  />
                </Show>
                <IconButton
                  icon="edit"
                  iconSize={14}
                  label="Edit queued message"
                  tip="Edit"
                  onClick={() => props.edit(message)}
                />
                <IconButton
                  icon="arrowUp"
                  iconSize={14}
                  label="Move up"
                  disabled={i() === 0}
                  onClick={() => moveQueued(message.id, -1)}
                />
                <IconButton
                  icon="close"
                  iconSize={14}
                  label="Remove queued message"
                  tip="Remove"
                  onClick={() => unqueue(message.id)}
                />
              </li>
            )}
          </For>
        </ol>
      </Show>
    </section>
  )
}
