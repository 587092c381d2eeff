/*
 * Shows a review of the edit from its start to its verdict, with buttons to stop it or ask for
 * another. The card follows the status of one review item: while it runs there are a stage, a
 * clock and a stop button, and afterwards a footer with the outcome. Findings and the frames
 * looked at show whenever the item has them. Starting and stopping go through the view's session;
 * the card doesn't change the item itself.
 */
import { createSignal, For, onCleanup, Show } from "solid-js"
import type { ReviewFinding, ReviewItem, UserItem } from "../../../../../shared/chat/transcript"
import { counted } from "../../../../../shared/numbers"
import { Button } from "../../../ui/buttons/button"
import { Icon, type IconName } from "../../../ui/icon"
import { useChatView } from "../../view/chat-view"
import { filled } from "../../view/filled"
import { Spinner } from "../../view/spinner"
import { duration } from "../../wording/duration"
import { findingCount, findingTime, orderedFindings } from "../../wording/findings"
import { TextBlock } from "../blocks/text-blocks"
import { pictureUrl } from "../blocks/tool-row"
import styles from "./review-card.module.css"

/** What the reviewer is doing, by the stage that it is at. */
const STAGES: Readonly<Record<string, string | undefined>> = {
  preparing: "Getting ready",
  rendering: "Rendering the scene",
  starting: "Starting the reviewer",
  check: "Checking the scene",
  capture: "Looking at frames",
  media_filmstrip: "Watching the whole edit",
  media_transcribe: "Listening to the speech",
  verdict: "Writing up the findings",
}

/**
 * Typed by the finding's own types, so a new one won't compile without a label; at run time an
 * unknown type shows under its raw name.
 */
const TYPE_LABEL: Readonly<Record<ReviewFinding["type"], string>> = {
  brief: "Brief",
  picture: "Picture",
  audio: "Audio",
  caption: "Caption",
  pacing: "Pacing",
  technical: "Technical",
}

/**
 * Leaves out "running", which has a spinner in place of an icon.
 */
const ICONS: Readonly<Record<Exclude<ReviewItem["status"], "running">, IconName>> = {
  passed: "pass",
  issues: "warning",
  failed: "error",
  canceled: "circleSlash",
}

interface ReviewCardProps {
  item: ReviewItem
  /** The last one of the latest turn. */
  isLatest: boolean
  /**
   * Disables "Review again" while the agent is at work; it doesn't affect stopping a running
   * review.
   */
  isBusy: boolean
}

/** What somebody who knows nothing of the chat says of the film. */
export function ReviewCard(props: ReviewCardProps) {
  const view = useChatView()
  const issues = () => props.item.issues ?? []
  const isRunning = () => props.item.status === "running"
  // Serves as both the heading and the section's accessible name.
  const title = () =>
    ({
      running: "Reviewing the edit",
      passed: "Review passed",
      issues: `Review found ${counted(issues().length, "issue")}`,
      canceled: "Review stopped",
      failed: "Review couldn't run",
    })[props.item.status]
  // Falls back to "Reviewing" for a missing or unknown stage. With the stage "check" and a
  // reviewer X it reads "Checking the scene… X is the reviewer, and has not seen this chat."
  const stage = () => {
    const { stage = "", reviewer } = props.item
    const who = reviewer ? ` ${reviewer} is the reviewer, and has not seen this chat.` : ""
    return `${STAGES[stage] ?? "Reviewing"}…${who}`
  }
  return (
    <section class={styles.card} aria-label={title()} aria-busy={isRunning()} data-status={props.item.status}>
      <header>
        <Show when={props.item.status !== "running" && props.item.status} fallback={<Spinner label="Running" />}>
          {(status) => <Icon name={ICONS[status()]} size={15} />}
        </Show>
        <h3>{title()}</h3>
        <Show when={props.item.status === "issues"}>
          <small>{findingCount(issues())}</small>
        </Show>
        <Show when={isRunning()}>
          <Since at={props.item.at} />
          <Button tip="Stop the review; nothing is sent to the agent" onClick={() => view.session.cancelReview()}>
            Stop
          </Button>
        </Show>
      </header>
      <Show when={isRunning()}>
        <p role="status">{stage()}</p>
      </Show>
      <Show when={props.item.summary}>{(summary) => <p>{summary()}</p>}</Show>
      <Show when={props.item.status !== "canceled" && props.item.error}>{(error) => <p>{error()}</p>}</Show>
      <Show when={issues().length > 0}>
        <ol>
          <For each={orderedFindings(issues())}>
            {(finding) => <Finding finding={finding} scene={props.item.scene} />}
          </For>
        </ol>
      </Show>
      <Looked item={props.item} />
      <Show when={filled(props.item.notChecked)}>
        {(left) => <p class={styles.quiet}>Not checked: {left().join("; ")}</p>}
      </Show>
      <Show when={!isRunning()}>
        <Foot {...props} />
      </Show>
    </section>
  )
}

/**
 * A clock that counts from the given time. It is mounted only while the review runs, so the timer
 * ends with it.
 */
function Since(props: { at: number }) {
  const [now, setNow] = createSignal(Date.now())
  const ticking = setInterval(() => setNow(Date.now()), 1000)
  // Without this the interval would go on after the clock has left the page.
  onCleanup(() => clearInterval(ticking))
  return <small>{duration(now() - props.at)}</small>
}

