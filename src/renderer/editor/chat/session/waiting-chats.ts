import { batch, createSignal } from "solid-js"
import type { PublicChat } from "../../../../shared/chat/chat"
import { HARNESS_LABELS } from "../../../../shared/chat/harness-info"
import type { Waiting } from "../../commands/room"
import { showAgent } from "../../layout/shell"
import { project, route, setRoute } from "../../project/route"
import { openResearch } from "../open-research"
import { chatList } from "./chat-list"

/** The chats whose agents wait for an answer or a sign-in, the one used last first. */
export function waitingChats(): Waiting[] {
  const chats = chatList().all()
  // Whether an agent program is signed in is known from whoever asked it last.
  const isLast = (chat: PublicChat) => chats.find(({ harness }) => harness === chat.harness) === chat
  return chats.flatMap((chat) => {
    const words = chat.isSignedOut && !chat.running && isLast(chat) ? "waits for you to sign in" : wordsOf(chat)
    return words ? [{ text: `${HARNESS_LABELS[chat.harness]} ${words}`, show: () => showChat(chat) }] : []
  })
}

const wordsOf = ({ pending }: PublicChat) =>
  pending && (pending.type === "permission" ? "asks for permission" : "has a question")

const [chatAsked, setChatAsked] = createSignal<string | null>(null)

/** The chat that the next panel to list it is to show. */
export { chatAsked }

export const takeChatAsked = () => void setChatAsked(null)

function showChat({ id, projectId, purpose, workspace }: PublicChat): void {
  if (purpose === "research") {
    openResearch({ workspace, chatId: id })
    return
  }
  batch(() => {
    setChatAsked(id)
    if (route().name === "project" && projectId === project()?.id) showAgent("chat")
    else setRoute({ name: "chats" })
  })
}
