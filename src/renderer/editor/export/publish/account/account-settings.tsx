/*
 * Lets the settings connect, inspect and disconnect the YouTube channel. The three components each
 * fetch the publishing object for the same bridge and read its signals, so none has to pass state
 * to another. Without an account there is a guide and a button to connect; with one there is the
 * channel, followed by whatever warnings apply to it. Disconnecting is asked about within the
 * section itself, and an error is shown below in either case.
 */
import { createSignal, Show } from "solid-js"
import type { ConnectedAccount } from "../../../../../main/publish/publishing"
import { YOUTUBE } from "../../../../../shared/publish/checks"
import { bridge } from "../../../../host/bridge"
import { Setting, SettingControls, SettingNote } from "../../../commands/settings/setting"
import { Button } from "../../../ui/buttons/button"
import styles from "./account.module.css"
import { isPublishing, KEYRING_LOCKED, publishing } from "./accounts"
import { Avatar } from "./avatar"
import { ConnectGuide, UnverifiedHint } from "./connect-guide"
import { GuideLink } from "./guide-link"

/** The channel that films are published to, as the settings connect and disconnect it. */
export function AccountSettings() {
  const social = publishing(bridge)
  const error = () => social.state()?.error
  // The notes under the channel are independent of one another, so a sign-in kept for now and a
  // locked or ended account can be shown together. Connect is offered beside a channel only once
  // its access has ended.
  return (
    <Setting title="YouTube" words="publish upload channel google social connect disconnect">
      <Show
        when={social.account()}
        fallback={
          <>
            <p>
              Connect your YouTube channel to publish exports to it from the Export page. Google's page opens in your
              browser; videos go straight from this computer to YouTube.
            </p>
            <ConnectGuide />
            <Connect label="Connect YouTube…" kind="primary" />
          </>
        }
      >
        {(account) => (
          <>
            <Channel account={account()} />
            <Show when={social.state()?.isForNow}>
              <SettingNote state="warning">
                This computer has no open keyring to keep the sign-in in, so it ends when Pelmor closes.
              </SettingNote>
            </Show>
            <Show when={account().isLocked}>
              <SettingNote state="warning">{KEYRING_LOCKED}</SettingNote>
            </Show>
            <Show when={account().hasEnded}>
              <Connect label="Connect Again" kind="primary" />
            </Show>
          </>
        )}
      </Show>
      <Show when={error()}>
        {(error) => (
          <p class={styles.problem} role="alert">
            {error().message} <GuideLink section={error().help}>How to fix</GuideLink>
          </p>
        )}
      </Show>
    </Setting>
  )
}

/**
 * Serves both the first connection and a renewed one, with the label and weight given by the
 * caller. As soon as the state reports a connection under way, the button gives way to the waiting
 * text, and it returns when that is over or cancelled. Open Again calls connect once more, without
 * cancelling first.
 */
function Connect(props: { label: string; kind: "primary" | "plain" }) {
  const social = publishing(bridge)
  return (
    <Show
      when={social.state()?.connecting}
      fallback={
        <SettingControls>
          <Button kind={props.kind} onClick={social.connect}>
            {props.label}
          </Button>
        </SettingControls>
      }
    >
      <Show when={!YOUTUBE.googleVerified}>
        <p>
          <UnverifiedHint />
        </p>
      </Show>
      <SettingControls>
        <span role="status">Waiting for you to allow access in your browser…</span>
        <Button onClick={social.connect}>Open Again</Button>
        <Button onClick={social.cancelConnect}>Cancel</Button>
      </SettingControls>
    </Show>
  )
}

/**
 * The first click on Disconnect opens a question in place of the button, and only the danger
 * button there disconnects. Cancel gets the focus when the question opens, so pressing Enter at
 * once keeps the channel. That focus waits for a microtask, because a ref runs before its element
 * is in the document, where it could not be focused yet.
 */
function Channel(props: { account: ConnectedAccount }) {
  const social = publishing(bridge)
  const [isAsked, setAsked] = createSignal(false)
  // One job still publishing is enough to disable the button, and the note and the tip then tell
  // why. Jobs that have ended do not count.
  const isBusy = () => social.jobs().some(isPublishing)
  return (
    <>
      <div class={styles.channel}>
        <Avatar profile={props.account.profile} />
        <div>
          <Button kind="link" tip="Open the channel on YouTube" onClick={social.openProfile}>
            {props.account.profile.name}
          </Button>
          <small>{props.account.profile.handle ?? "YouTube channel"}</small>
        </div>
        <Show when={!isAsked()}>
          <Show when={isBusy()}>
            <SettingNote>A publish to YouTube is under way.</SettingNote>
          </Show>
          <Button
            disabled={isBusy()}
            tip={isBusy() ? "A publish to YouTube is under way. Cancel it or let it finish first." : undefined}
            onClick={() => setAsked(true)}
          >
            Disconnect…
          </Button>
        </Show>
      </div>
      <Show when={isAsked()}>
        <div
          class={styles.question}
          role="alertdialog"
          aria-label="Disconnect YouTube"
          on:keydown={(event) => {
            // Escape means Cancel here. The listener is bound with on:, so it sits on the element
            // itself and can stop the key before handlers further out see it; one delegated to the
            // document would run too late for that. Other keys pass through.
            if (event.key !== "Escape") return
            event.stopPropagation()
            setAsked(false)
          }}
        >
          <p>
            Disconnect {props.account.profile.name}? Pelmor's access ends at Google too. Videos already published stay
            on YouTube.
          </p>
          <SettingControls>
            <Button ref={(button) => queueMicrotask(() => button.focus())} onClick={() => setAsked(false)}>
              Cancel
            </Button>
            <Button
              kind="danger"
              onClick={() => {
                // The question is closed before the request goes out, so the channel is back in
                // its usual form if the account is still there afterwards.
                setAsked(false)
                social.disconnect()
              }}
            >
              Disconnect
            </Button>
          </SettingControls>
        </div>
      </Show>
    </>
  )
}
