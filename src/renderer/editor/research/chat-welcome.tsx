/*
 * Fills the empty research chat with an explanation and two ways to start. Both buttons call begin
 * with a different kind of work and are disabled while the research is busy. If the chat says that
 * it has none, the offer to install takes the place of the buttons.
 */
import { Show } from "solid-js"
import { InstallOffer } from "../chat/welcome/install-offer"
import { Button } from "../ui/buttons/button"
import { Icon } from "../ui/icon"
import styles from "./chat-welcome.module.css"
import type { Research } from "./research"

/** What the research chat says while nothing is in it. */
export function ChatWelcome(props: { research: Research }) {
  // These are functions, so taking them out of the props once does not freeze them: the markup
  // calls them again whenever their signals change.
  const { begin, chat, isBusy } = props.research
  // While chat() is undefined the condition holds, so the buttons show until the chat definitely
  // answers hasNone().
  return (
    <div class={styles.welcome}>
      <Icon name="telescope" size={22} />
      <h3>Research with your agent</h3>
      <p>
        Find Topics starts the research here: you watch it read your channel, similar channels, Reddit, Hacker News, X
        and the web, and you can answer or steer it. The topics land in Topics beside this chat.
      </p>
      <Show when={!chat()?.hasNone()} fallback={<InstallOffer />}>
        <div class={styles.ways}>
          <Button kind="primary" disabled={isBusy()} onClick={() => begin("research")}>
            Find Topics
          </Button>
          <Button disabled={isBusy()} onClick={() => begin("setup")}>
            Set Up Workspace
          </Button>
        </div>
      </Show>
      <p>
        Set Up Workspace interviews you about your channels, audience, style and brand files, then writes workspace.md.
        You can also just ask: "tune research.md to skip Reddit", "add my logo".
      </p>
    </div>
  )
}
