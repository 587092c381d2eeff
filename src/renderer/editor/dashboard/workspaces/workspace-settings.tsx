/*
 * Shows and changes one workspace: its name, icon, workspace.md, accounts and its place in the
 * list. The detail read from the host is one resource that all sections draw from; answers that
 * already carry a new detail are put into it with `mutate`, and other changes read it again. Text
 * typed into workspace.md is kept apart from that resource, so a re-read leaves it alone, and
 * closing asks before it is lost. Setup closes the dialog first, switches to the workspace and
 * only then opens the chat.
 */
import { createResource, createSignal, onCleanup, Show } from "solid-js"
import { WORKSPACE_NAME_MAX } from "../../../../shared/workspace-look"
import { bridge } from "../../../host/bridge"
import { openResearch } from "../../chat/open-research"
import { Button } from "../../ui/buttons/button"
import { caught } from "../../ui/caught"
import { ask } from "../../ui/dialog/ask"
import { Dialog } from "../../ui/dialog/dialog"
import { NameBox } from "../../ui/fields/text/name-box"
import { PathText } from "../../ui/lists/path-text"
import { attempt, notify } from "../../ui/toast"
import { homePath, listing } from "../projects"
import { Accounts } from "./accounts"
import { IconPicker } from "./icon-picker"
import { IdentityEditor } from "./identity-editor"
import { createIdentityText } from "./identity-text"
import { WorkspaceIcon } from "./workspace-icon"
import styles from "./workspace-settings.module.css"
import {
  closeWorkspaceSettings,
  refreshWorkspaces,
  switchWorkspace,
  type WorkspaceDetail,
  workspaceSettingsFor,
} from "./workspaces"

/** Stands once in the window, above every page. */
export function WorkspaceSettings() {
  // `keyed` rebuilds the dialog when another id is set, so no typed text or subscription carries
  // over between workspaces.
  return (
    <Show when={workspaceSettingsFor()} keyed>
      {(id) => <Settings id={id} />}
    </Show>
  )
}

function Settings(props: { id: string }) {
  // Reading the prop once is enough, because this component never outlives its id.
  const { id } = props
  const { fetcher, error } = caught(() => bridge.invoke("workspace:get", id))
  const [detail, { refetch, mutate }] = createResource(fetcher)
  // Until the first read has finished the stored text counts as empty. `mutate` is the `take`
  // callback: a detail that was read or saved on behalf of the text also updates the other
  // sections, without another request.
  const identity = createIdentityText(id, () => detail.latest?.identity ?? "", mutate)

  /** Agents change workspaces, too. What is being typed here stays. */
  const follow = () => bridge.on("workspace:changed", () => void refetch())
  // Reassigned when a removal fails, which is why the cleanup calls it through an arrow: it then
  // ends the subscription that is current, not the first one.
  let unfollow = follow()
  onCleanup(() => unfollow())

  /** False when the person goes on with what they have typed. */
  async function close(why = "What you typed since the last save is lost."): Promise<boolean> {
    const title = "Discard the changes to workspace.md?"
    // The question comes up only when there is unsaved text; otherwise the dialog closes at once.
    const isSure = !(await identity.isUnsaved()) || (await ask({ title, body: why, confirm: "Discard", danger: true }))
    if (!isSure) return false
    // Reached only with nothing to lose or after consent. The draft is dropped before the dialog
    // goes away.
    identity.drop()
    closeWorkspaceSettings()
    return true
  }

  async function setUp(): Promise<void> {
    const why = "The agent writes workspace.md with you. What you typed since the last save is lost."
    // Each step waits for the one before: keeping the typed text stops everything, and a switch
    // that didn't succeed opens no chat. The dialog is already closed by the time of the switch.
    if ((await close(why)) && (await switchWorkspace(id))) openResearch({ workspace: id, task: "setup" })
  }

  async function remove({ name, dir }: WorkspaceDetail): Promise<void> {
    const isSure = await ask({
      title: `Remove ${name}?`,
      body: "It leaves the list of workspaces. Its folder stays on disk with its workspace.md, skills, assets and memory, so nothing is deleted.",
      list: [dir],
      confirm: "Remove Workspace",
      danger: true,
    })
    if (!isSure) return
    // Others hear of the removal before it is answered, and there would be nothing to read.
    unfollow()
    // The list is read again before the dialog closes, so the window no longer offers the removed
    // workspace by then.
    if (await attempt(() => bridge.invoke("workspace:remove", id))) {
      await refreshWorkspaces()
      closeWorkspaceSettings()
      notify(`Removed ${name}. Its folder is still on disk.`)
    } else {
      // The workspace is still there, so the dialog listens again. The re-read catches whatever
      // changed while it wasn't listening.
      unfollow = follow()
      void refetch()
    }
  }

  return (
    <Dialog title="Workspace Settings" width={640} hasCloseButton onClose={() => void close()}>
      <Show when={detail.latest} fallback={<p>{error()?.message ?? "Loading…"}</p>}>
        {(workspace) => (
          <>
            <Naming workspace={workspace()} reread={refetch} />
            <IdentityEditor workspace={id} identity={identity} onSetUp={setUp} />
            <Accounts workspace={workspace()} onChanged={mutate} />
            <section class={styles.section}>
              <h3>Remove Workspace</h3>
              <p>
                Takes {workspace().name} off the list of workspaces. Its folder and files stay on disk; nothing is
                deleted.
              </p>
              <Show when={workspace().removeRefusal}>
                <p>{workspace().removeRefusal}</p>
              </Show>
              <Button kind="danger" disabled={Boolean(workspace().removeRefusal)} onClick={() => remove(workspace())}>
                Remove Workspace…
              </Button>
            </section>
          </>
        )}
      </Show>
    </Dialog>
  )
}

