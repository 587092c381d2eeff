import { type Accessor, createSignal } from "solid-js"
import type { ChatMeta, PublicChat } from "../../../../shared/chat/chat"
import { bridge } from "../../../host/bridge"
import type { Main } from "../../project/main"
import type { Question } from "../../ui/dialog/ask"
import { askBeforeClosing } from "../../ui/dialog/closing"

/** Every chat there is, the one used last first. */
export interface ChatList {
  all: Accessor<readonly PublicChat[]>
  find(id: string | null): PublicChat | undefined
  /** Takes in a chat as the main process has it now. */
  put(chat: ChatMeta | PublicChat): void
  drop(id: string): void
  /** Reads them all again. */
  read(): Promise<void>
}

/** Follows the chats for as long as the page lives. */
export function createChatList({ invoke, on }: Main): ChatList {
  const [all, setAll] = createSignal<readonly PublicChat[]>([])

  function put(chat: ChatMeta | PublicChat): void {
    const idle = { running: false, reviewing: false, pending: null }
    setAll((before) =>
      [{ ...idle, ...chat }, ...before.filter(({ id }) => id !== chat.id)].sort((a, b) => b.updatedAt - a.updatedAt),
    )
  }

  on("chat:event", (_id, event) => event.type === "chat.updated" && put(event.chat))

  return {
    all,
    find: (id) => (id === null ? undefined : all().find((chat) => chat.id === id)),
    put,
    drop: (id) => void setAll((before) => before.filter((chat) => chat.id !== id)),
    async read() {
      const chats = await invoke("chat:list").catch(() => undefined)
      if (chats) setAll(chats)
    },
  }
}

let shared: ChatList | undefined

/** The one list of this page. */
export function chatList(): ChatList {
  if (!shared) {
    shared = createChatList(bridge)
    void shared.read()
    askBeforeClosing(() => stoppedByClosing(shared!.all()))
  }
  return shared
}

/** The app ends with its window, and its agents with it. A review can be had again. */
export function stoppedByClosing(chats: readonly PublicChat[]): Question | undefined {
  const atWork = chats.filter(({ running, reviewing }) => running && !reviewing)
  if (atWork.length === 0) return undefined
  return {
    title: "Stop the agent and close?",
    body: "An agent is still working, and stops when Pelmor closes. What it has changed until then stays.",
    list: atWork.map(({ title }) => title),
    confirm: "Stop and Close",
    danger: true,
  }
}
