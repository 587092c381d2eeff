import type { ChangesItem, Item, ReviewItem, ToolItem, UserItem } from "../../../../shared/chat/transcript"
import { describeTool } from "../wording/tool-words"

/** One turn of a conversation: what was asked, what the agent said and did, and what became of the project. */
export interface Turn {
  key: string
  /** None for what came before the first message. */
  user?: UserItem
  parts: readonly Part[]
  changes?: ChangesItem
  /** Oldest first. */
  reviews: readonly ReviewItem[]
}

/** A row of a turn: an item, or several quiet calls in one line. */
export type Part = { key: string; item: Item; calls?: undefined } | { key: string; calls: readonly ToolItem[] }

/** So many quiet calls in a row fold into one line. */
const FOLD_MIN = 3

/** A question shows by itself, so the call that asked it doesn't. */
const isHidden = (item: Item) => item.kind === "tool" && item.name === "AskUserQuestion"

/** A call that looked at things and is over. */
function isQuiet(item: Item, dir?: string): item is ToolItem {
  if (item.kind !== "tool" || item.status === "running" || (item.images?.length ?? 0) > 0) return false
  return !describeTool(item, dir).writes
}

/** What the person wrote themselves, oldest first. */
export const userHistory = (items: readonly Item[]): string[] =>
  items.flatMap((item) => (item.kind === "user" && !item.origin && item.text.trim() ? [item.text] : []))

/**
 * Makes turns of a chat's items. Turns and parts in which nothing changed stay the same objects, and so stay drawn: while
 * a reply streams only its own row changes.
 */
export function createGrouper(): (items: readonly Item[], dir?: string) => Turn[] {
  let lastTurns = new Map<string, Turn>()
  let lastParts = new Map<string, Part>()
  return (items, dir) => {
    const parts = new Map<string, Part>()
    const turns = grouped(items, dir).map((turn) => {
      const kept = turn.parts.map((part) => {
        const before = lastParts.get(part.key)
        const same = before && samePart(before, part) ? before : part
        parts.set(part.key, same)
        return same
      })
      const next = { ...turn, parts: kept }
      const before = lastTurns.get(turn.key)
      return before && sameTurn(before, next) ? before : next
    })
    lastTurns = new Map(turns.map((turn) => [turn.key, turn]))
    lastParts = parts
    return turns
  }
}

interface OpenTurn extends Turn {
  parts: Part[]
  reviews: ReviewItem[]
}

function grouped(items: readonly Item[], dir?: string): Turn[] {
  const turns: OpenTurn[] = []
  let quiet: ToolItem[] = []

  function open(key: string, user?: UserItem): OpenTurn {
    flush()
    const turn: OpenTurn = { key, user, parts: [], reviews: [] }
    turns.push(turn)
    return turn
  }

  function flush(): void {
    const [first] = quiet
    const parts: Part[] =
      first && quiet.length >= FOLD_MIN
        ? [{ key: `calls:${first.id}`, calls: quiet }]
        : quiet.map((item) => ({ key: item.id, item }))
    turns.at(-1)?.parts.push(...parts)
    quiet = []
  }

  for (const item of items) {
    if (item.kind === "user" && !item.steer) {
      open(item.id, item)
      continue
    }
    const turn = turns.at(-1) ?? open("start")
    if (isHidden(item)) continue
    if (item.kind === "changes") turn.changes = item
    else if (item.kind === "review") turn.reviews.push(item)
    else if (isQuiet(item, dir)) quiet.push(item)
    else {
      flush()
      turn.parts.push({ key: item.id, item })
    }
  }
  flush()
  return turns
}

const sameList = <Value>(a: readonly Value[], b: readonly Value[]) =>
  a.length === b.length && a.every((value, i) => value === b[i])

function samePart(a: Part, b: Part): boolean {
  if (a.calls || b.calls) return sameList(a.calls ?? [], b.calls ?? [])
  return a.item === b.item
}

const sameTurn = (a: Turn, b: Turn) =>
  a.user === b.user && a.changes === b.changes && sameList(a.reviews, b.reviews) && sameList(a.parts, b.parts)
