/*
 * Lists the keyboard shortcuts in a dialog, with a box to search them. The sections are built when
 * the component is created, and each change of the query filters that same full list again, so
 * deleting letters brings rows back. Closing sets the shell's flag and leaves the rest to whoever
 * shows the dialog.
 */
import { createSignal, For, Show } from "solid-js"
import { setShortcutsOpen } from "../../layout/shell"
import { Button } from "../../ui/buttons/button"
import { Dialog } from "../../ui/dialog/dialog"
import { TextBox } from "../../ui/fields/text/text-box"
import { filterShortcuts, shortcutSections } from "./sections"
import styles from "./shortcuts-dialog.module.css"

/** Every key that the editor answers. */
export function ShortcutsDialog() {
  // Built once per opening, so bindings or commands that change meanwhile show up the next time.
  const sections = shortcutSections()
  const [query, setQuery] = createSignal("")
  // A plain function and no memo: `For` and `Show` each call it and so follow the query by
  // themselves. An empty query keeps every row.
  const found = () => filterShortcuts(sections, query())
  // The Close button and the dialog's own ways of closing share this one path.
  const close = () => setShortcutsOpen(false)
  return (
    <Dialog
      title="Keyboard Shortcuts"
      width={920}
      closesOnPressBeside
      onClose={close}
      buttons={<Button onClick={close}>Close</Button>}
    >
      <TextBox
        icon="search"
        label="Search shortcuts"
        placeholder="Search by name or key"
        autofocus
        value={query()}
        onInput={({ currentTarget }) => setQuery(currentTarget.value)}
      />
      <div class={styles.room}>
        <div class={styles.sections}>
          <For each={found()}>
            {({ title, rows }) => (
              <section aria-label={title}>
                <h3>{title}</h3>
                <dl>
                  <For each={rows}>
                    {(row) => (
                      <div>
                        <dt>{row.title}</dt>
                        <dd>
                          <For each={row.keys}>{(keys) => <kbd>{keys}</kbd>}</For>
                        </dd>
                      </div>
                    )}
                  </For>
                </dl>
              </section>
            )}
          </For>
        </div>
        <Show when={found().length === 0}>
          <p>Nothing matches "{query()}".</p>
        </Show>
      </div>
      <p class={styles.note}>
        Keys work when the focus is not in a text field. Where a key acts on a panel, it acts on the one clicked last.
      </p>
    </Dialog>
  )
}
