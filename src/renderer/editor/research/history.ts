import { groupBy } from "../../../shared/group-by"
import type { RunSummary } from "../../../shared/research/run"

// A research chat hands in as many sets of topics as it is asked for, and stands as one entry in the history of research.

export interface ResearchChat {
  id: string
  title: string
  updatedAt: number
  running?: boolean
}

export interface HistoryEntry {
  /** None once the chat was deleted. */
  chatId?: string
  title: string
  /** When something last happened there. */
  at: number
  running?: true
  /** Ids, newest first. */
  runs: string[]
  /** In all of its runs. */
  topics: number
}

export function researchHistory(chats: readonly ResearchChat[], runs: readonly RunSummary[]): HistoryEntry[] {
  const ids = new Set(chats.map(({ id }) => id))
  const byChat = groupBy(runs, ({ chatId }) => (chatId && ids.has(chatId) ? chatId : undefined))
  const ofChats = chats.map(({ id, title, updatedAt, running }): HistoryEntry => {
    const own = (byChat.get(id) ?? []).toSorted((a, b) => b.startedAt - a.startedAt)
    return {
      chatId: id,
      title,
      at: Math.max(updatedAt, own[0]?.startedAt ?? 0),
      ...(running && { running }),
      runs: own.map((run) => run.id),
      topics: own.reduce((sum, { topics }) => sum + topics, 0),
    }
  })
  const alone = (byChat.get(undefined) ?? []).map(({ id, label, startedAt, topics }) => ({
    title: label ? `Research with ${label}` : "Research",
    at: startedAt,
    runs: [id],
    topics,
  }))
  return [...ofChats, ...alone].sort((a, b) => b.at - a.at)
}
