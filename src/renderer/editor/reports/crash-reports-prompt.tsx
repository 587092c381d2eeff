/*
 * Draws a card that asks for consent to crash reports. Both buttons go through setCrashReports,
 * whose answer replaces the shared diagnostics, and the card stands only as long as crashReports
 * in them is null.
 */
import { createUniqueId, Show } from "solid-js"
import { Button } from "../ui/buttons/button"
import styles from "./crash-reports-prompt.module.css"
import { diagnostics, setCrashReports } from "./diagnostics"

/** Asks once whether crashes may be told of. Work goes on around it. */
export function CrashReportsPrompt() {
  // Ties the section to its heading, so that a screen reader names the card by it.
  const title = createUniqueId()
  // While diagnostics() is still null the chain gives undefined, not null, so nothing flashes up
  // early. A refusal is stored as false and hides the card too.
  return (
    <Show when={diagnostics()?.available && diagnostics()?.crashReports === null}>
      <section class={styles.card} aria-labelledby={title}>
        <h2 id={title}>Help fix what breaks</h2>
        <p>
          Send a crash report to Pelmor's developers when something goes wrong? It holds the error, the app version,
          your system and the recent log, with folders, names, keys and email addresses removed. Never your media or
          projects.
        </p>
        <p class={styles.quiet}>You can change this in Settings &gt; Privacy.</p>
        <footer>
          <Button onClick={() => setCrashReports(false)}>Don't Send</Button>
          <Button kind="primary" onClick={() => setCrashReports(true)}>
            Send Reports
          </Button>
        </footer>
      </section>
    </Show>
  )
}
