// Events make a transcript. It never changes: each event gives the next one, so that a window can tell by identity that
// nothing happened.

import type { ChatEvent } from "./event"
import type { ChatRequest, Item } from "./transcript"

export interface Transcript {
  items: Item[]
  /** What waits on the person. */
  pending: ChatRequest | null
  /** The running turn. */
  turnId: string | null
}

export const emptyTranscript = (): Transcript => ({ items: [], pending: null, turnId: null })

export function reduce(transcript: Transcript, event: ChatEvent): Transcript {
  const { items, pending } = transcript
  switch (event.type) {
    case "item.started":
    case "item.completed":
      return { ...transcript, items: placed(items, event.item) }
    case "item.delta": {
      const item = items.findLast(({ id }) => id === event.itemId)
      if (item?.kind !== "assistant" && item?.kind !== "reasoning") return transcript
      return { ...transcript, items: placed(items, { ...item, text: item.text + event.text }) }
    }
    case "turn.started":
      return { items: event.user ? placed(items, event.user) : items, pending: null, turnId: event.turnId }
    case "turn.completed":
      return { items: event.status === "completed" ? items : finalizeOpen(items), pending: null, turnId: null }
    case "request.opened":
      return { ...transcript, pending: event.request }
    case "request.resolved":
      return pending?.id === event.requestId ? { ...transcript, pending: null } : transcript
    default:
      return transcript
  }
}

/** Tool calls that nobody will end have failed. */
export function finalizeOpen(items: readonly Item[]): Item[] {
  return items.map((item) =>
    item.kind === "tool" && item.status === "running" ? { ...item, status: "failed" as const } : item,
  )
}

/** Whether an event is kept in the chat's file. */
export const isPersisted = ({ type }: ChatEvent) =>
  type === "turn.started" || type === "item.completed" || type === "turn.completed"

function placed(items: readonly Item[], item: Item): Item[] {
  const index = items.findLastIndex(({ id }) => id === item.id)
  return index < 0 ? [...items, item] : items.with(index, item)
}
