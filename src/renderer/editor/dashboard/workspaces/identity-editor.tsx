import { Show } from "solid-js"
import { bridge } from "../../../host/bridge"
import { MentionEditor } from "../../mentions/mention-editor"
import { Button } from "../../ui/buttons/button"
import { ask } from "../../ui/dialog/ask"
import type { FileDraft } from "../../ui/drafts"
import { attempt } from "../../ui/toast"
import styles from "./workspace-settings.module.css"
import type { WorkspaceDetail } from "./workspaces"

/** The text that tells every agent what this workspace is. */
export function IdentityEditor(props: {
  workspace: string
  draft: FileDraft
  onSaved: (detail: WorkspaceDetail) => void
  /** Has an agent write it, together with the person. */
  onSetUp: () => void
}) {
  const { text, isDirty, isSaving, isOutdated, type, drop } = props.draft

  async function save(): Promise<void> {
    if (isDirty() && !isSaving()) await attempt(() => props.draft.save(store))
  }

  async function store(text: string): Promise<boolean> {
    // Agents write the file itself, and nothing tells of that.
    await attempt(async () => props.onSaved(await bridge.invoke("workspace:get", props.workspace)))
    const isSure =
      !isOutdated() ||
      (await ask({
        title: "Replace the newer workspace.md?",
        body: "It changed since you started editing, probably by an agent. Saving replaces that change with what you typed; Revert shows the newer one instead.",
        confirm: "Replace",
        danger: true,
      }))
    if (!isSure || !isDirty()) return false
    props.onSaved(await bridge.invoke("workspace:set-identity", props.workspace, text))
    return true
  }

  function press(event: KeyboardEvent): void {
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
