/*
 * Groups the session's items into turns and draws the newest of them in a scrolling area, with a
 * pending request or the working line below. createFollowing moves the scroll position, while the
 * flag that says whether to follow lives with whoever renders this. Sending a message, switching
 * the chat and a new request each bring the end back into sight.
 */
import { type Accessor, createEffect, createMemo, createSignal, For, type JSX, on, Show } from "solid-js"
import { counted } from "../../../../shared/numbers"
import { keysMatch } from "../../commands/keys/match"
import { isTyping } from "../../commands/keys/press-targets"
import { IconButton } from "../../ui/buttons/button"
import { useChatView } from "../view/chat-view"
import type { ErrorAction } from "../wording/explain-error"
import { AskCard } from "./cards/ask-card"
import { createFollowing } from "./following"
import styles from "./transcript.module.css"
import { TurnView } from "./turn-view"
import { createGrouper, type Turn } from "./turns"
import { WorkingLine } from "./working-line"

/** So many turns are drawn at first, and more each time that earlier ones are asked for. */
const WINDOW = 40

interface TranscriptProps {
  /** What shows before anything was said. */
  empty: JSX.Element
  act: (action: ErrorAction) => void
  /** Moves with each message that is sent. */
  sent: number
  /**
   * Held by the parent and changed through setFollowing. While it is false, the button that leads
   * to the newest message shows.
   */
  isFollowing: Accessor<boolean>
  setFollowing: (isFollowing: boolean) => void
  onScrolled: (isScrolled: boolean) => void
}

/** The conversation, turn by turn. */
export function Transcript(props: TranscriptProps) {
  const view = useChatView()
  const { session } = view
  const { items, running, reviewing, pending, loading, chatId } = session
  // The grouper remembers its last result, so one is made per transcript, outside the memo. A new
  // one on each run would hand back new objects for every turn.
  const group = createGrouper()
  const turns = createMemo(() => group(items(), view.dir()))
  // The rows below are made from keys alone, and each looks up its current turn here.
  const byKey = createMemo(() => new Map(turns().map((turn) => [turn.key, turn])))
  const [limit, setLimit] = createSignal(WINDOW)
  // With 100 turns and a limit of 40 this is 60, and 20 after one click. It also serves as the
  // start of the slice, where a negative number would count from the end: 35 turns would give -5
  // and draw just the last five.
  const hidden = () => Math.max(0, turns().length - limit())
  const hasEdit = createMemo(() => turns().some(({ changes }) => changes && !changes.undone))
  const hasReview = createMemo(() => turns().some(({ reviews }) => reviews.length > 0))
  const isEmpty = createMemo(() => items().length === 0)
  // The refs fill these in while the elements are made, so they are handed on as getters and not
  // as values.
  let area!: HTMLElement
  let content!: HTMLDivElement
  // Both are functions, so taking them out of the props once loses no updates of the flag itself.
  const { isFollowing, setFollowing } = props
  const { follow } = createFollowing({
    ...{ area: () => area, content: () => content, isFollowing, setFollowing, isEmpty },
    onScrolled: (isScrolled) => props.onScrolled(isScrolled),
  })

  // Runs on mount, too, and after that for a new chat or a sent message. It takes back the earlier
  // turns that were asked for, and follow sets the flag again for a person who had scrolled up.
  createEffect(
    on([chatId, () => props.sent], () => {
      setLimit(WINDOW)
      follow()
    }),
  )
  // Scrolls when a request comes in. When it is answered, pending turns empty and the position
  // stays.
  createEffect(on(pending, (request) => request && follow()))

  /** All of it is the conversation, and not every text of the window. */
  function selectAll(event: KeyboardEvent): void {
    // In a text field the keys keep their usual meaning, so this check comes before
    // preventDefault.
    if (isTyping(event.target) || !keysMatch(["a", "mod", "!shift"], event)) return
    event.preventDefault()
    getSelection()?.selectAllChildren(content)
  }

  return (
    <div class={styles.frame}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it. */}
      <section ref={area} class={styles.area} aria-label="Conversation" tabIndex={0} on:keydown={selectAll}>
        <div ref={content} class={styles.content}>
          <Show when={!isEmpty() || loading()} fallback={props.empty}>
            <Show when={hidden() > 0}>
              <button type="button" class={styles.earlier} onClick={() => setLimit(limit() + WINDOW)}>
                Show {counted(Math.min(WINDOW, hidden()), "earlier message")}
              </button>
            </Show>
            <section class={styles.turns} aria-label="Messages">
              <For
                each={turns()
                  .slice(hidden())
                  .map(({ key }) => key)}
              >
                {(key) => {
                  // A streaming reply makes a new turn object under the same key, so the row stays
                  // and only its props change. A key that is gone from the map keeps its last turn
                  // until the row itself is removed.
                  const turn = createMemo<Turn>((last) => byKey().get(key) ?? last!)
                  return (
                    <TurnView
                      turn={turn()}
                      isLatest={turns().at(-1)?.key === key}
                      isBusy={running()}
                      hasEdit={hasEdit()}
                      hasReview={hasReview()}
                      act={props.act}
                    />
                  )
                }}
              </For>
            </section>
          </Show>
          <Show when={pending()} keyed>
            {(request) => (
              <AskCard
                request={request}
                agent={view.session.label()}
                answer={(response) => session.respond(request.id, response)}
                stop={session.stop}
                leave={view.focusField}
              />
            )}
          </Show>
          <Show when={running() && !pending() && !reviewing()}>
            <WorkingLine />
          </Show>
        </div>
      </section>
      <Show when={!isFollowing()}>
        <IconButton icon="arrowDown" class={styles.newest} label="Scroll to the newest message" onClick={follow} />
      </Show>
    </div>
  )
}
