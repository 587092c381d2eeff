import { AgentChat } from "./agent-chat"
import styles from "./chats-page.module.css"

/** Every chat, with the room of a page. */
export function ChatsPage() {
  return (
    <main class={styles.page}>
      <AgentChat wide />
    </main>
  )
}
