/*
 * Shows a modal search box over the editor and runs the entry that is picked. Commands, projects
 * and what `more` brings are joined, then filtered by the query into `found`. `chosen` is an index
 * into that list, shared by the arrow keys, the pointer and the accessibility attributes. Closing
 * goes through the shell's flag, and the dialog element itself is closed on cleanup.
 */
import {
  createEffect,
  createMemo,
  createResource,
  createSelector,
  createSignal,
  onCleanup,
  onMount,
  Show,
  untrack,
} from "solid-js"
import { Portal } from "solid-js/web"
import { bridge } from "../../../host/bridge"
import { setSearchOpen } from "../../layout/shell"
import { Icon } from "../../ui/icon"
import { LongList } from "../../ui/lists/long-list"
import styles from "./command-search.module.css"
import { type Entry, entriesOf, listedProjects, matching } from "./entries"

/**
 * The list and its rows must agree on this height. The box is sized from it as well: three rows
 * make 3 * 28 + 8 = 92 px.
 */
const ROW_PX = 28

/** Every command and project, one keystroke and a word away; `more` tells what else can be done. */
export function CommandSearch(props: { more: () => readonly Entry[] }) {
  // A failed listing arrives as an empty one, so commands can still be found without projects.
  const [projects] = createResource(() => listedProjects(bridge))
  const [query, setQuery] = createSignal("")
  const [chosen, setChosen] = createSignal(0)
  // Projects are read outside `untrack`, so the list is built again when they arrive, but not when
  // a command becomes enabled or disabled.
  const entries = createMemo(() => {
    const listed = projects.latest ?? []
    // What can be done changes as the film plays on, but no row may go from under the pointer.
    return untrack(() => entriesOf(listed))
  })
  // Unlike the commands, `more` is tracked here, so its changes reach the open list.
  const found = createMemo(() => matching([...entries(), ...props.more()], query()))
  // Compares entries by identity, so that moving the choice updates the two rows concerned and not
  // the whole list.
  const isChosen = createSelector(() => found()[chosen()])
  const close = () => setSearchOpen(false)
  // Has to be read before `showModal` moves the focus into the dialog.
  const before = document.activeElement
  let hasPicked = false
  let dialog!: HTMLDialogElement
  onMount(() => dialog.showModal())
  onCleanup(() => {
    dialog.close()
    // Who looked and left types on where they were. What was picked is worked on with the editor's own keys.
    if (!hasPicked && before instanceof HTMLElement) before.focus({ preventScroll: true })
  })

  // Enter with no match passes undefined, and the search stays open.
  function pick(entry: Entry | undefined): void {
    if (!entry) return
    // Set before closing, since the cleanup that reads it may run within `close`.
    hasPicked = true
    close()
    entry.run()
  }

  function press(event: KeyboardEvent): void {
    // Keeps typed keys from bubbling on to the editor's shortcuts. This relies on the native
    // `on:keydown`, as Solid's delegated handlers run only once the event has reached the
    // document.
    event.stopPropagation()
    const answers: Record<string, () => void> = {
      Escape: close,
      // With no rows the upper bound is -1, and the outer `max` brings the index back to 0.
      ArrowDown: () => setChosen((at) => Math.max(0, Math.min(at + 1, found().length - 1))),
      ArrowUp: () => setChosen((at) => Math.max(0, at - 1)),
      Enter: () => pick(found()[chosen()]),
    }
    const answer = answers[event.key]
    if (!answer) return
    event.preventDefault()
    answer()
  }

  return (
    <Portal>
      <dialog
        ref={dialog}
        class={styles.search}
        aria-label="Search commands"
        on:keydown={press}
        on:pointerdown={({ target }) => target === dialog && close()}
      >
        <div class={styles.box}>
          <label>
            <Icon name="search" />
            <input
              type="text"
              role="combobox"
              aria-expanded="true"
              aria-controls="found-commands"
              aria-activedescendant={found().length > 0 ? "found-command" : undefined}
              aria-label="Search commands and projects"
              placeholder="Search commands and projects"
              spellcheck={false}
              autofocus
              value={query()}
              onInput={({ currentTarget }) => {
                setQuery(currentTarget.value)
                // The old index would point at an unrelated row of the new result, or past its
                // end.
                setChosen(0)
              }}
            />
          </label>
          <div
            class={styles.found}
            style={{ height: `${found().length * ROW_PX + 8}px` }}
            hidden={found().length === 0}
          >
            <LongList
              ref={(scrollTo) => createEffect(() => scrollTo(chosen()))}
              id="found-commands"
              role="listbox"
              label="Commands and projects"
              rows={found()}
              rowPx={ROW_PX}
            >
              {(entry) => (
                <div
                  id={isChosen(entry()) ? "found-command" : undefined}
                  role="option"
                  style={{ height: `${ROW_PX}px` }}
                  tabIndex={-1}
                  aria-selected={isChosen(entry())}
                  onPointerMove={() => setChosen(found().indexOf(entry()))}
                  on:click={() => pick(entry())}
                >
                  <Icon name={entry().icon} size={14} />
                  <span>{entry().title}</span>
                  <Show when={entry().hint}>
                    <kbd>{entry().hint}</kbd>
                  </Show>
                </div>
              )}
            </LongList>
          </div>
          <Show when={found().length === 0}>
            <p>Nothing matches "{query()}".</p>
          </Show>
        </div>
      </dialog>
    </Portal>
  )
}
