/*
 * Shows a spinner, words for the call that runs now and the time passed. The words follow the
 * session's items, while the clock starts when the line is made, so it begins anew whenever the
 * line comes back.
 */
import { createSignal, onCleanup } from "solid-js"
import { type ChatView, useChatView } from "../view/chat-view"
import { Spinner } from "../view/spinner"
import { duration } from "../wording/duration"
import { describeTool } from "../wording/tool-words"
import { subjectOf } from "../wording/words"
import styles from "./transcript.module.css"

/** What the agent does right now, and for how long it has been at it. */
export function WorkingLine() {
  const view = useChatView()
  return (
    <p class={styles.working}>
      <Spinner label="Working" />
      <span>{workText(view)}…</span>
      <Elapsed />
    </p>
  )
}

function workText({ session, dir, nameOf }: ChatView): string {
  // Goes from the newest item back to the nearest user message, so a call from before it is never
  // named.
  for (const item of session.items().toReversed()) {
    if (item.kind === "user") break
    if (item.kind !== "tool" || item.status !== "running") continue
    const words = describeTool(item, dir())
    return [words.verb, subjectOf(words, nameOf)].filter(Boolean).join(" ")
  }
  return "Working"
}

function Elapsed() {
  // Each tick measures from here, so late ticks don't add up to an error.
  const startedMs = performance.now()
  const [seconds, setSeconds] = createSignal(0)
  const ticking = setInterval(() => setSeconds(Math.floor((performance.now() - startedMs) / 1000)), 1000)
  onCleanup(() => clearInterval(ticking))
  // Stays blank for the first two seconds.
  return <small>{seconds() >= 2 && duration(seconds() * 1000)}</small>
}
