import { For } from "solid-js"
import { commandOf, isEnabled, run } from "../../commands/command"
import { keysOf } from "../../commands/keys/bindings"
import { layout, layoutChanged } from "../../layout/layout-memory"
import { LAYOUTS } from "../../layout/layouts"
import { exportShown } from "../../layout/shell"
import { Icon } from "../../ui/icon"
import type { MenuEntry } from "../../ui/menu/entries"
import { MenuButton } from "../../ui/menu/menu-button"
import { windowWidth } from "../../ui/window-size"
import styles from "./layout-tabs.module.css"

/** Below this the strip is one button, so that the menus and the search keep their room. */
const STRIP_FROM_PX = 1240

/** The arrangements of the window's panels, one of them in use. */
export function LayoutTabs() {
  const commandFor = (id: string) => `layout.${id}`
  const isFolded = () => windowWidth() < STRIP_FROM_PX
  const isChosen = (id: string) => id === layout() && !exportShown()
  const chosen = () => (exportShown() ? "Export" : LAYOUTS.find(({ id }) => id === layout())?.title)

  const menu = (): MenuEntry[] => [
    ...LAYOUTS.map(({ id, title }) => ({
      label: title,
      hint: keysOf(commandFor(id)),
      checked: isChosen(id),
      run: () => run(commandFor(id)),
    })),
    { label: "Export", checked: exportShown(), run: () => run("file.export") },
    { separator: true },
    {
      label: "Reset to Saved Layout",
      hint: keysOf("layout.reset"),
      disabled: !isEnabled(commandOf("layout.reset")!),
      run: () => run("layout.reset"),
    },
  ]

  return (
    <div class={styles.layouts}>
      <div role="tablist" aria-label="Layouts" hidden={isFolded()}>
        <For each={LAYOUTS}>
          {({ id, title }) => (
            <button
              type="button"
              role="tab"
              aria-selected={isChosen(id)}
              data-changed={layoutChanged(id) ? "" : undefined}
              data-tip={`${title} layout`}
              data-keys={keysOf(commandFor(id))}
              onClick={() => run(commandFor(id))}
            >
              {title}
            </button>
          )}
        </For>
        <hr />
        <button
          type="button"
          role="tab"
          aria-selected={exportShown()}
          data-tip="Export the open scene"
          onClick={() => run("file.export")}
        >
          Export
        </button>
      </div>
      <MenuButton class={styles.menu} title={isFolded() ? "Layouts" : "Layout menu"} items={menu}>
        {isFolded() && <span>{chosen()}</span>}
        <Icon name={isFolded() ? "chevronDown" : "more"} size={14} />
      </MenuButton>
    </div>
  )
}
