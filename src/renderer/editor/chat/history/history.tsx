/*
 * Lists the session's chats in groups by age, narrowed by a search, and lets the person open,
 * rename and delete them by pointer or keys. `History` owns the search text and the id of the one
 * chat being renamed; a `Row` only reports what was asked of it and keeps whether its deletion is
 * armed. Keys are handled from the inside out: the name field keeps all of its own, a row takes
 * its few, and the rest reach the list. Focus is looked up in the page by chat id, because rows
 * come and go.
 */
import { createMemo, createSignal, For, onMount, Show } from "solid-js"
import type { PublicChat } from "../../../../shared/chat/chat"
import { HARNESS_LABELS } from "../../../../shared/chat/harness-info"
import { groupBy } from "../../../../shared/group-by"
import { IconButton } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text/text-box"
import { WaitingMark } from "../../ui/notices/waiting-mark"
import type { ChatSession } from "../session/chat-session"
import { Spinner } from "../view/spinner"
import { ageGroup, isFound, timeLabel } from "./age-group"
import styles from "./history.module.css"

interface HistoryProps {
  session: ChatSession
  /** Given for a list that comes up and goes; it takes the keys. */
  close?: () => void
}

/** The panel's earlier chats, by when they were last used. */
export function History(props: HistoryProps) {
  const { session } = props
  const [search, setSearch] = createSignal("")
  // The id of the chat whose row shows a name field instead of its button, or undefined. One id
  // for the whole list means one rename at a time.
  const [renamed, setRenamed] = createSignal<string>()
  const agentOf = ({ harness }: PublicChat) => HARNESS_LABELS[harness]
  const found = () =>
    session.chats().filter((chat) => {
      const { title, purpose } = chat
      return isFound(search(), { title, agent: agentOf(chat), isResearch: purpose === "research" })
    })
  // The rows are drawn from ids, which stay equal when a chat is replaced by a newer object. Each
  // row looks its chat up here, so an update changes its content without building the row anew and
  // losing focus or a half-typed name.
  const byId = createMemo(() => new Map(session.chats().map((chat) => [chat.id, chat])))
  const groups = createMemo(() => groupBy(found(), ({ updatedAt }) => ageGroup(updatedAt)))
  let list!: HTMLDivElement

  // Read from the page at each call, so the order is the one on the screen. A row that is being
  // renamed has no such button and is left out.
  const opens = () => [...list.querySelectorAll<HTMLElement>("[data-chat]")]
  // The microtask lets the current changes finish first, such as a name field giving way to its
  // button. If the row is gone by then, nothing happens.
  const focusRow = (id: string) =>
    queueMicrotask(() =>
      opens()
        .find(({ dataset }) => dataset.chat === id)
        ?.focus(),
    )
  // Only a list that can be closed takes the focus; one that stays in place leaves it where it
  // was.
  onMount(() => props.close && list.querySelector("input")?.focus())

  function press(event: KeyboardEvent): void {
    // While a name is being edited, arrows and Escape must not move through the list or close it.
    if (renamed() !== undefined) return
    if (event.key === "Escape" && props.close) props.close()
    else if (event.key === "ArrowDown" || event.key === "ArrowUp") walk(event.key === "ArrowDown" ? 1 : -1)
    else return
    // Reached only for keys that were used here. Others, such as letters typed into the search,
    // keep their usual effect.
    event.preventDefault()
    event.stopPropagation()
  }

  function walk(by: 1 | -1): void {
    const rows = opens()
    // This is -1 when the focus is in the search field or on a row's icon button; either arrow
    // then goes to the first row.
    const at = rows.indexOf(document.activeElement as HTMLElement)
    // Up from the first row returns to the search. Down stops at the end: with three rows and `at`
    // 2, the smaller of 3 and 2 is 2.
    if (at === 0 && by < 0) list.querySelector("input")?.focus()
    else rows[at < 0 ? 0 : Math.min(at + by, rows.length - 1)]?.focus()
  }

  /** The keys go on with the next one, or the one before the last. */
  async function remove(id: string): Promise<void> {
    // The neighbours and the focus must be read before the chat is removed, since its row is gone
    // afterwards.
    const rows = opens()
    const at = rows.findIndex(({ dataset }) => dataset.chat === id)
    // Whether the focus is anywhere in this row, its icon buttons included. If it is elsewhere,
    // the deletion must not pull it away.
    const isAtWork = rows[at]?.closest("li")?.contains(document.activeElement)
    const next = (rows[at + 1] ?? rows[at - 1])?.dataset.chat
    await session.remove(id)
    if (!isAtWork) return
    // When the last remaining row is deleted there is no neighbour, and the search field takes the
    // focus.
    if (next) focusRow(next)
    else list.querySelector("input")?.focus()
  }

  function pick(id: string): void {
    session.open(id)
    props.close?.()
  }

  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: it has a label where it is a dialog.
    <div
      ref={list}
      class={styles.history}
      role={props.close && "dialog"}
      aria-label={props.close && "Chat history"}
      on:keydown={press}
    >
      <TextBox
        icon="search"
        label="Search chats"
        placeholder="Search chats"
        value={search()}
        onInput={({ currentTarget }) => setSearch(currentTarget.value)}
      />
      <div class={styles.groups}>
        <For
          each={[...groups().keys()]}
          fallback={
            <p>{session.chats().length > 0 ? "No chat matches." : "No chats yet. Your first message starts one."}</p>
          }
        >
          {(group) => (
            <section aria-label={group}>
              <h3>{group}</h3>
              <ul>
                <For
                  each={groups()
                    .get(group)
                    ?.map(({ id }) => id)}
                >
                  {(id) => {
                    // A row that is about to go still reads what it showed.
                    const chat = createMemo<PublicChat>((last) => byId().get(id) ?? last!)
                    return (
                      <Row
                        chat={chat()}
                        agent={agentOf(chat())}
                        time={timeLabel(chat().updatedAt, group)}
                        isCurrent={session.chatId() === id}
                        isRenamed={renamed() === id}
                        open={() => pick(id)}
                        rename={() => setRenamed(id)}
                        endRename={(title) => {
                          // Undefined means that the edit was given up. An empty string still
                          // counts as a title and is passed on.
                          if (title !== undefined) void session.rename(id, title)
                          setRenamed(undefined)
                          // Comes after the name field is closed, because only then does the row
                          // have its button again. It runs for a saved and a cancelled rename
                          // alike.
                          focusRow(id)
                        }}
                        leaveRename={() => setRenamed((now) => (now === id ? undefined : now))}
                        remove={() => void remove(id)}
                      />
                    )
                  }}
                </For>
              </ul>
            </section>
          )}
        </For>
      </div>
    </div>
  )
}

