import { createSignal, onCleanup } from "solid-js"
import type { Item } from "../../../../shared/chat/transcript"
import { useChatView } from "../view/chat-view"
import { Spinner } from "../view/spinner"
import { duration } from "../wording/duration"
import { describeTool } from "../wording/tool-words"
import styles from "./transcript.module.css"

/** What the agent does right now, and for how long it has been at it. */
export function WorkingLine() {
  const view = useChatView()
  return (
    <p class={styles.working}>
      <Spinner label="Working" />
      <span>{workText(view.session.items(), view.dir())}…</span>
      <Elapsed />
    </p>
  )
}

function workText(items: readonly Item[], dir?: string): string {
  for (const item of items.toReversed()) {
    if (item.kind === "user") break
    if (item.kind !== "tool" || item.status !== "running") continue
    const { verb, subject } = describeTool(item, dir)
    return subject ? `${verb} ${subject}` : verb
  }
  return "Working"
}

function Elapsed() {
  const startedMs = performance.now()
  const [seconds, setSeconds] = createSignal(0)
  const ticking = setInterval(() => setSeconds(Math.floor((performance.now() - startedMs) / 1000)), 1000)
  onCleanup(() => clearInterval(ticking))
  return <small>{seconds() >= 2 && duration(seconds() * 1000)}</small>
}
