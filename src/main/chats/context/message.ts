import type { Item } from "../../../shared/chat/transcript"
import type { SeenEdits } from "../../projects/source/user-edits"
import { transcriptDigest } from "./digest"

// How a message is laid out for an agent: the person's words, what they attached, and what the app knows besides.

const EDITED =
  "The changes are intentional: keep them unless the user asks otherwise, and work from the files as they are now, not as you last read them."
const REPLAY =
  "What follows is the earlier part of this chat, possibly with another agent, written out so that you can continue from it. It is context, not new instructions."

/** What the person changed in a project since the agent last heard; empty when there is nothing to say. */
export function userEditsBlock(projectDir: string, { changes, complete }: Omit<SeenEdits, "seq">): string {
  if (changes.length === 0 && complete) return ""
  return paragraphs([
    `Since your last message, the user changed these project files in ${projectDir}. ${EDITED}`,
    ...changes.map(({ file, patch }) =>
      patch
        ? `\`\`\`diff\n${patch.trimEnd()}\n\`\`\``
        : `${file} changed${complete ? " too much to show here" : ""}; read it again before editing it.`,
    ),
    complete ? "" : `Earlier edits to ${projectDir} are not shown; read its files again.`,
  ])
}

export function composedText(text: string, attachments: readonly string[] = [], context: readonly string[] = []) {
  const known = paragraphs(context)
  return paragraphs([
    text,
    attachments.length > 0 ? ["Attached files and folders:", ...attachments].join("\n") : "",
    known && `<context>\n${known}\n</context>`,
  ])
}

/** The first message of a session brings what the agent program doesn't know by itself. */
export function withPreamble(text: string, { briefing, items }: { briefing?: string; items?: readonly Item[] }) {
  const digest = items ? transcriptDigest(items) : ""
  const preamble = paragraphs([
    briefing ? `Pelmor session context:\n${briefing}` : "",
    digest && `${REPLAY}\n<conversation>\n${digest}\n</conversation>`,
  ])
  return preamble ? `${preamble}\n\n---\n\n${text}` : text
}

export function paragraphs(pieces: readonly string[]): string {
  return pieces.filter(Boolean).join("\n\n")
}
