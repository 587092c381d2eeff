/*
 * Takes what the person types, pastes or picks into the shared draft, and sends it through the
 * session. A key press goes to the list of mentions first, then to the composer's own keys, and
 * last to the browser. While a turn runs, a message can be queued or sent at once, and a queued
 * one can be fetched back into the draft. The placeholder and the hints tell which of these
 * applies.
 */
import { createUniqueId, onCleanup, Show } from "solid-js"
import { comboProps, MentionList } from "../../mentions/mention-list"
import { createSuggestions, isListKey } from "../../mentions/suggestions"
import type { ChatSession } from "../session/chat-session"
import type { Draft } from "../session/draft"
import type { Queued } from "../session/queues"
import type { ChipKey, ContextChip } from "../view/viewer-context"
import { AgentNote } from "./agent-menu"
import { attachFiles, pickFiles } from "./attach"
import { Chips } from "./chips"
import styles from "./composer.module.css"
import { QueueTray } from "./queue-tray"
import { createRecall } from "./recall"
import { createStopKey } from "./stop-key"
import { STEER_KEYS, Tools } from "./tools"

/**
 * Used in two places: the Research page passes it as the idle text, and the placeholder falls back
 * to it for a chat whose purpose is research.
 */
export const researchIdle = (agent: string) => `Ask ${agent} to research, or about your channel`

interface ComposerProps {
  session: ChatSession
  draft: Draft
  chips: readonly ContextChip[]
  /** The chips whose part of the view stays here. */
  left: ReadonlySet<ChipKey>
  onToggleChip: (key: ChipKey) => void
  /** What the person sent, oldest first. */
  history: () => readonly string[]
  /** Whose skills and files can be mentioned. */
  workspace: string | undefined
  /** The chat's own, whose skills can be mentioned as well. */
  project: string | undefined
  onSent: () => void
  /** Files are dragged over the panel. */
  isDragging: boolean
  /** What an empty field says while the agent rests. */
  idle?: (agent: string) => string
  ref: (field: HTMLTextAreaElement) => void
}

