/*
 * Draws the buttons that act on a terminal as a whole: picking a shell, installing missing agents,
 * starting afresh and moving to a separate window. They all disappear while the shell is away in
 * another window, because this side then has no shell to act on. Picking a shell stores the choice
 * first and then replaces the running shell.
 */
import { Show } from "solid-js"
import { bridge } from "../../host/bridge"
import { cliAgents } from "../chat/welcome/cli-agents"
import { agentsRunHere, chooseShell, pickShell, shellChoice } from "../chat/welcome/shells"
import { IconButton } from "../ui/buttons/button"
import { Icon } from "../ui/icon"
import type { MenuEntry } from "../ui/menu/entries"
import { MenuButton } from "../ui/menu/menu-button"
import { installAgent } from "./start-agent"
import type { Terminal } from "./terminal"
import styles from "./terminal-actions.module.css"

/** What can be done with a terminal as a whole, beside its name. */
export function TerminalActions(props: { terminal: Terminal }) {
  const { terminal } = props
  // An unknown list counts as nothing missing, so the install button stays hidden until the agents
  // were looked up.
  const missing = () => cliAgents()?.filter(({ installed }) => !installed) ?? []
  return (
    <Show when={!terminal.isAway()}>
      <ShellPicker terminal={terminal} />
      <Show when={agentsRunHere() && missing().length > 0}>
        <MenuButton
          title="Install an agent"
          icon="plus"
          iconSize={14}
          atEnd
          items={() =>
            missing().map((agent) => ({
              label: `Install ${agent.label}`,
              run: () => void installAgent(terminal, agent),
            }))
          }
        />
      </Show>
      <IconButton icon="refresh" iconSize={14} label="New Terminal" onClick={terminal.newTerminal} />
      <Show when={!terminal.isOwnWindow}>
        <IconButton
          icon="popOut"
          iconSize={14}
          label="Open Terminal in Its Own Window"
          onClick={terminal.popOutTerminal}
        />
      </Show>
    </Show>
  )
}

function ShellPicker({ terminal }: { terminal: Terminal }) {
  // Replaces the shell only if the pick resolves to true; otherwise the running one is left as it
  // is.
  const start = async (isPicked: Promise<boolean>) => (await isPicked) && terminal.newTerminal()

  function items(): MenuEntry[] {
    // Can't be undefined here: the menu that calls this exists only inside the Show on shellChoice
    // below.
    const { shells, current, custom } = shellChoice()!
    const showsPaths = bridge.platform !== "win32" || custom
    // A custom shell is put in front of the listed ones, so that the current shell has a row to
    // carry the check mark.
    return [
      ...(custom ? [current, ...shells] : shells).map(({ id, label, path }) => ({
        label,
        hint: showsPaths ? path : undefined,
        checked: path === current.path,
        // Choosing the current shell again needs no new pick, but still closes the running shell
        // and starts another.
        run: () => void (path === current.path ? terminal.newTerminal() : start(pickShell(id))),
      })),
      { separator: true },
      { label: "Choose Other…", run: () => void start(chooseShell()) },
    ]
  }

  return (
    <Show when={shellChoice()}>
      {(choice) => (
        <MenuButton
          class={styles.shell}
          title={`Shell: ${choice().current.path}. Select another shell`}
          atEnd
          minWidth={220}
          items={items}
        >
          <Icon name="terminal" size={14} />
          <span>{choice().current.label}</span>
          <Icon name="chevronDown" size={12} />
        </MenuButton>
      )}
    </Show>
  )
}
