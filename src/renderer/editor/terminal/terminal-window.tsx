/*
 * Runs the page of a separate terminal window. It asks the host which project and shell the window
 * belongs to, then builds a terminal marked as having its own window and takes over the running
 * shell, if there is one. The view and actions are the same components that the dock can use,
 * under a title bar with full screen and return buttons. Overlays are rendered here too, since
 * this page has its own document.
 */
import { createResource, createSignal, onCleanup, onMount, Show } from "solid-js"
import { render } from "solid-js/web"
import { loadBundledFonts } from "../../fonts/load"
import { bridge } from "../../host/bridge"
import { installBrowserKeys } from "../commands/keys/browser-keys"
import { IS_MAC } from "../commands/keys/labels"
import { IconButton } from "../ui/buttons/button"
import { Icon } from "../ui/icon"
import { Empty } from "../ui/notices/empty"
import { Overlays } from "../ui/overlays"
import { createTerminal } from "./terminal"
import { TerminalActions } from "./terminal-actions"
import { TerminalView } from "./terminal-view"
import styles from "./terminal-window.module.css"

/** The page of the window in which a project's terminal stands by itself. */
export function startTerminalWindow(root: HTMLElement): void {
  void loadBundledFonts()
  installBrowserKeys()
  render(() => <TerminalWindow />, root)
}

function TerminalWindow() {
  // Undefined means the answer is still on its way, and the page stays blank. A failed call
  // becomes null, which shows the notice instead of raising an error.
  const [info] = createResource(() => bridge.invoke("terminal:window-info").catch(() => null))
  return (
    <div class={styles.window}>
      <Show when={info()} fallback={<Show when={info() === null}>{<Lost />}</Show>}>
        {(known) => <OwnTerminal {...known()} />}
      </Show>
      <Overlays />
    </div>
  )
}

const Lost = () => <Empty>This window has no terminal. Close it and open the terminal from the editor.</Empty>

function OwnTerminal({ projectId, name, id }: { projectId: string; name: string; id: number | null }) {
  // With true, the terminal listens for lines sent to this window, and its cleanup doesn't close
  // the shell, which goes back to the dock.
  const terminal = createTerminal(projectId, true)
  const isFullScreen = createFullScreen()
  const fullScreenLabel = () => (isFullScreen() ? "Exit Full Screen" : "Enter Full Screen")
  // Must come before the markup, where the heading reads the title once and doesn't follow later
  // changes.
  document.title = `Terminal - ${name}`
  // The shell's id is set before the first wait inside takeOver, so the view, which starts a shell
  // when shown, finds this one and opens no second. With null, the view starts a fresh shell.
  if (id !== null) void terminal.takeOver(id)
  return (
    <>
      <header class={styles.bar}>
        <Icon name="terminal" size={14} />
        <h1>{document.title}</h1>
        <TerminalActions terminal={terminal} />
        <IconButton
          icon={isFullScreen() ? "restore" : "maximize"}
          iconSize={14}
          label={fullScreenLabel()}
          keys={IS_MAC ? "⌃⌘F" : "F11"}
          pressed={isFullScreen()}
          onClick={() => bridge.invoke("app:toggle-full-screen")}
        />
        <IconButton
          icon="dockBack"
          iconSize={14}
          label="Return Terminal to the Editor"
          tip="Return Terminal to the Editor: closes this window and carries on in the dock, with the same shell"
          onClick={terminal.bringTerminalBack}
        />
      </header>
      <TerminalView terminal={terminal} isShown />
    </>
  )
}

/**
 * Follows the display mode rather than the button's clicks, so the icon and label stay right when
 * full screen is entered or left another way.
 */
function createFullScreen() {
  const query = matchMedia("(display-mode: fullscreen)")
  const [isFullScreen, setFullScreen] = createSignal(query.matches)
  const follow = () => setFullScreen(query.matches)
  onMount(() => query.addEventListener("change", follow))
  onCleanup(() => query.removeEventListener("change", follow))
  return isFullScreen
}
