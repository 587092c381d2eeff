/*
 * Answers requests to install an agent. With a project open, the installer runs in that project's
 * terminal and no dialog appears; otherwise it runs in a shell kept at module level, which the
 * dialog displays. Closing the dialog only hides it, and the next request reuses the same shell.
 */
import { createEffect, createRoot, createSignal, Show } from "solid-js"
import type { TerminalAgent } from "../../../shared/terminal/agents"
import { cliAgents } from "../chat/welcome/cli-agents"
import { askInstall, installAsked } from "../chat/welcome/install-offer"
import { currentProject } from "../commands/command"
import { Button } from "../ui/buttons/button"
import { Dialog } from "../ui/dialog/dialog"
import styles from "./install-dialog.module.css"
import { createShell } from "./running-shell"
import { installAgent } from "./start-agent"
import { terminalOf } from "./terminal"

/** The shell for where no project shows. Whoever closes the dialog too early finds the installer still at work. */
let shell: ReturnType<typeof createShell> | undefined

/** Installs the agent that is asked for: in the open project's terminal, and elsewhere in one of its own. */
export function InstallDialog() {
  const [shown, setShown] = createSignal<TerminalAgent | null>(null)
  // False as well while the list of agents is still unknown, so the button reads "Close" until a
  // recheck finds the agent.
  const isInstalled = () => cliAgents()?.find(({ target }) => target === shown()?.target)?.installed === true

  createEffect(() => {
    const agent = installAsked()
    if (!agent) return
    // Clears the request, so that asking for the same agent again counts as a change. The effect
    // then runs once more and stops at the check above.
    askInstall(null)
    const project = currentProject()
    if (project) {
      void installAgent(terminalOf(project), agent)
      return
    }
    // A root of its own keeps the shell out of this effect's ownership; otherwise the effect's
    // next run would trigger the shell's cleanup and dispose its screen.
    shell ??= createRoot(() => createShell("", () => false))
    setShown(agent)
    // The dialog is up before the answer comes, and goes away again if agents can't run in the
    // chosen shell.
    void installAgent(shell, agent).then((runs) => runs || setShown(null))
  })

  return (
    <Show when={shown()}>
      {(agent) => (
        <Dialog
          title={`Install ${agent().label}`}
          width={720}
          onClose={() => setShown(null)}
          buttons={
            <Button kind={isInstalled() ? "primary" : "plain"} onClick={() => setShown(null)}>
              {isInstalled() ? "Done" : "Close"}
            </Button>
          }
        >
          <p role="status">
            {isInstalled()
              ? `${agent().label} is installed.`
              : `This is the installer of ${agent().label}'s makers. It may ask you something.`}
          </p>
          <div class={styles.screen}>{shell?.place}</div>
        </Dialog>
      )}
    </Show>
  )
}
