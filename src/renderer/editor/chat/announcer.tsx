/*
 * Keeps two live regions for screen readers up to date from the session: an alert for a question
 * that waits for an answer, and a calmer status for the course of a turn.
 */
import { createEffect, createSignal, on } from "solid-js"
import { beginningOf } from "../../../shared/text/beginning"
import styles from "./announcer.module.css"
import type { ChatSession } from "./session/chat-session"

/** So much of a reply is read out. */
const REPLY_MAX = 280

/** Tells who can't see the chat what goes on in it. */
export function Announcer(props: { session: ChatSession }) {
  const { label, running, pending, items, chatId } = props.session
  const [news, setNews] = createSignal("")

  const question = () => {
    const request = pending()
    if (!request) return ""
    const asks = request.type === "permission" ? "asks for permission" : "asks"
    // Only the first line of the first question is read out.
    return `${label()} ${asks}: ${request.questions[0]?.question.split("\n", 1)[0]}`
  }

  // The last message decides: if it is the person's own, no reply came after it, and the turn is
  // just said to be finished.
  function outcome(): string {
    const last = items().findLast(({ kind }) => kind === "assistant" || kind === "user")
    return last?.kind === "assistant"
      ? `${label()} replied: ${beginningOf(last.text, REPLY_MAX)}`
      : `${label()} finished`
  }

  createEffect(
    on([running, chatId], ([isRunning, chat], before) => {
      // A change of chat is looked at first, so that opening another chat doesn't announce the end
      // of a turn in the one before. On the first run there is no earlier value, which counts as a
      // change.
      const [wasRunning, chatBefore] = before ?? []
      if (chat !== chatBefore) setNews("")
      else if (isRunning) setNews(`${label()} is working`)
      else if (wasRunning) setNews(outcome())
    }),
  )

  return (
    <div class={styles.spoken}>
      <p role="alert">{question()}</p>
      <p role="status">{news()}</p>
    </div>
  )
}
