/*
 * Asks for a name and an icon, creates the workspace and then leads on to one of two places: the
 * agent's setup chat or the projects page. Whether the dialog is open is shared state, while what
 * is typed belongs to the inner component. Both create buttons end in `create`, whose flag picks
 * the destination, and submitting the form means going on with the agent.
 */
import { createSignal, Show } from "solid-js"
import { WORKSPACE_NAME_MAX } from "../../../../shared/workspace-look"
import { openResearch } from "../../chat/open-research"
import { setRoute } from "../../project/route"
import { Button } from "../../ui/buttons/button"
import { Dialog } from "../../ui/dialog/dialog"
import { TextBox } from "../../ui/fields/text/text-box"
import { IconPicker } from "./icon-picker"
import { WorkspaceIcon } from "./workspace-icon"
import styles from "./workspace-settings.module.css"
import { closeNewWorkspace, createWorkspace, currentWorkspace, newWorkspaceOpen } from "./workspaces"

/** Stands once in the window, above every page. */
export function NewWorkspaceDialog() {
  // The inner component is made anew at every opening, so name and icon start out empty.
  return (
    <Show when={newWorkspaceOpen()}>
      <NewWorkspace />
    </Show>
  )
}

function NewWorkspace() {
  const [name, setName] = createSignal("")
  const [icon, setIcon] = createSignal("")
  const [isBusy, setIsBusy] = createSignal(false)
  // A name of only spaces doesn't count, and nothing can be created while a creation is still
  // running.
  const canCreate = () => !isBusy() && name().trim() !== ""

  async function create(isWithAgent: boolean): Promise<void> {
    // The disabled buttons are not enough: Enter on an icon calls `requestSubmit`, which submits
    // the form without pressing a button. This check stops an empty name and a second creation
    // there.
    if (!canCreate()) return
    setIsBusy(true)
    const isMade = await createWorkspace(name().trim(), icon())
    setIsBusy(false)
    // When it wasn't made, the dialog stays open with the name and icon still in it.
    if (!isMade) return
    closeNewWorkspace()
    // `currentWorkspace()` is read only here, after the creation has been awaited, and must be the
    // new workspace by now for the setup to reach it.
    if (isWithAgent) openResearch({ workspace: currentWorkspace()?.id, task: "setup" })
    // Its first project starts there.
    else setRoute({ name: "projects" })
  }

  return (
    <Dialog
      title="New Workspace"
      width={540}
      onClose={closeNewWorkspace}
      onSubmit={() => create(true)}
      buttons={
        <>
          <Button onClick={closeNewWorkspace}>Cancel</Button>
          <Button disabled={!canCreate()} onClick={() => create(false)}>
            Create
          </Button>
          <Button type="submit" kind="primary" disabled={!canCreate()}>
            Create and Set Up with Agent
          </Button>
        </>
      }
    >
      <p>
        A workspace is one channel or brand: its own projects, skills, memory and the accounts it posts to. Set it up
        with the agent: it asks about your channels, audience, style and brand, then writes workspace.md.
      </p>
      <div class={styles.rows}>
        <span>Name</span>
        <div class={styles.name}>
          <WorkspaceIcon name={name()} icon={icon()} size={24} />
          <TextBox
            label="Name"
            placeholder="Tech channel"
            autofocus
            maxLength={WORKSPACE_NAME_MAX}
            value={name()}
            onInput={({ currentTarget }) => setName(currentTarget.value)}
          />
        </div>
        <span>Icon</span>
        <IconPicker name={name()} icon={icon()} onPick={setIcon} />
      </div>
    </Dialog>
  )
}
