/*
 * Lists what someone should know before connecting a channel, with links that open outside the
 * app. The hint about Google's warning is a component of its own, so other places can show the
 * same words, and here it appears only while `YOUTUBE.googleVerified` is false.
 */
import { Show } from "solid-js"
import { YOUTUBE } from "../../../../../shared/publish/checks"
import styles from "./account.module.css"
import { GuideLink, makersSite, PageLink } from "./guide-link"

/** What connecting a channel does and needs. */
export function ConnectGuide() {
  // Empty until main answers, and null if the request fails. The sentence about privacy then ends
  // after Google's policy, since Pelmor's own address is built from this site.
  const site = makersSite()
  return (
    <div class={styles.guide}>
      <ul>
        <li>You need a YouTube channel on the Google account you pick.</li>
        <Show when={!YOUTUBE.googleVerified}>
          <li>
            <UnverifiedHint /> Then allow access. Pelmor uploads only what you publish.
          </li>
        </Show>
        <li>Until YouTube has audited Pelmor, YouTube keeps every video uploaded from it private.</li>
        <li>
          Connecting means you agree to the{" "}
          <PageLink to="https://www.youtube.com/t/terms">YouTube Terms of Service</PageLink>. Google handles your data
          under the <PageLink to="https://policies.google.com/privacy">Google Privacy Policy</PageLink>
          <Show when={site.latest}>
            {(site) => (
              <>
                , and Pelmor under its <PageLink to={`${site()}/privacy#youtube`}>Privacy Policy</PageLink>
              </>
            )}
          </Show>
          .
        </li>
        <li>
          Disconnecting in Settings ends Pelmor's access at Google too. You can also remove it at{" "}
          <span>myaccount.google.com/permissions</span>.
        </li>
      </ul>
      <GuideLink section="youtube">How to connect</GuideLink>
    </div>
  )
}

/**
 * Has no wrapping element, so it fits inside a sentence such as the list item above.
 */
export const UnverifiedHint = () => (
  <>
    Google will say <i>Google hasn't verified this app</i> while it reviews Pelmor: choose <b>Advanced</b>, then{" "}
    <b>Go to Pelmor (unsafe)</b>.
  </>
)
