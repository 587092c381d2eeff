import type { PublicChat } from "../../shared/chat/chat"
import type { TextItem, UserItem } from "../../shared/chat/transcript"
import { type Chat, type ChatStore, publicChat } from "./chat-store"
import { readTranscript } from "./read-transcript"

// What agents ask of the person's other chats. There is no index: chats are read newest first until enough is found.

const RECENT = 10
const HITS = 5
const BEFORE_HIT = 160
const AFTER_HIT = 240
const READ_AT_ONCE = 5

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
  const hits: Hit[] = []
  // Most chats are out without being parsed.
  const patterns = words.map(
    (word) =>
      new RegExp(
        JSON.stringify(word)
          .slice(1, -1)
          .replace(/[^\w\s]/g, "\\$&"),
        "i",
      ),
  )
  for (let at = 0; at < chats.length && hits.length < limit; at += READ_AT_ONCE) {
    const batch = chats.slice(at, at + READ_AT_ONCE)
    const texts = await Promise.all(batch.map(({ id }) => store.files.readEvents(id)))
    for (const [index, text] of texts.entries()) {
      if (hits.length < limit && patterns.every((pattern) => pattern.test(text))) {
        hits.push(...hitsIn(batch[index]!, text, words))
      }
    }
  }
  return { mode: "search" as const, query, hits: hits.slice(0, limit) }
}

type Hit = ReturnType<typeof hitsIn>[number]

function hitsIn(chat: PublicChat, text: string, words: readonly string[]) {
  return messagesOf(text).flatMap(({ index, role, text }) => {
    const lower = text.toLowerCase()
    if (!words.every((word) => lower.includes(word))) return []
    const at = lower.indexOf(words[0]!)
    return [{ ...entryOf(chat), index, role, text: text.slice(Math.max(0, at - BEFORE_HIT), at + AFTER_HIT) }]
  })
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

function entryOf({ id, title, harness, updatedAt, purpose, workspace }: PublicChat) {
  const research = purpose && { purpose, ...(workspace && { workspace }) }
  return { chatId: id, title, harness, updatedAt: new Date(updatedAt).toISOString(), ...research }
}
