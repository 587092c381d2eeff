import { createEffect, createMemo, createResource, createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { Portal } from "solid-js/web"
import { bridge } from "../../../host/bridge"
import { setSearchOpen } from "../../layout/shell"
import { Icon } from "../../ui/icon"
import styles from "./command-search.module.css"
import { type Entry, entriesOf, listedProjects, matching } from "./entries"

/** Every command and project, one keystroke and a word away; `more` tells what else can be done. */
export function CommandSearch(props: { more: () => readonly Entry[] }) {
  const [projects] = createResource(() => listedProjects(bridge))
  const [query, setQuery] = createSignal("")
  const [chosen, setChosen] = createSignal(0)
  const entries = createMemo(() => [...entriesOf(projects.latest ?? []), ...props.more()])
  const found = createMemo(() => matching(entries(), query()))
  const close = () => setSearchOpen(false)
  let dialog!: HTMLDialogElement
  let list!: HTMLDivElement
  onMount(() => dialog.showModal())
  onCleanup(() => dialog.close())
  createEffect(() => list.children[chosen()]?.scrollIntoView({ block: "nearest" }))

  function pick(entry: Entry | undefined): void {
    if (!entry) return
    close()
    entry.run()
  }

  function press(event: KeyboardEvent): void {
    event.stopPropagation()
    const answers: Record<string, () => void> = {
      Escape: close,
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
              aria-activedescendant={found().length > 0 ? `found-${chosen()}` : undefined}
              aria-label="Search commands and projects"
              placeholder="Search commands and projects"
              spellcheck={false}
              autofocus
              value={query()}
              onInput={({ currentTarget }) => {
                setQuery(currentTarget.value)
                setChosen(0)
              }}
            />
          </label>
          <div ref={list} id="found-commands" role="listbox" aria-label="Commands and projects">
            <For each={found()}>
              {(entry, i) => (
                <div
                  id={`found-${i()}`}
                  role="option"
                  tabIndex={-1}
                  aria-selected={i() === chosen()}
                  onPointerMove={() => setChosen(i())}
                  on:click={() => pick(entry)}
                >
                  <Icon name={entry.icon} size={14} />
                  <span>{entry.title}</span>
                  <Show when={entry.hint}>
                    <kbd>{entry.hint}</kbd>
                  </Show>
                </div>
              )}
            </For>
          </div>
          <Show when={found().length === 0}>
            <p>Nothing matches "{query()}".</p>
          </Show>
        </div>
      </dialog>
    </Portal>
  )
}