interface RowProps {
  chat: PublicChat
  agent: string
  time: string
  isCurrent: boolean
  isRenamed: boolean
  open: () => void
  rename: () => void
  /** Without a title the old one stays. */
  endRename: (title?: string) => void
  /**
   * The field lost the focus. This clears the rename only if it is still this row's, so a late
   * blur can't end one that has begun in another row.
   */
  leaveRename: () => void
  remove: () => void
}

function Row(props: RowProps) {
  // Shared by the Delete key and the bin button, so one may arm and the other confirm. Losing
  // focus or moving the pointer off the buttons disarms it.
  const [isArmed, setArmed] = createSignal(false)

  /** The first press asks, the second deletes. */
  function remove(): void {
    if (isArmed()) props.remove()
    else setArmed(true)
  }

  function press(event: KeyboardEvent): void {
    if (event.key === "F2") props.rename()
    else if (event.key === "Delete" || (event.key === "Backspace" && event.metaKey)) remove()
    else return
    // Keeps the keys used here from the list's own handler; the arrows return above and go on to
    // it.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <li data-current={props.isCurrent ? "" : undefined}>
      <Show
        when={!props.isRenamed}
        fallback={<NameField title={props.chat.title} save={props.endRename} leave={props.leaveRename} />}
      >
        <button
          type="button"
          data-chat={props.chat.id}
          aria-current={props.isCurrent ? "true" : undefined}
          on:keydown={press}
          onBlur={() => setArmed(false)}
          onClick={props.open}
        >
          <b>
            <Show when={props.chat.pending} fallback={props.chat.running && <Spinner label="Running" size={12} />}>
              <WaitingMark />
            </Show>
            <span>{props.chat.title}</span>
            <Show when={props.chat.purpose === "research"}>
              <em data-tip="A Research page chat: its topics are on the Research page">Research</em>
            </Show>
          </b>
          <small>
            {props.agent} · {props.time}
          </small>
        </button>
        <div data-armed={isArmed() ? "" : undefined} onPointerLeave={() => setArmed(false)}>
          <IconButton
            icon="edit"
            iconSize={14}
            label={`Rename ${props.chat.title}`}
            tip="Rename (F2)"
            onClick={props.rename}
          />
          <IconButton
            icon="trash"
            iconSize={14}
            label={isArmed() ? `Confirm deleting ${props.chat.title}` : `Delete ${props.chat.title}`}
            tip={isArmed() ? "Select again to delete" : "Delete"}
            onBlur={() => setArmed(false)}
            onClick={remove}
          />
        </div>
      </Show>
    </li>
  )
}

function NameField(props: { title: string; save: (title?: string) => void; leave: () => void }) {
  function press(event: KeyboardEvent & { currentTarget: HTMLInputElement }): void {
    // Every key stops here, so that the list and whatever lies around it don't react to typing.
    event.stopPropagation()
    // An Enter that confirms a composed character, as in Japanese input, must not save the name.
    if (event.isComposing) return
    if (event.key === "Enter") props.save(event.currentTarget.value)
    if (event.key === "Escape") props.save()
  }
  return (
    <TextBox
      label="Chat name"
      value={props.title}
      ref={(field) =>
        queueMicrotask(() => {
          // The field isn't in the page yet when `ref` is called, so focusing waits for a
          // microtask. The whole title is then selected, and typing replaces it.
          field.focus()
          field.select()
        })
      }
      on:keydown={press}
      onBlur={props.leave}
    />
  )
}
