/*
 * Draws the header of the window: the menus on the left, the command search in the middle, and on
 * the right the controls that need an open project. After mounting, `fit` measures whether the
 * right part still lies inside the bar and folds the menus if not. It runs again when the window,
 * the project, the content on the right or the fonts change. The name of the project feeds both
 * the search button and the title of the document.
 */
import { createEffect, createSignal, on, onCleanup, onMount, Show } from "solid-js"
import { waitingChats } from "../../chat/session/waiting-chats"
import { commandOf, currentProject, run } from "../../commands/command"
import { CommandButton } from "../../commands/command-button"
import { keysOf } from "../../commands/keys/bindings"
import { MENUS } from "../../commands/menu-names"
import { menuEntries } from "../../commands/menus"
import { chatOpen } from "../../layout/shell"
import { project, route } from "../../project/route"
import { Button } from "../../ui/buttons/button"
import { Icon, Mark } from "../../ui/icon"
import { MenuBar } from "../../ui/menu/menu-bar"
import { WaitingMark } from "../../ui/notices/waiting-mark"
import { windowWidth } from "../../ui/window-size"
import { UpdateEntry } from "../../updates/update-entry"
import { LayoutTabs } from "./layout-tabs"
import styles from "./title-bar.module.css"

/** The menus, the search, and what changes the window as a whole. */
export function TitleBar() {
  const [isFolded, setFolded] = createSignal(false)
  let bar!: HTMLElement
  let right!: HTMLDivElement

  /** The menus fold where they would push what is right of them out of the window. */
  function fit(): void {
    // The width that counts is that of the unfolded menus. Measured while folded, the right part
    // could seem to fit, and the menus would open again.
    setFolded(false)
    // The inner edge of the bar: a right edge at 1200 with 8 of padding gives 1192.
    const limit = bar.getBoundingClientRect().right - Number.parseFloat(getComputedStyle(bar).paddingRight)
    // Half a pixel is let pass, as layout gives fractions: with a limit of 1192, 1192.4 stays open
    // and 1192.6 folds.
    setFolded(right.getBoundingClientRect().right > limit + 0.5)
  }

  onMount(() => {
    // The first frame lays the window out anyway.
    requestAnimationFrame(fit)
    // `defer` skips the first run, which the animation frame above takes care of.
    createEffect(on([windowWidth, currentProject], fit, { defer: true }))
    // Watches the right part and not the menus, so folding them does not call `fit` again without
    // end.
    const content = new MutationObserver(fit)
    content.observe(right, { childList: true, subtree: true, characterData: true })
    // Text changes its width when its font arrives, and neither the effect nor the observer would
    // notice that.
    void document.fonts.ready.then(fit)
    onCleanup(() => content.disconnect())
  })

  // Which menus have entries is settled once, when the bar is built; what they hold is asked for
  // anew through `entries`.
  const menus = MENUS.filter((menu) => menuEntries(menu).length > 0).map((menu) => ({
    name: menu,
    entries: () => menuEntries(menu),
  }))
  // The settings are read beside the project, which waits behind them.
  const named = () => (route().name === "settings" ? project() : currentProject())
  // Undefined without a project or before its info is there; the button and the title then show
  // the program's name.
  const name = () => named()?.info()?.name
  // The system's own bars show it.
  createEffect(() => {
    // Runs again when the name changes, so a renamed project also renames the window.
    document.title = name() ? `${name()} - Pelmor` : "Pelmor"
  })
  return (
    <header ref={bar} class={styles.bar} data-place="">
      <div class={styles.left}>
        <span class={styles.mark} data-tip="Pelmor">
          <Mark />
        </span>
        <MenuBar folded={isFolded()} menus={menus} />
      </div>
      <button type="button" class={styles.search} aria-label="Search commands" onClick={() => run("view.search")}>
        <Icon name="search" size={14} />
        <span>{name() ?? "Pelmor"}</span>
        <kbd>{keysOf("view.search")}</kbd>
      </button>
      <div ref={right} class={styles.right}>
        <UpdateEntry />
        <Show keyed when={currentProject()}>
          {(project) => (
            <>
              <LayoutTabs />
              <nav aria-label="Window">
                <CommandButton command="view.sidebar" />
                <CommandButton command="view.right" />
                <span class={styles.rule} />
                <CommandButton command="edit.undo" tip={historyTip("Undo", project.edits.undoState().undoLabel)} />
                <CommandButton command="edit.redo" tip={historyTip("Redo", project.edits.undoState().redoLabel)} />
                <span class={styles.rule} />
                <Button
                  kind="quiet"
                  icon="sparkle"
                  aria-pressed={commandOf("view.agent")?.isChecked?.()}
                  tip={chatOpen() ? "Hide the Agent chat" : "Show the Agent chat"}
                  data-keys={keysOf("view.agent")}
                  onClick={() => run("view.agent")}
                >
                  Agent
                  <Show when={waitingChats().length > 0}>
                    <WaitingMark />
                  </Show>
                </Button>
              </nav>
            </>
          )}
        </Show>
      </div>
    </header>
  )
}

/**
 * With a step "Move" the tip is "Undo: Move"; without one it is "Nothing to undo".
 */
const historyTip = (verb: string, step: string | undefined) =>
  step ? `${verb}: ${step}` : `Nothing to ${verb.toLowerCase()}`
