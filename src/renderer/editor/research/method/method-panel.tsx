/*
 * Shows research.md of one workspace in a dialog and lets the person edit, save, revert or reset
 * it. The signal loaded holds what was last read, while typed holds what the person is writing on
 * top of it and knows whether the two differ. Reading and saving go through typed, which hands
 * each text it reads to setLoaded. The file can change underneath, so it is read again around an
 * agent's work, and a conflict is put to the person.
 */
import { createEffect, createSignal, on, Show } from "solid-js"
import type { Answered } from "../../../../main/ipc/channels"
import { bridge } from "../../../host/bridge"
import { MentionEditor } from "../../mentions/mention-editor"
import { Button } from "../../ui/buttons/button"
import { ask } from "../../ui/dialog/ask"
import { Dialog } from "../../ui/dialog/dialog"
import { createTypedText } from "../../ui/file-text"
import { SaveConflict } from "../../ui/notices/save-conflict"
import { attempt, errText, notify } from "../../ui/toast"
import { methodLine } from "../wording"
import styles from "./method-panel.module.css"

type Loaded = Pick<Answered<"research:method">, "text" | "method">

/** The text by which research is done for a workspace. Agents write in it, too. */
export function MethodPanel(props: { workspace: string; isAgentAtWork: boolean; onClose: () => void }) {
  // Read once: the key and the bridge calls below keep this id, so another workspace needs a new
  // panel.
  const { workspace } = props
  const [loaded, setLoaded] = createSignal<Loaded>()
  const [failure, setFailure] = createSignal<string>()
  // The key contains the workspace id, which keeps the typed texts of different workspaces apart.
  const typed = createTypedText<Loaded>({
    key: `research.md/${workspace}`,
    // Empty until the first reading is done; the editor is not shown before that.
    stored: () => loaded()?.text ?? "",
    read: () => bridge.invoke("research:method", workspace),
    take: setLoaded,
    write: (text, base) => bridge.invoke("research:save-method", workspace, text, base),
  })

  // The effect below also runs when the panel is built, which makes it the first load. After that
  // it runs at both ends of an agent's work, as isAgentAtWork turns true and false again.
  async function load(): Promise<void> {
    try {
      await typed.load()
    } catch (error) {
      // The message stands in for the editor only as long as nothing was loaded. A failure in a
      // later reading leaves the loaded text on screen.
      setFailure(errText(error))
    }
  }
  // The chat beside the panel may have been asked to change the file.
  createEffect(on(() => props.isAgentAtWork, load))

  /** Over what somebody else wrote meanwhile only when the person says so. */
  async function save(overwrites = false): Promise<void> {
    // The notice appears only if typed.save reports success. Saving with overwrites set is left to
    // the button in the conflict notice.
    await attempt(async () => {
      if (await typed.save(overwrites)) notify("Saved research.md. The next research follows it.")
    })
  }

  const revert = () => attempt(typed.revert)

  // Asks first, as the reset replaces the file at once and does not wait for Save.
  async function reset(): Promise<void> {
    const isSure = await ask({
      title: "Reset research.md to the default?",
      body: "Your sources, subreddits, competitors and notes in it are replaced with Pelmor's default method. The old text stays in the same folder, under another name.",
      confirm: "Reset to Default",
      danger: true,
    })
    if (!isSure) return
    await attempt(async () => {
      // The default text is stored before the typed one is dropped, so that stored() already gives
      // the new text by then. If the request fails, neither step happens and the typed text stays.
      setLoaded(await bridge.invoke("research:reset-method", workspace))
      typed.drop()
    })
  }

  // Asks only when something is unsaved; otherwise the first half of the condition is true and no
  // dialog opens. Declining leaves the panel open with the text untouched.
  async function close(): Promise<void> {
    const isSure =
      !(await typed.isUnsaved()) ||
      (await ask({
        title: "Discard the changes to research.md?",
        body: "What you typed since the last save is lost.",
        confirm: "Discard",
        danger: true,
      }))
    if (!isSure) return
    // Dropped before closing, so that the discarded text does not outlive the panel.
    typed.drop()
    props.onClose()
  }

  // The order matters: a text can be outdated and dirty at once, and then the warning about the
  // changed file wins. The summary of the method describes the stored text, so it shows only while
  // nothing differs from that.
  function note(method: Loaded["method"]): string {
    if (typed.isOutdated()) return "The file changed since you started editing. Save asks which text to keep."
    return typed.isDirty() ? "Save to see what the research reads from it." : methodLine(method)
  }

  // The Save button wraps save in a function of its own, or its click event would arrive as
  // overwrites and count as true.
  return (
    <Dialog
      title="Research Method"
      width={720}
      hasCloseButton
      closesOnPressBeside
      onClose={close}
      onSave={save}
      buttons={
        <>
          <Button class={styles.reset} onClick={reset}>
            Reset to Default
          </Button>
          <Show when={typed.isDirty()}>
            <Button onClick={revert}>Revert</Button>
          </Show>
          <Button kind="primary" disabled={!typed.isDirty() || typed.isSaving()} onClick={() => save()}>
            Save
          </Button>
        </>
      }
    >
      <p class={styles.lead}>
        How research works for this workspace: sources, subreddits, competitor channels, what makes a good topic, the
        time window and how many topics. Switch a source off by changing <code>[x]</code> to <code>[ ]</code>. Type{" "}
        <code>#</code> to name a skill or <code>@</code> for a brand file or note. Agents can edit this file too.
      </p>
      <Show when={typed.isStale()}>
        <SaveConflict file="research.md" onOverwrite={() => save(true)} onRevert={revert} onClose={typed.dismiss} />
      </Show>
      <Show when={loaded()} fallback={<p>{failure() ?? "Loading…"}</p>}>
        {(file) => (
          <div class={styles.file}>
            <MentionEditor
              workspace={workspace}
              label="research.md"
              rows={20}
              value={typed.text()}
              onInput={typed.type}
              ref={(field) =>
                queueMicrotask(() => {
                  // It begins at the top.
                  field.setSelectionRange(0, 0)
                  // A ref runs before the field is in the document, where it could not take the
                  // focus, so this waits for a microtask.
                  field.focus()
                })
              }
            />
            <p>{note(file().method)}</p>
          </div>
        )}
      </Show>
    </Dialog>
  )
}
