import type { ChatEvent } from "../../shared/chat/event"
import { type ChatRequest, type Item, newItemId, type ToolItem } from "../../shared/chat/transcript"
import type { Snapshot } from "./checkpoints/snapshot"

/** A project as a turn found it. */
export interface TurnStart {
  projectId: string
  /** What the turn was asked, as a title. */
  asked: string
  /** Where the log of the person's edits stood. */
  editSeq: number
  /** Settles when the two below are there, or can't be had. */
  ready: Promise<void>
  /** The version that holds the person's work until then. */
  base?: string
  texts?: Snapshot
}

/** A running turn: from the person's message to the agent's last word, with what is open meanwhile. */
export class Turn {
  readonly id = newItemId("turn")
  readonly startedAt = Date.now()
  /** The person pressed Stop. */
  isInterrupted = false
  /** The agent had its work reviewed by itself. */
  isReviewed = false
  /** The project as the turn found it, when it works on one. */
  start?: TurnStart
  /** What waits on the person. */
  pending: ChatRequest | null = null
  /** Settles when all of the turn is over, and never fails. */
  done: Promise<void> = Promise.resolve()

  readonly #openTools = new Map<string, ToolItem>()
  readonly #shownErrors = new Set<string>()
  #held: Item[] = []

  constructor(readonly origin?: "review") {}

  hear(event: ChatEvent): void {
    if (event.type === "request.opened") this.pending = event.request
    if (event.type === "request.resolved" && this.pending?.id === event.requestId) this.pending = null
    if (event.type !== "item.started" && event.type !== "item.completed") return
    const { item } = event
    if (item.kind === "tool" && (event.type === "item.started" || item.status === "running")) {
      this.#openTools.set(item.id, item)
    } else if (item.kind === "tool") this.#openTools.delete(item.id)
    else if (item.kind === "notice" && item.level === "error") this.#shownErrors.add(item.text)
  }

  hasShown(error: string): boolean {
    return this.#shownErrors.has(error)
  }

  /** The tool calls that nobody will end any more. */
  takeOpenTools(): ToolItem[] {
    const open = [...this.#openTools.values()]
    this.#openTools.clear()
    return open
  }

  /** Keeps what the app adds while a tool call runs, to follow the call's end; false when none runs. */
  hold(item: Item): boolean {
    if (this.#openTools.size === 0) return false
    this.#held.push(item)
    return true
  }

  /** What was held and may follow now. */
  takeHeld(): Item[] {
    if (this.#openTools.size > 0) return []
    const held = this.#held
    this.#held = []
    return held
  }
}
