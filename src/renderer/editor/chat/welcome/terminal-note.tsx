/*
 * Shows a foldable section on working from an agent's own interface. It lists the known agents
 * with their state and offers the step that fits each: install one that is missing, or start an
 * installed one in the project's terminal if there is such a terminal. Below that stands a command
 * to copy for a terminal elsewhere. The agent list is the shared signal, so a recheck anywhere
 * updates the rows, while Install goes through the same askInstall signal as the welcome offer.
 */
import { createSignal, For, onMount, Show } from "solid-js"
import { startLine, type TerminalAgent } from "../../../../shared/terminal/agents"
import { bridge } from "../../../host/bridge"
import { openSettings } from "../../commands/settings/groups"
import { Button } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { CopyButton } from "../view/copy-button"
import { cliAgents, recheckAgents } from "./cli-agents"
import { askInstall } from "./install-offer"
import styles from "./welcome.module.css"

/** What the project's own terminal does for who would rather work there. */
export interface TerminalHelp {
  /**
   * Gets the whole agent from the clicked row; what it returns is ignored.
   */
  start: (agent: TerminalAgent) => unknown
}

/**
 * The connection is looked at only for an installed agent, so a missing one reads "Not installed"
 * even if connected is set.
 */
const stateOf = ({ installed, connected }: TerminalAgent) =>
  installed ? (connected ? "Connected" : "Not connected yet") : "Not installed"

/** Agents have interfaces of their own, which work on the project just as well. */
export function TerminalNote(props: { dir?: string; terminal?: TerminalHelp }) {
  // Undefined until the first click, so the styles decide whether the body shows. A click
  // therefore asks the DOM whether it is visible and sets the opposite. That check takes the
  // button's next sibling, so the body must stay right after the button.
  const [isOpen, setOpen] = createSignal<boolean>()
  // Takes the first installed agent; "opencode" stands in when none is installed or the lookup is
  // still running.
  const command = () => cliAgents()?.find(({ installed }) => installed)?.command ?? "opencode"
  // Without a project folder there is no line, and the part with the copy button stays hidden.
  const line = () => props.dir && startLine(props.dir, command(), bridge.platform)
  // Looks again on each mount, even if a list exists, so that agents installed in the meantime
  // show up.
  onMount(() => void recheckAgents())
  return (
    <section class={styles.terminal} data-open={isOpen()}>
      <button type="button" onClick={({ currentTarget }) => setOpen(!isShown(currentTarget))}>
        <Icon name="terminal" size={14} />
        Prefer an agent's own interface?
        <Icon name="chevronDown" size={12} />
      </button>
      <div>
        <p>
          Claude Code, OpenCode, Codex and Gemini CLI make the same edits from their own interface
          {props.terminal && ", in the Terminal tab above"}. Pelmor connects to an agent once, for every project, and
          the agent works on the project whose folder it starts in.
        </p>
        <Show when={cliAgents()?.length}>
          <ul aria-label="Terminal agents">
            <For each={cliAgents()}>
              {(agent) => (
                <li>
                  {agent.label} <small>{stateOf(agent)}</small>
                  <Show when={!agent.installed}>
                    <Button kind="link" onClick={() => askInstall(agent)}>
                      Install
                    </Button>
                  </Show>
                  <Show when={agent.installed && props.terminal}>
                    {(terminal) => (
                      <Button kind="link" onClick={() => terminal().start(agent)}>
                        Start in Terminal
                      </Button>
                    )}
                  </Show>
                </li>
              )}
            </For>
          </ul>
        </Show>
        <Show when={line()}>
          {(text) => (
            <>
              <p>Or start it in your own terminal:</p>
              <div class={styles.line}>
                <code data-tip={text()}>{text()}</code>
                <CopyButton label="Copy command" text={text()} />
              </div>
            </>
          )}
        </Show>
        <Button kind="link" onClick={() => openSettings("Agents")}>
          Other agents and the MCP address
        </Button>
      </div>
    </section>
  )
}

/** In a short panel it is folded at first, which only the styles know. */
const isShown = (heading: HTMLElement) => heading.nextElementSibling!.checkVisibility()
