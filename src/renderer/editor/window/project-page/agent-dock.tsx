/*
 * Builds the dock that holds the project's chat and its terminal as tabs. `dockMode` decides which
 * pane shows, `chatOpen` whether the dock shows at all, and `dockMax` whether it fills the room or
 * keeps its width; all three are shared layout state, not the dock's own. Panes are hidden rather
 * than removed, so switching tabs or closing the dock doesn't end a chat or a shell.
 */
import { type Component, For, Show } from "solid-js"
import { AgentChat } from "../../chat/agent-chat"
import { run } from "../../commands/command"
import { keysOf } from "../../commands/keys/bindings"
import {
  chatOpen,
  type DockMode,
  dockMax,
  dockMode,
  setChatOpen,
  setChatWidth,
  setCover,
  setDockMode,
} from "../../layout/shell"
import { SASH } from "../../layout/widths"
import { openFileOf } from "../../panels/code/open-file"
import type { EditorProject } from "../../project/editor-project"
import { startAgent } from "../../terminal/start-agent"
import { terminalOf } from "../../terminal/terminal"
import { TerminalActions } from "../../terminal/terminal-actions"
import { TerminalView } from "../../terminal/terminal-view"
import { IconButton } from "../../ui/buttons/button"
import { type Tab, Tabs } from "../../ui/buttons/tabs"
import { keepKeys } from "../../ui/keep-keys"
import { Sash } from "../../ui/sash"
import { Guarded } from "../guarded"
import styles from "./agent-dock.module.css"

/**
 * The tab's id is a `DockMode`, so choosing a tab can set the mode directly.
 */
interface DockPane extends Tab<DockMode> {
  view: Component<{ project: EditorProject }>
  /** Buttons beside the tabs, while the pane shows. */
  actions?: Component<{ project: EditorProject }>
}

/** What the dock holds. All of it stays built while another tab shows, or the dock is closed. */
const PANES: readonly DockPane[] = [
  { id: "chat", label: "Chat", view: ProjectChat },
  {
    id: "terminal",
    label: "Terminal",
    tip: "Your own shell in this project's folder, for an agent's own interface",
    view: ProjectTerminal,
    actions: ({ project }) => <TerminalActions terminal={terminalOf(project)} />,
  },
]

function ProjectChat({ project }: { project: EditorProject }) {
  // The terminal pane and its buttons look theirs up by project in the same way. An agent started
  // from the chat shows in that pane only as long as `terminalOf` gives one terminal for each
  // project.
  const terminal = terminalOf(project)
  return (
    <AgentChat
      projectId={project.id}
      openFile={openFileOf(project).open}
      wide={dockMax()}
      isInFront={dockMode() === "chat"}
      terminal={{ start: (agent) => startAgent(terminal, agent) }}
    />
  )
}

function ProjectTerminal({ project }: { project: EditorProject }) {
  // The view stays built while hidden, so it has to be told when it can be seen: the dock must be
  // open and its own tab chosen.
  return <TerminalView terminal={terminalOf(project)} isShown={chatOpen() && dockMode() === "terminal"} />
}

/** The agents' place at the window's right end: chats, and the terminal. */
export function AgentDock(props: { project: EditorProject; width: number }) {
  const { project } = props
  // Falls back to the first pane, the chat, if the mode matches none.
  const shown = () => PANES.find(({ id }) => id === dockMode()) ?? PANES[0]!

  function close(): void {
    // The cover is dropped only if this dock is the one maximized, so another part that covers the
    // window keeps its place. Without this step the dock would be hidden and still count as
    // maximized.
    if (dockMax()) setCover(null)
    setChatOpen(false)
  }

  // The sash is there only while the dock is open and not maximized, since a maximized dock takes
  // the free room and has no width to drag. The buttons beside the tabs are keyed to the pane's
  // component, so they are built anew for each tab that has some, while the panes below are all
  // built once and merely hidden.
  return (
    <>
      <Show when={chatOpen() && !dockMax()}>
        <Sash
          axis="x"
          label="Width of the Agent dock"
          isBehind
          size={props.width}
          {...SASH.chat}
          onResize={setChatWidth}
        />
      </Show>
      <aside
        class={styles.dock}
        aria-label="Agent"
        data-part="agent"
        data-place="agent"
        hidden={!chatOpen()}
        on:mousedown={keepKeys}
        style={dockMax() ? { flex: 1 } : { width: `${props.width}px` }}
      >
        <header>
          <Tabs label="Agent" tabs={PANES} chosen={shown().id} onChoose={setDockMode} />
          <div>
            <Show when={shown().actions} keyed>
              {(Actions) => <Actions project={project} />}
            </Show>
            <IconButton
              icon={dockMax() ? "restore" : "maximize"}
              iconSize={14}
              pressed={dockMax()}
              label={dockMax() ? "Restore Panel Size" : "Maximize Panel Size"}
              keys={keysOf("view.maximizeAgent")}
              onClick={() => run("view.maximizeAgent")}
            />
            <IconButton
              icon="close"
              iconSize={14}
              label="Hide the Agent chat"
              keys={keysOf("view.agent")}
              onClick={close}
            />
          </div>
        </header>
        <For each={PANES}>
          {(pane) => (
            <div class={styles.pane} hidden={shown() !== pane}>
              <Guarded name={pane.label}>
                <pane.view project={project} />
              </Guarded>
            </div>
          )}
        </For>
      </aside>
    </>
  )
}
