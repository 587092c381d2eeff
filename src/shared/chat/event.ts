import type { PublicChat } from "./chat"
import { type ChatRequest, type Item, type NoticeItem, newItemId, type TurnStatus } from "./transcript"

/** Of these, only turns and completed items are kept in the chat's file; the others reach the windows alone. */
export type ChatEvent =
  | { type: "turn.started"; turnId: string; user?: Item; at?: number }
  | { type: "turn.completed"; turnId: string; status: TurnStatus; error?: string; at?: number }
  | { type: "item.started" | "item.completed"; item: Item }
  | { type: "item.delta"; itemId: string; text: string }
  | { type: "request.opened"; request: ChatRequest }
  | { type: "request.resolved"; requestId: string; outcome: "answered" | "skipped" | "cancel" }
  | { type: "chat.updated"; chat: PublicChat }

export function notice(text: string, level: NoticeItem["level"] = "info"): ChatEvent {
  return { type: "item.completed", item: { id: newItemId("n"), kind: "notice", level, text } }
}