/**
 * The time becomes a link only if the view can seek, the scene is known and the finding has a
 * time; otherwise it is plain text.
 */
function Finding(props: { finding: ReviewFinding; scene?: string }) {
  const { seek } = useChatView()
  // A time of 0 is a real moment, the very start, which is why the check below compares with null
  // and not by truthiness.
  const { severity, type, time, problem, fix } = props.finding
  const { scene } = props
  return (
    <li>
      <div>
        <i
          data-severity={severity}
          data-tip={severity === "major" ? "Major: the viewer would notice" : "Minor: worth a fix"}
        />
        <b>{TYPE_LABEL[type] ?? type}</b>
        {seek && scene && time !== null ? (
          <Button kind="link" data-tip="Go to this moment" onClick={() => seek(scene, time)}>
            {findingTime(time)}
          </Button>
        ) : (
          <span>{findingTime(time)}</span>
        )}
      </div>
      <p>{problem}</p>
      <p class={styles.quiet}>Fix: {fix}</p>
    </li>
  )
}

function Looked(props: { item: ReviewItem }) {
  // Index of the enlarged picture, or null for none. Pressing the same thumbnail again, or the
  // large picture, sets it back to null.
  const [large, setLarge] = createSignal<number | null>(null)
  const looked = () => props.item.looked ?? []
  // Null becomes -1, where an array has nothing, so no picture is shown. "??" keeps index 0, the
  // first picture, from being taken for none.
  const shown = () => looked()[large() ?? -1]
  return (
    <Show when={looked().length > 0}>
      <fieldset class={styles.looked} aria-label="Frames the reviewer looked at">
        <For each={looked()}>
          {(picture, i) => (
            <button
              type="button"
              aria-pressed={large() === i()}
              data-tip={large() === i() ? "Show smaller" : "Show larger"}
              onClick={() => setLarge(large() === i() ? null : i())}
            >
              <img src={pictureUrl(picture)} alt={`Frames the reviewer looked at, ${i() + 1}`} loading="lazy" />
            </button>
          )}
        </For>
      </fieldset>
      <Show when={shown()}>
        {(picture) => (
          <button type="button" data-tip="Show smaller" onClick={() => setLarge(null)}>
            <img src={pictureUrl(picture())} alt="One of them, larger" />
          </button>
        )}
      </Show>
    </Show>
  )
}

/**
 * Appears if there is something to say or if this is the latest review. An older review that
 * failed has neither, and so gets no footer.
 */
function Foot(props: ReviewCardProps) {
  const view = useChatView()
  // Joins the outcome and the reviewer with a comma and drops whichever is empty. A passed review
  // by X without an end time reads "Nothing to fix, reviewed by X".
  const note = () => {
    const { status, sent, reviewer, at, endedAt } = props.item
    const outcome = {
      running: "",
      issues: sent ? `Sent to ${view.session.label()} to fix` : "Not sent to the agent",
      passed: "Nothing to fix",
      canceled: "Nothing was sent to the agent",
      failed: "",
    }[status]
    // A canceled or failed review reached no verdict, so no reviewer is named for it.
    const hasVerdict = reviewer && (status === "passed" || status === "issues")
    // The time taken is added only when the end is known; otherwise the subtraction would have no
    // meaning.
    const by = hasVerdict && `reviewed by ${reviewer}${endedAt ? ` in ${duration(endedAt - at)}` : ""}`
    return [outcome, by].filter(Boolean).join(", ")
  }
  return (
    <Show when={note() || props.isLatest}>
      <footer>
        <small>{note()}</small>
        <Show when={props.isLatest}>
          <Button
            disabled={props.isBusy}
            tip={
              props.isBusy
                ? "Wait for the agent to finish"
                : "Have a fresh agent review the edit again and send its findings to this chat"
            }
            onClick={() => view.session.review()}
          >
            Review again
          </Button>
        </Show>
      </footer>
    </Show>
  )
}

/**
 * Starts a review through the same session call as "Review again", but needs no earlier review to
 * stand under.
 */
export function ReviewAsk(props: { label: string; isBusy: boolean }) {
  const { session } = useChatView()
  return (
    <Button
      kind="quiet"
      icon="eye"
      class={styles.ask}
      disabled={props.isBusy}
      tip="Have a fresh agent render the scene, judge it against your requests and send its findings to this chat"
      onClick={() => session.review()}
    >
      {props.label}
    </Button>
  )
}

/** The app itself handed on what a review found: nobody typed that. */
export function ReviewHandoff(props: { item: UserItem }) {
  const view = useChatView()
  // Kept in the view under the item's id, so the open state doesn't belong to this component.
  const isOpen = () => view.isOpen(props.item.id)
  return (
    <div class={styles.handoff}>
      <button type="button" aria-expanded={isOpen()} onClick={() => view.setOpen(props.item.id, !isOpen())}>
        <Icon name={isOpen() ? "chevronDown" : "chevronRight"} size={12} />
        Asked {view.session.label()} to fix the review's findings
      </button>
      <Show when={isOpen()}>
        <TextBlock text={props.item.text} />
      </Show>
    </div>
  )
}
