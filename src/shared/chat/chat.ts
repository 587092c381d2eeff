// A chat's record, as its file and the windows have it, and the messages that windows send into it.

import { beginningOf } from "../text/beginning"
import type { ChatRequest, HarnessId, TurnStatus, UserItem } from "./transcript"

/** The Research page's tasks: to find topics, and the interview that sets research up. */
export type ResearchTask = "research" | "setup"

export interface ChatMeta {
  /** Files of the first format have none. */
  version?: 2
  id: string
  title: string
  harness: HarnessId
  /** None leaves the choice to the agent program. */
  model?: string
  projectId?: string
  /** The folder in which the agent works. */
  cwd: string
  /** The agent program's own session, to go on with, and the program that it belongs to. */
  sessionId?: string
  sessionHarness?: HarnessId
  createdAt: number
  /** When a turn last began or ended; lists go by it. */
  updatedAt: number
  /** The agent's tool calls run without asking. */
  autoApprove?: boolean
  /** It waits while a question or permission card is open. */
  status?: "idle" | "running" | "waiting"
  /** What the running turn works on, for the next start to note its changes if the app ends before it. */
  unfinished?: { projectId: string; asked: string; base: string }
  /** Messages that were taken during a turn and haven't reached the agent yet. */
  unsent?: UserItem[]
  lastTurnId?: string
  lastTurnStatus?: TurnStatus
  /** The last turn failed because the person has to sign in to the agent program. */
  isSignedOut?: boolean
  /** How many have ended. */
  turns?: number
  /** By project, how far the agent has been told of the person's edits. */
  editSeq?: Record<string, number>
  /** By project, where the log of edits stood when the last turn ended. */
  turnEndSeq?: Record<string, number>
  /** Which view of the editor the agent was last told of. */
  lastContext?: string
  /** How many turns the last background review of memory and skills covered. */
  reviewedTurns?: number
  /** The Research page's own chat. */
  purpose?: "research"
  workspace?: string
  tasks?: ResearchTask[]
  /** The person named it, so nothing renames it. */
  titleByUser?: true
}

/** The record as windows see it, with what goes on in the chat just now. */
export interface PublicChat extends ChatMeta {
  /** A turn or a review holds it. */
  running: boolean
  reviewing: boolean
  pending: ChatRequest | null
}

export interface NewChat {
  harness: HarnessId
  projectId?: string
  model?: string
  autoApprove?: boolean
  purpose?: "research"
  /** By id or name. */
  workspace?: string
}

export type ChatPatch = Partial<Pick<ChatMeta, "harness" | "model" | "autoApprove" | "title">>

/** What the person is looking at in the editor. */
export interface ViewerContext {
  projectId: string
  projectName?: string
  sceneId?: string | null
  sceneName?: string | null
  /** The playhead, in seconds. */
  time?: number
  /** The element selected last, by its address. */
  selected?: string | null
  selectedLabel?: string | null
  selection?: { source: string; label: string }[]
  /** From In to Out, in seconds. */
  range?: { start: number; end: number } | null
  /** The person took the chip off: nothing of the view is sent. */
  dismissed?: boolean
}

/** What the app adds to a message for the agent, such as the Research page's brief. */
export interface MessageBrief {
  /** The chip's name. */
  label: string
  text: string
  task?: ResearchTask
}

export interface SendMessage {
  text: string
  /** Absolute paths of files and folders. */
  attachments?: string[]
  viewer?: ViewerContext | null
  /** Adds it to the running turn, rather than being refused because there is one. */
  steer?: boolean
  /** The app's own message, which hands on what a reviewer found. */
  origin?: "review"
  /** What the turn works on when the chat has no project. */
  projectId?: string
  brief?: MessageBrief
}

export interface Sent {
  turnId: string
  /** It went to the running turn. */
  steered?: true
}

export interface ReviewSettings {
  /** Whether edits are reviewed by themselves. */
  auto: boolean
  /** Who reviews; "auto" prefers the chat's own agent program. */
  harness: "auto" | ReviewHarness
}

/** The agent programs that can review, the preferred first. */
export const REVIEW_HARNESSES = ["claude", "opencode", "codex"] as const satisfies readonly HarnessId[]
export type ReviewHarness = (typeof REVIEW_HARNESSES)[number]

/** What the chat is called until its first message names it. */
export const NEW_CHAT = "New chat"
const TITLE_MAX = 60

/** A chat's title, made of what it begins with. */
export function titleFor(text: string): string {
  const line = text.replace(/\s+/g, " ").trim()
  if (line.length <= TITLE_MAX) return line || NEW_CHAT
  return `${beginningOf(line, TITLE_MAX - 1).trimEnd()}…`
}
