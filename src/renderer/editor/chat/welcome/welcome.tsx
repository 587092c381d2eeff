/*
 * Fills a chat that has no messages yet with a heading, an explanation and something to begin
 * with. The session decides the middle part: nothing while no harnesses are listed, the install
 * offer when hasNone is true, and example prompts otherwise. The terminal note follows in all
 * three cases and gets the project folder and the optional terminal handed through.
 */
import { For, Show } from "solid-js"
import { Icon } from "../../ui/icon"
import { useChatView } from "../view/chat-view"
import { InstallOffer } from "./install-offer"
import { type TerminalHelp, TerminalNote } from "./terminal-note"
import styles from "./welcome.module.css"

/**
 * Each string is both the button's text and the prompt handed to tryOut, so it must make sense as
 * a message on its own.
 */
export const EXAMPLES: readonly string[] = [
  "Cut the dead air from the talk",
  "Add a lower third with my name at 0:05",
  "Make a 9:16 version for Shorts",
]

/** What an empty chat says: what can be asked for here, and who answers. */
export function Welcome(props: { tryOut: (prompt: string) => void; terminal?: TerminalHelp }) {
  const { session, dir } = useChatView()
  // These are functions that the markup calls, so taking them out of the session keeps their
  // updates.
  const { harnesses, label, hasNone } = session
  return (
    <div class={styles.welcome}>
      <header>
        <Icon name="sparkle" size={22} />
        <h3>Edit with {label()}</h3>
        <p>
          Say what you want done to this project. The agent runs on this machine through its own CLI, with Pelmor's
          tools connected, and edits the project's source while you watch the result here.
        </p>
      </header>
      {/* Nothing is proposed until it is known whether anybody can do it. */}
      <Show when={harnesses().length > 0}>
        <Show when={hasNone()} fallback={<Examples tryOut={props.tryOut} />}>
          <InstallOffer />
        </Show>
      </Show>
      <p>
        Your message goes with the scene, time and clips shown below it; select a chip to leave it out. Attach files
        with the clip button, or paste or drop them. Each turn lists the files it changed, with Keep and Undo.
      </p>
      <TerminalNote dir={dir()} terminal={props.terminal} />
    </div>
  )
}

/**
 * Leaves what happens with a chosen prompt to the caller. It reads props.tryOut at the click and
 * doesn't destructure props, which in Solid would lose later changes.
 */
function Examples(props: { tryOut: (prompt: string) => void }) {
  return (
    <ul class={styles.examples} aria-label="Try one">
      <For each={EXAMPLES}>
        {(prompt) => (
          <li>
            <button type="button" onClick={() => props.tryOut(prompt)}>
              {prompt}
            </button>
          </li>
        )}
      </For>
    </ul>
  )
}
