import { createContext, createSignal, useContext } from "solid-js"
import type { UserItem } from "../../../../shared/chat/transcript"
import type { ChatSession } from "../session/chat-session"

/** What every part of a transcript reaches without being handed it. */
export interface ChatView {
  session: ChatSession
  /** The open project's folder: paths are shown from there. */
  dir(): string | undefined
  /** Whether a path is one of the project's files. */
  isFile(path: string): boolean
  openFile?: (path: string) => void
  /** How people know an element that an agent named. */
  nameOf(id: string): string
  /** Selects an element in the editor, or shows a scene; false when it isn't there. */
  reveal?: (id: string) => boolean
  seek?: (scene: string, seconds: number) => void
  /** Whether the person opened a row. */
  isOpen(id: string): boolean
  setOpen(id: string, isOpen: boolean): void
  /** A row grows: the newest line is followed no more, and the row comes into view. */
  onExpand(row?: HTMLElement): void
  /** Puts a sent message back where it was written. */
  editAgain(message: UserItem): void
  /** The keys go on in the text field. */
  focusField(): void
}

export const ChatViewContext = createContext<ChatView>()

export function useChatView(): ChatView {
  const view = useContext(ChatViewContext)
  if (!view) throw new Error("useChatView outside the chat panel")
  return view
}

/** Which rows are open, kept outside of them so that they may be drawn anew. */
export function createOpenSet() {
  const [open, setOpen] = createSignal<ReadonlySet<string>>(new Set())
  return {
    isOpen: (id: string) => open().has(id),
    setOpen(id: string, isOpen: boolean): void {
      if (open().has(id) === isOpen) return
      const next = new Set(open())
      if (isOpen) next.add(id)
      else next.delete(id)
      setOpen(next)
    },
    clear: () => void setOpen(new Set<string>()),
  }
}
