/*
 * Draws the chat's title and the buttons around it, in one of three forms. A narrow panel has the
 * title as a button that opens earlier chats in a popup; a wide one has a plain heading, with a
 * button to bring back the side list if that is hidden. While the side list shows, both buttons
 * are left out here, as the list has its own. Whether the popup is open is kept by the parent.
 */
import { Show } from "solid-js"
import { setHistoryPanel } from "../layout/shell"
import { IconButton } from "../ui/buttons/button"
import { Icon } from "../ui/icon"
import styles from "./chat-head.module.css"
import { History } from "./history/history"
import type { ChatSession } from "./session/chat-session"

interface ChatHeadProps {
  session: ChatSession
  /** There is room for earlier chats beside this one. */
  isWide: boolean
  /** They stand there. */
  hasSide: boolean
  isScrolled: boolean
  isHistoryOpen: boolean
  setHistoryOpen: (isOpen: boolean) => void
  newChat: () => void
}

/** The chat's title. In a narrow panel it opens the earlier chats. */
export function ChatHead(props: ChatHeadProps) {
  // A chat that has no meta yet is called "New chat".
  const title = () => props.session.meta()?.title ?? "New chat"
  let opener: HTMLButtonElement | undefined
  return (
    <>
      <header class={styles.head} data-scrolled={props.isScrolled ? "" : undefined}>
        <Show when={props.isWide && !props.hasSide}>
          <IconButton icon="sidebarLeft" label="Show chat history" onClick={() => setHistoryPanel(true)} />
        </Show>
        <Show when={!props.isWide} fallback={<h2>{title()}</h2>}>
          <button
            ref={opener}
            type="button"
            aria-expanded={props.isHistoryOpen}
            data-tip="Chat history"
            onClick={() => props.setHistoryOpen(!props.isHistoryOpen)}
          >
            <Icon name="history" size={14} />
            <span>{title()}</span>
            <Icon name="chevronDown" size={12} />
          </button>
        </Show>
        <Show when={!props.hasSide}>
          <IconButton icon="plus" label="New chat" onClick={props.newChat} />
        </Show>
      </header>
      <Show when={props.isHistoryOpen && !props.isWide}>
        <button
          type="button"
          class={styles.scrim}
          aria-label="Close chat history"
          tabIndex={-1}
          onClick={() => props.setHistoryOpen(false)}
        />
        <div class={styles.popup}>
          <History
            session={props.session}
            close={() => {
              // The popup goes first, and the focus with it, so the focus is then given back to
              // the button that opened it. Without that, somebody at the keyboard would lose their
              // place.
              props.setHistoryOpen(false)
              opener?.focus()
            }}
          />
        </div>
      </Show>
    </>
  )
}
