/*
 * Shows a project's terminal with a header of agents to start, or a notice while the shell is in
 * another window. Coming into view drives the rest: focus moves to the terminal, the shell is
 * measured and started a frame later, and agents and shells are looked up again. The header
 * depends on those lookups, and clicking an agent types its command into the shell.
 */
import { createEffect, For, on, Show } from "solid-js"
import { cliAgents, recheckAgents } from "../chat/welcome/cli-agents"
import { InstallOffer } from "../chat/welcome/install-offer"
import { agentsRunHere, recheckShells } from "../chat/welcome/shells"
import { Button } from "../ui/buttons/button"
import { Empty } from "../ui/notices/empty"
import { startAgent } from "./start-agent"
import type { Terminal } from "./terminal"
import styles from "./terminal-view.module.css"

/** A project's shell, and the agents that start in it. */
export function TerminalView(props: { terminal: Terminal; isShown: boolean }) {
  const { terminal } = props
  const { isAway } = terminal
  // Empty both when no agent is installed and when none were looked up yet; the header checks
  // cliAgents() itself to tell "No agent installed yet" from "Looking for agents…".
  const installed = () => cliAgents()?.filter((agent) => agent.installed) ?? []

  // Only the combined condition is tracked, so signals read in the body don't run it again. Going
  // away counts as hidden and coming back as shown: on return, the terminal is focused and
  // measured again, and show starts a shell only if none was taken over.
  createEffect(
    on(
      () => props.isShown && !isAway(),
      (isShown) => {
        // What is typed from here on is for the shell, however long that takes to start.
        if (isShown) terminal.focus()
        // Its place has its size by then.
        requestAnimationFrame(() => void terminal.show(isShown))
        if (!isShown) return
        // Agents may have been installed or removed outside the app while the terminal was out of
        // view.
        void recheckAgents()
        void recheckShells()
      },
    ),
  )

  return (
    <section class={styles.terminal} aria-label="Terminal">
      <Show when={!isAway()} fallback={<Away terminal={terminal} />}>
        {/* A press beside its buttons leaves the keys in the terminal, too. */}
        <header on:mousedown={(event) => event.preventDefault()}>
          <Show
            when={agentsRunHere()}
            fallback={
              <span data-tip="Pelmor finds agents and connects its tools on the Windows side, which WSL does not see.">
                In WSL, start agents from its prompt
              </span>
            }
          >
            <Show
              when={installed().length > 0}
              fallback={<span>{cliAgents() ? "No agent installed yet" : "Looking for agents…"}</span>}
            >
              <span>Start</span>
              <For each={installed()}>
                {(agent) => (
                  <Button
                    tip={
                      agent.connected
                        ? `Start ${agent.label} in this project`
                        : `Connect Pelmor's tools to ${agent.label}, then start it in this project`
                    }
                    onClick={() => startAgent(terminal, agent)}
                  >
                    {agent.label}
                  </Button>
                )}
              </For>
            </Show>
          </Show>
        </header>
        <Show when={agentsRunHere() && cliAgents() && installed().length === 0}>
          <InstallOffer />
        </Show>
        <div class={styles.screen}>{terminal.place}</div>
      </Show>
    </section>
  )
}

/**
 * Neither button changes this view directly. Bringing the shell back only asks the host, and the
 * notice gives way once the "terminal:window" event clears isAway.
 */
function Away({ terminal }: { terminal: Terminal }) {
  return (
    <Empty
      action={
        <div class={styles.ways}>
          <Button kind="primary" onClick={terminal.showTerminalWindow}>
            Show Window
          </Button>
          <Button
            tip="Close the window and carry on here, with the same shell"
            onClick={() => terminal.bringTerminalBack()}
          >
            Bring Back Here
          </Button>
        </div>
      }
    >
      The terminal is open in its own window.
    </Empty>
  )
}
