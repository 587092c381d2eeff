/*
 * Edits the text of workspace.md on top of an `IdentityText` that the caller owns. That object
 * holds the typed text and knows whether it differs from the stored one, is being saved, or has
 * been overtaken by a newer version; this component turns those answers into labels and disabled
 * buttons. Typing goes in through `type`, Revert through `drop`, and both the button and the
 * keyboard shortcut through `save`.
 */
import { Show } from "solid-js"
import { MentionEditor } from "../../mentions/mention-editor"
import { Button } from "../../ui/buttons/button"
import { attempt } from "../../ui/toast"
import type { IdentityText } from "./identity-text"
import styles from "./workspace-settings.module.css"

/** The text that tells every agent what this workspace is. */
export function IdentityEditor(props: {
  workspace: string
  identity: IdentityText
  /** Has an agent write it, together with the person. */
  onSetUp: () => void
}) {
  // Taken out once: the accessors stay live when called, but a different `identity` object passed
  // later would not be picked up.
  const { text, isDirty, isSaving, isOutdated, type, drop } = props.identity

  const save = () => attempt(() => props.identity.save())

  function press(event: KeyboardEvent): void {
    // Lower-casing lets the shortcut work with Caps Lock on, when the key arrives as "S".
    if (event.key.toLowerCase() !== "s" || !(event.metaKey || event.ctrlKey)) return
    event.preventDefault()
    void save()
  }

  return (
    <section class={styles.section} on:keydown={press}>
      <h3>Identity</h3>
      <p>
        workspace.md: the niche, audience, voice, editing style and rules every agent reads before it edits this
        workspace's videos.
      </p>
      <MentionEditor workspace={props.workspace} label="workspace.md" rows={12} value={text()} onInput={type} />
      <div class={styles.saving}>
        <Button
          icon="sparkle"
          class={styles.setUp}
          tip="The agent interviews you, looks at your channel and writes workspace.md"
          onClick={props.onSetUp}
        >
          Set Up with Agent
        </Button>
        <Show when={isDirty()}>
          <span data-warning={isOutdated() ? "" : undefined}>
            {isOutdated() ? "Changed since you started editing" : "Unsaved changes"}
          </span>
        </Show>
        <Button disabled={!isDirty()} onClick={drop}>
          Revert
        </Button>
        <Button kind="primary" disabled={!isDirty() || isSaving() || text().trim() === ""} onClick={save}>
          Save
        </Button>
      </div>
    </section>
  )
}
