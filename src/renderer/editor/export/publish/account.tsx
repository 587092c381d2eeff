/*
 * Shows the connected YouTube channel, or a guide when there is none, and offers the way to
 * connect. Everything shown follows from the shared publishing state: the account, a connection
 * under way and the last error. The buttons merely ask that object to connect, cancel or
 * disconnect, and the panel changes when its state does. The error stands apart from the account,
 * so it can appear with or without a channel.
 */
import { Show } from "solid-js"
import { YOUTUBE } from "../../../../shared/publish/checks"
import type { Main } from "../../project/main"
import { Button } from "../../ui/buttons/button"
import { ask } from "../../ui/dialog/ask"
import { attempt } from "../../ui/toast"
import styles from "./account.module.css"
import type { Publishing } from "./accounts"

/** The channel that videos go to, and how one is connected. */
export function Account(props: { social: Publishing; main: Main }) {
  const { social, main } = props
  const isConnecting = () => social.state()?.connecting === "youtube"

  // Waits for the answer to the question and goes on only if it was confirmed. The name is passed
  // in by the click, so the question names the channel that was on show then.
  async function disconnect(name: string): Promise<void> {
    const isMeant = await ask({
      title: "Disconnect YouTube",
      body: `Disconnect ${name}? Pelmor's access ends at Google too. Videos already published stay on YouTube.`,
      confirm: "Disconnect",
      danger: true,
    })
    if (isMeant) social.disconnect()
  }

  // The account is handed down as an accessor, so a changed profile updates the text without
  // building the channel again. The part for connecting appears without an account, or beside one
  // whose error asks for "reconnect"; a connected channel without that error shows neither button
  // nor waiting text. While a connection is under way, Open Again calls the same connect as the
  // first button.
  return (
    <section class={styles.account} aria-label="Channel">
      <Show when={social.account()} fallback={<Guide />}>
        {(account) => (
          <div class={styles.channel}>
            <Show when={account().profile.avatar} fallback={<span />}>
              {(avatar) => <img src={avatar()} alt="" />}
            </Show>
            <button
              type="button"
              data-tip="Open the channel on YouTube"
              onClick={() => attempt(() => main.invoke("social:open-profile"))}
            >
              <b>{account().profile.name}</b>
              <small>{account().profile.handle ?? "YouTube channel"}</small>
            </button>
            <Button kind="quiet" onClick={() => disconnect(account().profile.name)}>
              Disconnect…
            </Button>
          </div>
        )}
      </Show>
      <Show when={social.state()?.error}>
        {(error) => (
          <p class={styles.problem} role="alert">
            {error().message}
          </p>
        )}
      </Show>
      <Show when={!social.account() || social.state()?.error?.help === "reconnect"}>
        <Show
          when={isConnecting()}
          fallback={
            <Button kind={social.account() ? "plain" : "primary"} onClick={social.connect}>
              {social.account() ? "Connect Again" : "Connect YouTube…"}
            </Button>
          }
        >
          <p>Waiting for you to allow access in your browser…</p>
          <div class={styles.actions}>
            <Button onClick={social.connect}>Open Again</Button>
            <Button onClick={social.cancelConnect}>Cancel</Button>
          </div>
        </Show>
      </Show>
    </section>
  )
}

/**
 * Stands in the place of the channel as long as no account is connected. The step about Google's
 * warning depends on a shared constant, so setting googleVerified there removes it from this list.
 */
const Guide = () => (
  <>
    <p>Connect your YouTube channel to publish this scene to it. Videos go straight from this computer to YouTube.</p>
    <ul>
      <li>You need a YouTube channel on the Google account you pick.</li>
      <Show when={!YOUTUBE.googleVerified}>
        <li>
          Google will say <i>Google hasn't verified this app</i> while it reviews Pelmor: choose <b>Advanced</b>, then{" "}
          <b>Go to Pelmor (unsafe)</b>. Then allow access. Pelmor uploads only what you publish.
        </li>
      </Show>
      <li>Until YouTube has audited Pelmor, YouTube keeps every video uploaded from it private.</li>
      <li>Disconnecting ends Pelmor's access at Google too.</li>
    </ul>
  </>
)
