import { type Accessor, batch, createSignal, onCleanup } from "solid-js"
import type { ChatEvent } from "../../../../shared/chat/event"
import { emptyTranscript, reduce, type Transcript } from "../../../../shared/chat/fold"
import type { Main } from "../../project/main"
import { errText, notify } from "../../ui/toast"
import type { ChatList } from "./chat-list"

/** Words of a streaming reply come many times a second; those that come this close show together. */
const TOGETHER_MS = 40
/** While a film plays, its frames come first. */
const BEHIND_FILM_MS = 300

/** The chat on show, with all that happens in it. */
export interface OpenChat {
  /** None stands for a chat that its first message will make. */
  chatId: Accessor<string | null>
  transcript: Accessor<Transcript>
  loading: Accessor<boolean>
  show(id: string | null): Promise<void>
}

export function createOpenChat({ invoke, on }: Main, list: ChatList, isPlaying: () => boolean): OpenChat {
  const [chatId, setChatId] = createSignal<string | null>(null)
  const [transcript, setTranscript] = createSignal<Transcript>(emptyTranscript())
  const [loading, setLoading] = createSignal(false)
  /** What has come but doesn't show yet, with its number. */
  let heard: [event: ChatEvent, seq: number][] = []
  /** What was read holds every event up to this number. */
  let readUpTo = 0
  let waiting: ReturnType<typeof setTimeout> | undefined
  let newest: object | undefined

  function showHeard(): void {
    clearTimeout(waiting)
    waiting = undefined
    const later = heard.filter(([, seq]) => seq > readUpTo)
    heard = []
    if (later.length > 0) setTranscript((before) => later.reduce((now, [event]) => reduce(now, event), before))
  }

  function hear(chat: string, event: ChatEvent, seq: number): void {
    if (event.type === "chat.updated" || chat !== chatId()) return
    heard.push([event, seq])
    if (loading()) return
    if (event.type === "item.delta") waiting ??= setTimeout(showHeard, isPlaying() ? BEHIND_FILM_MS : TOGETHER_MS)
    else showHeard()
  }

  async function show(id: string | null): Promise<void> {
    const turn = {}
    newest = turn
    clearTimeout(waiting)
    waiting = undefined
    heard = []
    readUpTo = 0
    batch(() => {
      setChatId(id)
      setTranscript(emptyTranscript())
      setLoading(id !== null)
    })
    if (id === null) return
    const opened = await invoke("chat:open", id).catch((error) => void notify(errText(error), "error"))
    if (newest !== turn) return
    batch(() => {
      if (opened) {
        readUpTo = opened.seq
        list.put(opened.chat)
        setTranscript({ items: opened.items, pending: opened.pending, turnId: null })
      }
      setLoading(false)
      showHeard()
    })
  }

  onCleanup(on("chat:event", hear))
  onCleanup(() => {
    newest = undefined
    clearTimeout(waiting)
  })
  return { chatId, transcript, loading, show }
}
