/*
 * Draws one turn in a set order: the message that began it, its parts, its changes, its reviews
 * and, last, the offer of a review. What a row is told depends on the turn's place in the chat:
 * only the latest one can have a live row, an error to answer or a review to offer. PartView then
 * picks the component by the kind of the item.
 */
import { createMemo, For, Index, Match, Show, Switch } from "solid-js"
import type { Item } from "../../../../shared/chat/transcript"
import type { ErrorAction } from "../wording/explain-error"
import { Changes } from "./blocks/changes"
import { Answered, Reply, Thinking, UserMessage } from "./blocks/messages"
import { Notice } from "./blocks/notice"
import { CallsRow, ToolRow } from "./blocks/tool-row"
import { ReviewAsk, ReviewCard, ReviewHandoff } from "./cards/review-card"
import { TopicsResult } from "./cards/topics-result"
import styles from "./transcript.module.css"
import type { Part, Turn } from "./turns"

interface TurnViewProps {
  turn: Turn
  isLatest: boolean
  /** A turn or a review holds the chat. */
  isBusy: boolean
  /** Somewhere in the chat an edit stands. */
  hasEdit: boolean
  /** The chat had a review before. */
  hasReview: boolean
  act: (action: ErrorAction) => void
}

/**
 * A part of folded calls has no item, which gives false here.
 */
const isError = ({ item }: { item?: Item }) => item?.kind === "notice" && item.level === "error"

export function TurnView(props: TurnViewProps) {
  // As with the turns, rows are made by key and find their current part here, so a part that
  // changes updates its row and doesn't rebuild it.
  const parts = createMemo(() => new Map(props.turn.parts.map((part) => [part.key, part])))
  // A running review counts, too, since isBusy covers both.
  const isAtWork = () => props.isLatest && props.isBusy
  /** The one error that can still be answered. */
  const newestError = () =>
    props.isLatest && !props.isBusy ? props.turn.parts.findLast((part) => !part.calls && isError(part))?.key : undefined
  const changes = () => props.turn.changes
  const isFix = () => props.turn.user?.origin === "review"
  // Offered once the latest turn is over and has no review yet. The edit may come from an earlier
  // turn, and a turn that a review handed over gets the offer even if no edit stands.
  const asksForReview = () =>
    props.isLatest && !props.isBusy && props.turn.reviews.length === 0 && (props.hasEdit || isFix())
  // An earlier review decides the words first. "This edit" needs changes of this very turn that
  // still stand; otherwise the edit meant is one from further up.
  const reviewLabel = () => {
    if (props.hasReview) return "Review again"
    return changes() && !changes()!.undone ? "Review this edit" : "Review the edit"
  }
  return (
    <article class={styles.turn} data-latest={props.isLatest ? "" : undefined}>
      <Show when={props.turn.user}>
        {(user) => (
          <Show when={isFix()} fallback={<UserMessage item={user()} />}>
            <ReviewHandoff item={user()} />
          </Show>
        )}
      </Show>
      <For each={[...parts().keys()]}>
        {(key) => {
          // A row that is about to go still reads what it showed.
          const part = createMemo<Part>((last) => parts().get(key) ?? last!)
          return (
            <PartView
              part={part()}
              isLive={isAtWork() && props.turn.parts.at(-1)?.key === key}
              isNewestError={newestError() === key}
              act={props.act}
            />
          )
        }}
      </For>
      <Show when={changes()}>{(item) => <Changes item={item()} isBusy={props.isBusy} />}</Show>
      <Index each={props.turn.reviews}>
        {(review, i) => (
          <ReviewCard
            item={review()}
            isLatest={props.isLatest && i === props.turn.reviews.length - 1}
            isBusy={props.isBusy}
          />
        )}
      </Index>
      <Show when={asksForReview()}>
        <ReviewAsk label={reviewLabel()} isBusy={props.isBusy} />
      </Show>
    </article>
  )
}

interface PartViewProps {
  part: Part
  /**
   * True for the last part of the latest turn while the chat is busy.
   */
  isLive: boolean
  isNewestError: boolean
  act: (action: ErrorAction) => void
}

function PartView(props: PartViewProps) {
  // Gives the item typed as the asked kind, or undefined, so that a Match can both test it and
  // pass it on. Folded calls have no item and fit no kind.
  const as = <Kind extends Item["kind"]>(kind: Kind) => {
    const { item } = props.part.calls ? {} : props.part
    return item?.kind === kind ? (item as Item & { kind: Kind }) : undefined
  }
  /** Some agents keep their thoughts to themselves, and leave an empty one. */
  const thought = () => {
    // A live thought shows even before it has text. Once it is over, one that holds just spaces
    // gives undefined, and its row draws nothing.
    const item = as("reasoning")
    return props.isLive || item?.text.trim() ? item : undefined
  }
  // The first Match that holds is drawn. Changes and reviews need none here, because the grouper
  // puts them on the turn and not among its parts.
  return (
    <Switch>
      <Match when={props.part.calls}>{(calls) => <CallsRow id={props.part.key} calls={calls()} />}</Match>
      <Match when={as("assistant")}>{(item) => <Reply item={item()} />}</Match>
      <Match when={thought()}>{(item) => <Thinking item={item()} isLive={props.isLive} />}</Match>
      <Match when={as("tool")}>{(item) => <ToolRow item={item()} />}</Match>
      <Match when={as("user")}>{(item) => <UserMessage item={item()} />}</Match>
      <Match when={as("question")}>{(item) => <Answered item={item()} />}</Match>
      <Match when={as("topics")}>{(item) => <TopicsResult item={item()} />}</Match>
      <Match when={as("notice")}>
        {(item) => <Notice item={item()} isNewest={props.isNewestError && !props.isLive} act={props.act} />}
      </Match>
    </Switch>
  )
}
