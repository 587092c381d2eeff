// A conversation written out as text, for an agent that was not there.

import { shorten } from "../../../shared/chat/tool-text"
import type { Item } from "../../../shared/chat/transcript"

/** So many items, the last ones, are written in full. */
const TAIL = 40
/**
 * Counts characters of the joined text, labels and line breaks included, and not those of one
 * item.
 */
const MAX = 60_000

export function transcriptDigest(items: readonly Item[]): string {
  // With 41 items the threshold is 1, so only index 0 is shortened harder; with 40 or fewer, every
  // item counts as recent. Items without a line still take up a place among the last 40, and `??
  // []` makes flatMap drop them instead of leaving blank lines.
  const lines = items.flatMap((item, index) => lineOf(item, index >= items.length - TAIL) ?? [])
  const text = lines.join("\n")
  // The end is kept because the latest items matter most for going on. The cut ignores line
  // borders, so the first line may begin in the middle of an item.
  return text.length > MAX ? `…${text.slice(-MAX)}` : text
}

function lineOf(item: Item, isRecent: boolean): string | undefined {
  switch (item.kind) {
    case "user": {
      const attached = item.attachments?.length ? ` [attached: ${item.attachments.join(", ")}]` : ""
      return `USER: ${shorten(item.text, isRecent ? 4000 : 400)}${attached}`
    }
    case "assistant":
      return `ASSISTANT: ${shorten(item.text, isRecent ? 4000 : 300)}`
    case "tool": {
      const detail = item.detail ? ` (${shorten(item.detail, 200)})` : ""
      const output = isRecent && item.output ? `: ${shorten(item.output, 600)}` : ""
      return `TOOL ${item.title}${detail} → ${item.status}${output}`
    }
    case "question": {
      // Each question may have several answers, so the lists are flattened into one; a question
      // without answers is told as skipped.
      const answers = item.answers ? Object.values(item.answers).flat().join(", ") : "skipped"
      return `QUESTION: ${item.questions.map(({ question }) => question).join(" / ")} → ${answers}`
    }
    case "changes": {
      const undone = item.undone ? " (the user undid these changes)" : ""
      return `CHANGED FILES: ${item.files.map(({ path }) => path).join(", ")}${undone}`
    }
    case "topics": {
      const shown = `${item.count} topics handed in and shown on the Research page.`
      return `RESEARCH RESULT: ${shown} ${shorten(item.summary ?? "", 300)}`
    }
    case "review": {
      // Only a review with a verdict is worth telling; one that is running or failed leaves no
      // line.
      if (item.status !== "passed" && item.status !== "issues") return undefined
      const result = item.status === "passed" ? "passed" : `${item.issues?.length ?? 0} issues`
      return `INDEPENDENT REVIEW: ${result}. ${shorten(item.summary ?? "", 300)}`
    }
    // Kinds without a case, such as reasoning and notices, are left out of the digest.
    default:
      return undefined
  }
}
