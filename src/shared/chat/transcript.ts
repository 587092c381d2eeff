// A chat is a list of items, which events build and change. The same records serve the agent programs' drivers, the
// files of chats and the window.

export type HarnessId = "claude" | "opencode" | "codex" | "cursor" | "gemini"

export interface ToolImage {
  mediaType: string
  /** The bytes in base64; empty once the picture lies in a file. */
  data: string
  path?: string
}

export interface QuestionOption {
  label: string
  description?: string
  /** What choosing it opens: a folder. */
  scope?: string
}

export interface Question {
  /** The answer comes back under it. */
  id: string
  header?: string
  question: string
  options: QuestionOption[]
  multiSelect?: boolean
  /** Whether the person may answer in their own words. */
  allowOther?: boolean
  /** The lines below the first are a list, not one command. */
  plainDetail?: boolean
}

/** Chosen labels, or the person's own words, by the question's id. */
export type Answers = Record<string, string[]>

/** Something that waits on the person. */
export interface ChatRequest {
  id: string
  type: "question" | "permission"
  questions: Question[]
  /** When it answers itself if nobody does, in milliseconds since the Unix epoch. */
  expiresAt?: number
}

export type RequestResponse = { answers: Answers } | "skip" | "cancel"

export type ToolStatus = "running" | "done" | "failed"
export type TurnStatus = "completed" | "failed" | "interrupted"

export interface TextItem {
  id: string
  kind: "assistant" | "reasoning"
  text: string
}

export interface ToolItem {
  id: string
  kind: "tool"
  /** As the agent program calls it. */
  name: string
  title: string
  /** One line about the input. */
  detail?: string
  input?: unknown
  output?: string
  images?: ToolImage[]
  status: ToolStatus
}

export interface QuestionItem {
  id: string
  kind: "question"
  questions: Question[]
  /** None when the person skipped it. */
  answers: Answers | null
  permission?: boolean
}

export interface NoticeItem {
  id: string
  kind: "notice"
  level: "info" | "error"
  text: string
}

export type Item = TextItem | ToolItem | QuestionItem | NoticeItem

export type ChatEvent =
  | { type: "item.started" | "item.completed"; item: Item }
  | { type: "item.delta"; itemId: string; text: string }
  | { type: "request.opened"; request: ChatRequest }
  | { type: "request.resolved"; requestId: string; outcome: "answered" | "skipped" | "cancel" }

const ID_COUNTS = 36 * 36
let made = 0

/** A fresh id; its prefix tells what it is for. */
export function newItemId(prefix: string): string {
  const count = (made++ % ID_COUNTS).toString(36).padStart(2, "0")
  const random = Math.random().toString(36).slice(2, 6)
  return `${prefix}-${Date.now().toString(36)}${count}${random}`
}

export function notice(text: string, level: NoticeItem["level"] = "info"): ChatEvent {
  return { type: "item.completed", item: { id: newItemId("n"), kind: "notice", level, text } }
}
