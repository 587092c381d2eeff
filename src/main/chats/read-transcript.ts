// Reads a chat's file back: one event to a line, of this format or the first one.

import type { ChatEvent } from "../../shared/chat/event"
import { finalizeOpen, type Transcript } from "../../shared/chat/fold"
import { summarizeInput, toolTitle } from "../../shared/chat/tool-text"
import type { Item, ToolItem, TurnStatus } from "../../shared/chat/transcript"
import { isRecord } from "../../shared/is-record"

/**
 * Adds to the transcript what a caller needs to tell a finished turn from one that was cut off.
 */
export interface StoredTranscript extends Transcript {
  /** The turn that the file tells of last; without a status it never ended. */
  lastTurn?: { id: string; status?: TurnStatus }
}

/** The result of a tool call in the first format, which kept it apart from the call. */
interface ToolResult {
  /**
   * Has a dot like the present events, but exists only while reading: it is merged into its call
   * and never becomes an item.
   */
  type: "tool.result"
  id: string
  output?: string
  isError: boolean
}

export function readTranscript(text: string): StoredTranscript {
  const items: Item[] = []
  // Leads from an item's id to its index in `items`, so that a later event for the same id finds
  // it.
  const places = new Map<string, number>()
  let lastTurn: StoredTranscript["lastTurn"]
  let turnId: string | null = null
  // The first event for an id fixes its position and later ones replace the item there, so order
  // follows first appearance. `push` returns the new length, hence the 1 taken off for the index.
  const place = (item: Item) => {
    const known = places.get(item.id)
    if (known === undefined) places.set(item.id, items.push(item) - 1)
    else items[known] = item
  }

  // An object and not a number, because `ofFirstFormat` raises it and the next lines must see the
  // new count.
  const counter = { turn: 0 }
  for (const [number, line] of text.split("\n").entries()) {
    for (const event of eventsOf(line, number, counter)) {
      if (event.type === "item.completed" || event.type === "item.started") place(event.item)
      else if (event.type === "tool.result") {
        // An unknown id gives index -1 and so undefined, and the result is dropped. A call has to
        // stand before its result in the file.
        const called = items[places.get(event.id) ?? -1]
        if (called?.kind === "tool") place(withResult(called, event))
      } else if (event.type === "turn.started") {
        if (event.user) place(event.user)
        // Remains set when the file ends without a `turn.completed`, while `lastTurn` then has an
        // id and no status.
        turnId = event.turnId
        lastTurn = { id: event.turnId }
      } else if (event.type === "turn.completed") {
        turnId = null
        lastTurn = { id: event.turnId, status: event.status }
      }
    }
  }
  // Items still open at the end of the file can't go on, so they are settled here. Reviews get
  // their own step, with a reason that the person can read.
  return { items: finalizeOpen(items).map(closeReview), pending: null, turnId, ...(lastTurn && { lastTurn }) }
}

function eventsOf(line: string, number: number, counter: { turn: number }): (ChatEvent | ToolResult)[] {
  if (!line.trim()) return []
  try {
    const value: unknown = JSON.parse(line)
    if (!isRecord(value)) return []
    // Types of the present format contain a dot, as in "item.completed", while those of the first
    // have none, as in "tool-result". A new event type without a dot would be read as the first
    // format.
    return typeof value.type === "string" && !value.type.includes(".")
      ? ofFirstFormat(value, number, counter)
      : [value as unknown as ChatEvent].filter(isWhole)
  } catch {
    // A line that can't be parsed, such as one torn while being written, costs only itself and not
    // the whole chat.
    return []
  }
}

/** A line of a later version, or one that somebody has touched, may lack what makes an item. */
function isWhole(event: ChatEvent): boolean {
  const item = "item" in event ? event.item : "user" in event ? event.user : undefined
  // An event without item or user passes unless its type says that it carries an item. Where there
  // is one, it needs a string id, since `place` files everything by id.
  return item === undefined ? !String(event.type).startsWith("item.") : isRecord(item) && typeof item.id === "string"
}

function ofFirstFormat(
  line: Record<string, unknown>,
  number: number,
  counter: { turn: number },
): (ChatEvent | ToolResult)[] {
  const at = typeof line.at === "number" ? { at: line.at } : {}
  const text = String(line.text ?? "")
  const completed = (item: Item): ChatEvent[] => [{ type: "item.completed", item }]
  switch (line.type) {
    case "user":
      // The first format gave messages no id, so one is made from the line's number, counted from
      // 0. Reading the same file again gives the same ids as long as its lines keep their places.
      return completed({ id: `u-v1-${number}`, kind: "user", text, ...at })
    case "assistant":
    case "reasoning":
      return completed({ id: `${line.type[0]}-v1-${number}`, kind: line.type, text })
    case "tool": {
      const name = String(line.name)
      const { input } = line
      const call = { id: String(line.id), name, title: toolTitle(name), input, detail: summarizeInput(input) }
      // Begins as running because the outcome stands on a later line; `withResult` sets it when
      // that line comes.
      return completed({ ...call, kind: "tool", status: "running" })
    }
    case "tool-result": {
      const output = line.output === undefined ? undefined : String(line.output)
      return [{ type: "tool.result", id: String(line.id), output, isError: Boolean(line.error) }]
    }
    case "notice":
      // Messages once told that they wait in a queue.
      if (text.startsWith("Queued")) return []
      return completed({ id: `n-v1-${number}`, kind: "notice", level: line.level === "error" ? "error" : "info", text })
    case "turn": {
      // Turns had no ids either: the start raises the count and the end uses it as it is, so both
      // get the same id, "v1-1" for the first turn.
      if (line.state === "start") return [{ type: "turn.started", turnId: `v1-${++counter.turn}`, ...at }]
      const error = line.ok || line.error === undefined ? undefined : String(line.error)
      // The old format kept only ok and an error text, so an interruption is recognised by its
      // wording: "Interrupted" gives interrupted, any other error or none gives failed.
      const status = line.ok ? "completed" : /interrupt/i.test(error ?? "") ? "interrupted" : "failed"
      return [{ type: "turn.completed", turnId: `v1-${counter.turn}`, status, ...(error && { error }), ...at }]
    }
    default:
      return []
  }
}

function withResult(called: ToolItem, { output, isError }: ToolResult): ToolItem {
  // Makes a copy under the same id, which `place` then puts where the call stood.
  return { ...called, output, status: isError ? "failed" : "done" }
}

/** Whoever was reviewing when the app ended won't come back to it. */
function closeReview(item: Item): Item {
  if (item.kind !== "review" || item.status !== "running") return item
  // The stage describes work in progress, so it is taken out before the review is marked as
  // failed.
  const { stage: _, ...review } = item
  return { ...review, status: "failed", error: "Pelmor closed during the review, so it has no verdict." }
}