/** What it is called, how it is drawn, and where it lies. */
function Naming(props: { workspace: WorkspaceDetail; reread: () => unknown }) {
  // Undefined means nothing is being typed. An emptied field is "" and, because of `??`, doesn't
  // fall back to the stored name: the icon beside it then shows "W", not the old initial.
  const [typed, setTyped] = createSignal<string>()
  const name = () => typed() ?? props.workspace.name

  async function update(patch: { name?: string; icon?: string }): Promise<boolean> {
    const isDone = await attempt(() => bridge.invoke("workspace:update", props.workspace.id, patch))
    // Two readers need the new values: this dialog's detail and the window's list of workspaces.
    // Waiting for both means a caller told `true` already finds them current.
    if (isDone) await Promise.all([props.reread(), refreshWorkspaces()])
    return isDone
  }

  async function rename(name: string): Promise<boolean> {
    // From here the icon follows the stored name again. For "Films" renamed to "Clips" it shows
    // "F" until the re-read brings "C"; for a refused empty name it simply stays "F".
    setTyped(undefined)
    if (name) return update({ name })
    notify("A workspace needs a name; it keeps the one it had.", "error")
    // Tells the name box that the rename didn't happen; nothing was sent to the host.
    return false
  }

  return (
    <div class={styles.rows}>
      <span>Name</span>
      <div class={styles.name}>
        <WorkspaceIcon id={props.workspace.id} name={name()} icon={props.workspace.icon} size={24} />
        <NameBox
          label="Name"
          name={props.workspace.name}
          maxLength={WORKSPACE_NAME_MAX}
          onInput={setTyped}
          onRename={rename}
        />
      </div>
      <span>Icon</span>
      <IconPicker
        id={props.workspace.id}
        name={name()}
        icon={props.workspace.icon}
        onPick={(icon) => void update({ icon })}
      />
      <span>Folder</span>
      <div class={styles.folder}>
        <PathText path={homePath(props.workspace.dir, listing()?.home)} tip={props.workspace.dir} />
        <Button kind="quiet" onClick={() => attempt(() => bridge.invoke("app:open-path", props.workspace.dir))}>
          Open
        </Button>
      </div>
    </div>
  )
}
