import type { ChatEvent } from "../../shared/chat/event"
import type { ToolImage, TurnStatus } from "../../shared/chat/transcript"
import type { HostEnv } from "../programs/host-env"
import type { FolderGate } from "./folder-rule/gate"
import type { QuestionBox } from "./question-box"

// What every driver of an agent program keeps. Who runs a chat knows only this, never which protocol the program speaks.

export interface Driver {
  /** Those that start the program anew for each turn begin with "oneshot". */
  readonly id: string
  /** Fails with `ResumeError` when the stored session can't go on, and with a sentence that says why otherwise. */
  open(options: SessionOptions): Promise<Session>
}

/** One conversation with one agent program. */
export interface Session {
  /** Whether it can still take turns. */
  readonly alive: boolean
  readonly canSteer: boolean
  /** The program has the instructions, so the first message need not bring them. */
  readonly nativeInstructions: boolean
  /** The program loads the skills itself, so the first message need not list them. */
  readonly nativeSkills: boolean
  /** It continues a stored session, which holds the conversation and the instructions. */
  readonly resumed: boolean
  /** False when only a new start of the program opens to it all that the chat may reach by now. */
  reachesAll?(): Promise<boolean>
  /** Runs one turn to its end, which is an outcome and no error, also where it failed. */
  send(input: TurnInput, model?: string): Promise<TurnOutcome>
  /** Adds a message to the running turn. */
  steer(input: TurnInput): Promise<void>
  /** Stops the running turn. */
  interrupt(): Promise<void>
  /** Ends the session, its program and all that the program started. */
  close(): Promise<void>
  /** The same at once, without waiting. */
  killNow(): void
}

export interface TurnInput {
  /** The whole message as the agent reads it. */
  text: string
  images?: ToolImage[]
  /** The paths of other attached files, which the text names too. */
  files?: string[]
}

export interface TurnOutcome {
  status: TurnStatus
  /** What the chat shows of a failed turn. */
  error?: string
}

export interface SessionOptions {
  chatId: string
  cwd: string
  bin: string
  /** None leaves the choice to the agent program. */
  model?: string
  /** Tool calls run without a card, as far as the folder rule lets them. */
  autoApprove: boolean
  /** Where the agent finds the app's tools. */
  mcpUrl: string
  /** It travels in the program's environment or input, never on its command line. */
  mcpToken: string
  instructions: string
  skillCatalog: string
  /** The skills as a plug-in, for a program that loads them itself. */
  pluginDir?: string
  /** More tools that run without asking. */
  allowTools?: string[]
  /** The stored session to continue. */
  resume?: string
  /** What the agent may reach on disk without asking. */
  gate: FolderGate
  /** Where the person is asked; the app's own tools ask there too. */
  box: QuestionBox
  /** Where no confined command can write; without it commands of a program without a sandbox run unconfined. */
  sandboxDir?: string
  /** Where the program's cage is kept; without it there is none. */
  cageDir?: string
  env: HostEnv
  emit(event: ChatEvent): void
  onSessionId(id: string): void
  /** The program began to work without a message, as when a command in the background has ended. */
  onOwnTurn?(outcome: Promise<TurnOutcome>): void
  log(message: string): void
}

/** The stored session can't be continued. */
export class ResumeError extends Error {
  override readonly name = "ResumeError"
}