/** Where the person writes to the agent. */
export function Composer(props: ComposerProps) {
  const { session, draft } = props
  const { label, running, reviewing, queue } = session
  const stopKey = createStopKey(session.stop)
  const recall = createRecall(draft, () => props.history())
  const listId = `mentions-${createUniqueId()}`
  let field!: HTMLTextAreaElement
  // This listens on the window, so the session looks again when the person comes back from another
  // program. It has to be removed with the composer, or the session would go on being called.
  addEventListener("focus", session.lookAgain)
  onCleanup(() => removeEventListener("focus", session.lookAgain))
  const suggestions = createSuggestions({
    workspace: () => props.workspace,
    project: () => props.project,
    field: () => field,
    setText: draft.setText,
  })

  // Spaces alone don't make a message, but an attachment without words does.
  const isEmpty = () => !draft.text().trim() && draft.attachments().length === 0

  async function submit(steer = false): Promise<void> {
    if (isEmpty()) return
    const text = draft.text()
    // Text and files are taken out before the draft is cleared, as they are needed both to send
    // and to put back.
    const attachments = draft.attachments().map(({ path }) => path)
    draft.clear()
    // This has to follow the clear, which would otherwise wipe the text that recall hands back.
    draft.setText(recall.end())
    // The focus returns before the answer is awaited, so the person can write on meanwhile. If the
    // message doesn't go out, the draft gets the text as it was typed: " hi " is sent as "hi" but
    // put back with its spaces.
    const sending = session.send({ text: text.trim(), attachments }, steer)
    field.focus()
    if (await sending) props.onSent()
    else draft.putBack({ text, attachments })
  }

  // The message leaves the queue before it enters the draft, so that it can't be sent while it is
  // being edited.
  function edit(message: Queued): void {
    session.unqueue(message.id)
    draft.putBack(message)
    field.focus()
  }

  function step(by: 1 | -1): boolean {
    if (!recall.step(by)) return false
    // Going back puts the caret at the start and going forward at the end, which is just where the
    // next press of the same arrow is answered. So holding the key walks on through the history.
    // The caret waits for a microtask, as the field must have the new text first.
    const caret = by > 0 ? 0 : draft.text().length
    queueMicrotask(() => field.setSelectionRange(caret, caret))
    return true
  }

  /** True when the key is answered. */
  function answer({ key, shiftKey, metaKey, ctrlKey }: KeyboardEvent): boolean {
    // With a range selected there is no caret, so the arrows keep their usual work on the
    // selection.
    const caret = field.selectionStart === field.selectionEnd ? field.selectionEnd : undefined
    if (key === "Enter" && !shiftKey) {
      // Enter counts as answered even when there is nothing to send, so it never adds a line.
      // Shift+Enter isn't caught and does.
      void submit(metaKey || ctrlKey)
      return true
    }
    // While the agent rests, Escape is not answered here and goes on to whoever else listens for
    // it.
    if (key === "Escape" && running()) {
      stopKey.press()
      return true
    }
    if (key === "ArrowUp") {
      const last = queue().at(-1)
      // The newest queued message comes before the history, but only into a field with no text and
      // no files, so nothing is overwritten. A lone space already counts as text here.
      if (last && !draft.text() && draft.attachments().length === 0) {
        edit(last)
        return true
      }
      return !shiftKey && caret === 0 && step(1)
    }
    return key === "ArrowDown" && !shiftKey && recall.isRecalling() && caret === draft.text().length && step(-1)
  }

  function press(event: KeyboardEvent): void {
    // The order matters: an Enter that confirms a character being composed must not send, and an
    // open list of mentions has the first claim on its keys.
    if (event.isComposing || suggestions.press(event) || !answer(event)) return
    event.preventDefault()
    event.stopPropagation()
  }

  function paste(event: ClipboardEvent): void {
    const files = [...(event.clipboardData?.files ?? [])]
    // Pasted text holds no files and is left to the browser.
    if (files.length === 0) return
    event.preventDefault()
    void attachFiles(draft, files)
  }

  async function pick(): Promise<void> {
    await pickFiles(draft)
    field.focus()
  }

  /** Beside the field and its buttons, too, a press means to write. */
  function pressBeside(event: MouseEvent): void {
    // Buttons and the field handle their own presses. Elsewhere in the box the default would take
    // the focus from the field, so it is prevented.
    if ((event.target as Element).closest("button, textarea")) return
    event.preventDefault()
    field.focus()
  }

  return (
    <div class={styles.composer}>
      <Show when={stopKey.isArmed() && running()}>
        <p class={styles.stopHint} role="status">
          Press Esc again to stop {reviewing() ? "the review" : label()}
        </p>
      </Show>
      <Show when={queue().length > 0}>
        <QueueTray session={session} edit={edit} />
      </Show>
      <div class={styles.box} data-dragging={props.isDragging ? "" : undefined} on:mousedown={pressBeside}>
        <Chips draft={draft} chips={props.chips} left={props.left} onToggle={props.onToggleChip} />
        <MentionList id={listId} suggestions={suggestions} style={{ bottom: "calc(100% + 4px)", left: "0" }} />
        <textarea
          data-start=""
          ref={(element) => {
            // The element is kept here for the caret and the focus, and handed on to the panel,
            // which focuses it from outside.
            field = element
            props.ref(element)
          }}
          rows={1}
          aria-label={`Message to ${label()}`}
          placeholder={placeholder(session, props.idle)}
          value={draft.text()}
          {...comboProps(listId, suggestions)}
          onInput={({ currentTarget }) => {
            recall.keep()
            draft.setText(currentTarget.value)
            suggestions.look()
          }}
          on:keydown={press}
          onKeyUp={(event) => isListKey(event) || suggestions.look()}
          onClick={suggestions.look}
          onFocus={() => {
            suggestions.enter()
            session.lookAgain()
          }}
          onBlur={suggestions.leave}
          onPaste={paste}
        />
        <Tools session={session} isEmpty={isEmpty()} attach={pick} submit={submit} />
        <Show when={props.isDragging}>
          <p class={styles.drop}>Drop files to attach them</p>
        </Show>
      </div>
      <AgentNote session={session} />
    </div>
  )
}

/** What an empty field says: what becomes of a message that is written now. */
function placeholder(session: ChatSession, idle?: (agent: string) => string): string {
  const agent = session.label()
  // A running turn comes before the idle text, and a review before steering, so the field doesn't
  // offer to send at once during a review. Otherwise that is offered if the session can steer, or
  // if a two-way agent waits for an answer.
  if (session.running()) {
    if (session.reviewing()) return "Queue a message for after the review"
    return session.canSteer() || (session.current()?.mode === "two-way" && session.pending())
      ? `Queue a message, or ${STEER_KEYS} to send it now`
      : "Queue a message for when this turn ends"
  }
  if (idle) return idle(agent)
  return session.meta()?.purpose === "research" ? researchIdle(agent) : `Ask ${agent} to edit this project`
}
