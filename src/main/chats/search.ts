import { readTranscript } from "../../shared/chat/read-transcript"
import type { TextItem, UserItem } from "../../shared/chat/transcript"
import { type Chat, type ChatStore, publicChat } from "./chat-store"

// What agents ask of the person's other chats. There is no index: chats are read newest first until enough is found.

const RECENT = 10
const HITS = 5
const BEFORE_HIT = 160
const AFTER_HIT = 240

export interface ChatSearch {
  query?: string
  /** Reads this chat, in place of searching all. */
  chatId?: string
  /** The message to show, by its index. */
  around?: number
  limit?: number
  /** The chat that asks. */
  exclude?: string
}

export async function searchChats(store: ChatStore, search: ChatSearch) {
  await store.ready
  const { query, chatId, exclude } = search
  if (chatId !== undefined) return readChat(store, store.get(chatId), search)
  const chats = store.list().filter(({ id }) => id !== exclude)
  const words = (query ?? "").toLowerCase().split(/\s+/).filter(Boolean)
  if (words.length === 0) {
    return { mode: "recent" as const, chats: chats.slice(0, search.limit ?? RECENT).map(entryOf) }
  }

  const limit = search.limit ?? HITS
  const hits = []
  for (const chat of chats) {
    const text = await store.files.readEvents(chat.id)
    // Most chats are out without being parsed.
    const raw = text.toLowerCase()
    if (!words.every((word) => raw.includes(JSON.stringify(word).slice(1, -1)))) continue
    for (const { index, role, text: message } of messagesOf(text)) {
      const lower = message.toLowerCase()
      if (!words.every((word) => lower.includes(word))) continue
      const at = lower.indexOf(words[0]!)
      hits.push({ ...entryOf(chat), index, role, text: message.slice(Math.max(0, at - BEFORE_HIT), at + AFTER_HIT) })
    }
    if (hits.length >= limit) break
  }
  return { mode: "search" as const, query, hits: hits.slice(0, limit) }
}

async function readChat(store: ChatStore, chat: Chat, { around, limit = RECENT }: ChatSearch) {
  const messages = messagesOf(await store.files.readEvents(chat.meta.id))
  const middle = around ?? messages.length - limit
  const from = Math.max(0, Math.min(messages.length - limit, middle - Math.floor(limit / 2)))
  const { workspace: _, ...entry } = entryOf(publicChat(chat))
  return {
    mode: "chat" as const,
    chat: entry,
    messages: messages.slice(from, from + limit),
    omitted: messages.length - Math.min(limit, messages.length),
  }
}

/** What the person and the agent said, in order. */
function messagesOf(text: string) {
  return readTranscript(text)
    .items.filter((item): item is UserItem | TextItem => item.kind === "user" || item.kind === "assistant")
    .map(({ kind, text }, index) => ({ index, role: kind, text }))
}

function entryOf({ id, title, harness, updatedAt, purpose, workspace }: ReturnType<typeof publicChat>) {
  const research = purpose && { purpose, ...(workspace && { workspace }) }
  return { chatId: id, title, harness, updatedAt: new Date(updatedAt).toISOString(), ...research }
}
