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
  /** The files and folders that it is about. */
  paths?: { path: string; isChanged: boolean }[]
}

/** Chosen labels, or the person's own words, by the question's id. */
export type Answers = Record<string, string[]>

/** Something that waits on the person. */
export interface ChatRequest {
  id: string
  type: "question" | "permission"
  questions: Question[]
}

export type RequestResponse = { answers: Answers } | "skip" | "cancel"

export type ToolStatus = "running" | "done" | "failed"
export type TurnStatus = "completed" | "failed" | "interrupted"

export interface TextItem {
  id: string
  kind: "assistant" | "reasoning"
  text: string
}

/** What a tool does, in the words of the Agent Client Protocol. */
export type ToolWork = "read" | "edit" | "search" | "execute" | "fetch"

export interface ToolItem {
  id: string
  kind: "tool"
  /** As the agent program calls it. */
  name: string
  title: string
  /** Where the program tells that rather than a name. */
  work?: ToolWork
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
  /** Whose error it is: the chat may have gone on with another agent. */
  harness?: HarnessId
}

/** What the person wrote, without what the app adds to it for the agent. */
export interface UserItem {
  id: string
  kind: "user"
  text: string
  /** Absolute paths. */
  attachments?: string[]
  /** The labels of what went with it, such as the editor's view. */
  context?: string[]
  /** In milliseconds since the Unix epoch, as all times here. */
  at?: number
  /** It was added to a running turn. */
  steer?: true
  /** The app sent it by itself, to hand on what a reviewer found. */
  origin?: "review"
}

export interface FileChange {
  /** Relative to the project, with forward slashes. */
  path: string
  status: "added" | "modified" | "deleted"
  /** In lines, as is `removed`. */
  added: number
  removed: number
}

/** What one turn did to a project's files. */
export interface ChangesItem {
  id: string
  kind: "changes"
  projectId: string
  files: FileChange[]
  /** The files are as they were before the turn. */
  undone?: true
  /** The person keeps them, so the card folds. */
  accepted?: true
  /** The version that was saved before the turn, and the one after it. */
  base?: string
  version?: string
  /** The project was too big to compare whole. */
  partial?: true
  /** Files that the person edited meanwhile too: no undo touches them. */
  mixed?: string[]
}

export const FINDING_TYPES = ["brief", "picture", "audio", "caption", "pacing", "technical"] as const

export interface ReviewFinding {
  severity: "major" | "minor"
  type: (typeof FINDING_TYPES)[number]
  /** In seconds of the scene; null for the whole edit. */
  time: number | null
  problem: string
  fix: string
}

/** What somebody who knows nothing of the chat says of the film. */
export interface ReviewItem {
  id: string
  kind: "review"
  projectId: string
  /** After an agent's edit, or because the person asked. */
  trigger: "auto" | "manual"
  status: "running" | "passed" | "issues" | "failed" | "canceled"
  at: number
  /** What it is doing now. */
  stage?: string
  /** The reviewing agent's name. */
  reviewer?: string
  scene?: string
  summary?: string
  issues?: ReviewFinding[]
  notChecked?: string[]
  /** What the reviewer was shown, as files. */
  looked?: ToolImage[]
  /** Why there is no verdict. */
  error?: string
  /** What it found went to the chat's agent as the next turn. */
  sent?: boolean
  endedAt?: number
}

/** What a research chat's agent handed in; the Research page shows it. */
export interface TopicsItem {
  id: string
  kind: "topics"
  workspace: string
  runId: string
  count: number
  summary?: string
  /** Topics left out because there is a project about them, or because they were dismissed before. */
  dropped?: string[]
}

export type Item = UserItem | TextItem | ToolItem | QuestionItem | NoticeItem | ChangesItem | ReviewItem | TopicsItem

const ID_COUNTS = 36 * 36
let made = 0

/** A fresh id; its prefix tells what it is for. */
export function newItemId(prefix: string): string {
  const count = (made++ % ID_COUNTS).toString(36).padStart(2, "0")
  const random = Math.random().toString(36).slice(2, 6)
  return `${prefix}-${Date.now().toString(36)}${count}${random}`
}
