import { type Accessor, batch, createEffect } from "solid-js"
import type { PublicChat, ResearchTask, ViewerContext } from "../../../../shared/chat/chat"
import type { ChatRequest, HarnessId, Item, RequestResponse } from "../../../../shared/chat/transcript"
import { bridge } from "../../../host/bridge"
import type { Main } from "../../project/main"
import { attempt, errText, notify } from "../../ui/toast"
import { type AgentChoice, createAgentChoice } from "./agent-choice"
import { type ChatList, chatList } from "./chat-list"
import { createOpenChat, type OpenChat } from "./open-chat"
import { changeQueue, moveInQueue } from "./queues"
import { createSending, type Sending } from "./sending"

/** What the Research page asks an agent to do, and where. */
export interface ResearchRequest {
  kind: ResearchTask
  /** Null for a new chat. */
  chatId: string | null
  harness: HarnessId
  model?: string
  autoApprove: boolean
}

/** A workspace's research chats. */
export interface ResearchChats {
  workspace: string
  /** Sends the brief of a task into a chat. */
  begin(request: ResearchRequest): Promise<{ chatId: string }>
}

export interface SessionOptions {
  /** Only this project's chats are listed, and new ones belong to it. */
  projectId?: string
  research?: ResearchChats
  /** What the editor shows now. */
  viewer(): ViewerContext | null
  /** A film plays beside the chat. */
  isPlaying?(): boolean
}

/** All that a chat panel reads and does. */
export interface ChatSession extends Omit<OpenChat, "show">, AgentChoice, Omit<Sending, "hold"> {
  /** The panel's own chats, the one used last first. */
  chats: Accessor<readonly PublicChat[]>
  /** The record of the chat on show. */
  meta(): PublicChat | undefined
  items(): readonly Item[]
  /** A turn or a review holds the chat. */
  running(): boolean
  reviewing(): boolean
  pending(): ChatRequest | null
  /** Shows a chat, or with null a new one. */
  open(id: string | null): void
  /** Shows the newest chat, as at first. */
  reset(): void
  startTask(kind: ResearchTask, fresh?: boolean): Promise<boolean>
  stop(): Promise<void>
  /** False when the answer didn't get through. */
  respond(request: string, response: RequestResponse): Promise<boolean>
  /** Sends the last message again. */
  retry(): Promise<boolean>
  unqueue(message: number): void
  moveQueued(message: number, by: 1 | -1): void
  changeFiles(item: string, action: "keep" | "undo" | "redo"): Promise<boolean>
  /** Empty when the file is too big to compare, null when there is no answer. */
  changeDiff(item: string, path: string): Promise<string | null>
  review(): Promise<boolean>
  cancelReview(): Promise<boolean>
  rename(id: string, title: string): Promise<void>
  remove(id: string): Promise<void>
}

/** Where the person asked for a new chat: it stays empty there until they write or open another. */
const wanted = new Set<string>()

export function createChatSession(
  options: SessionOptions,
  main: Main = bridge,
  list: ChatList = chatList(),
): ChatSession {
  const { invoke } = main
  const open = createOpenChat(main, list, () => options.isPlaying?.() ?? false)
  const { chatId, transcript, show } = open
  const meta = () => list.find(chatId())
  const agent = createAgentChoice(main, list, meta)
  const place = () => {
    const { projectId, research } = options
    return research ? { purpose: "research" as const, workspace: research.workspace } : { projectId }
  }
  const scope = () => (options.research ? `research:${options.research.workspace}` : (options.projectId ?? ""))
  const { hold, ...sending } = createSending({
    ...{ main, list, open, agent, place },
    viewer: () => options.viewer(),
    made(id) {
      wanted.delete(scope())
      // Who went to another chat meanwhile stays there.
      if (chatId() === null) void show(id)
    },
  })

  const isOurs = ({ projectId, purpose, workspace }: PublicChat) => {
    if (options.research) return purpose === "research" && workspace === options.research.workspace
    return !options.projectId || projectId === options.projectId
  }
  const chats = () => list.all().filter(isOurs)
  const running = () => meta()?.running === true
  const pending = () => transcript().pending
  const reviewing = () => meta()?.reviewing === true

  createEffect(() => {
    if (chatId() !== null || wanted.has(scope())) return
    const [newest] = chats()
    if (newest) void show(newest.id)
  })

  /** Asks something of the chat on show; false when there is none or it fails. */
  const ask = async (work: (chat: string) => Promise<unknown>): Promise<boolean> => {
    const id = chatId()
    return id !== null && attempt(() => work(id))
  }

  function openChat(id: string | null): void {
    if (id === null) wanted.add(scope())
    else wanted.delete(scope())
    if (id === null || id !== chatId()) void show(id)
  }

  return {
    ...{ chatId, transcript, loading: open.loading, chats, meta, running, reviewing, pending },
    ...agent,
    ...sending,
    items: () => transcript().items,
    open: openChat,
    reset: () => void show(null),

    async startTask(kind, fresh = false) {
      const { research } = options
      const why = agent.blocker()
      if (!research) return false
      if (why) notify(why, "error")
      else if (!fresh && (running() || pending()))
        notify("The agent is still working in this chat. Wait for it, or stop it first.")
      else
        return attempt(async () => {
          const chat = await research.begin({
            ...{ kind, chatId: fresh ? null : chatId(), harness: agent.harness(), autoApprove: agent.autoApprove() },
            ...(agent.model() && { model: agent.model() }),
          })
          await list.read()
          openChat(chat.chatId)
        })
      return false
    },

    async stop() {
      hold()
      await ask((chat) => invoke("chat:interrupt", chat))
    },
    async respond(request, response) {
      let isTaken = false
      const isAsked = await ask(async (chat) => {
        isTaken = await invoke("chat:respond", chat, request, response)
      })
      if (isAsked && !isTaken) notify("The agent didn't take that answer. Try again, or stop it.", "error")
      return isTaken
    },
    async retry() {
      const last = transcript().items.findLast((item) => item.kind === "user" && !item.steer)
      return last?.kind === "user" && sending.send({ text: last.text, attachments: last.attachments ?? [] })
    },

    unqueue(message) {
      const id = chatId()
      if (id) changeQueue(id, (queue) => queue.filter((other) => other.id !== message))
    },
    moveQueued(message, by) {
      const id = chatId()
      if (id) moveInQueue(id, message, by)
    },

    changeFiles: (item, action) => ask((chat) => invoke("chat:changes", chat, item, action)),
    async changeDiff(item, path) {
      const id = chatId()
      if (!id) return null
      try {
        return (await invoke("chat:change-diff", id, item, path)).patch ?? ""
      } catch (error) {
        notify(errText(error), "error")
        return null
      }
    },
    review: () => ask((chat) => invoke("chat:review", chat)),
    cancelReview: () => ask((chat) => invoke("chat:review-cancel", chat)),

    async rename(id, title) {
      if (title.trim()) await attempt(async () => list.put(await invoke("chat:update", id, { title })))
    },
    async remove(id) {
      const isRemoved = await attempt(() => invoke("chat:remove", id))
      if (!isRemoved) return list.read()
      batch(() => {
        list.drop(id)
        changeQueue(id, () => [])
        if (chatId() === id) openChat(null)
      })
    },
  }
}
