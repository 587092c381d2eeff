import { Show } from "solid-js"
import { commandOf, isEnabled, run } from "../../commands/command"
import { keysOf } from "../../commands/keys/bindings"
import { layout } from "../../layout/layout-memory"
import { LAYOUTS } from "../../layout/layouts"
import { exportShown } from "../../layout/shell"
import { Tabs } from "../../ui/buttons/tabs"
import { Icon } from "../../ui/icon"
import type { MenuEntry } from "../../ui/menu/entries"
import { MenuButton } from "../../ui/menu/menu-button"
import { windowWidth } from "../../ui/window-size"
import styles from "./layout-tabs.module.css"

/** Below this the strip is one button, so that the menus and the search keep their room. */
const STRIP_FROM_PX = 1240

const EXPORT = "file.export"

/** What the window can be arranged for, by the commands that do it. */
const TABS = [
  ...LAYOUTS.map(({ id, title }) => ({ id: `layout.${id}`, label: title, tip: `${title} layout` })),
  { id: EXPORT, label: "Export", tip: "Export the open scene" },
]

/** The arrangements of the window's panels, one of them in use. */
export function LayoutTabs() {
  const tabs = TABS.map((tab) => ({ ...tab, keys: keysOf(tab.id) }))
  const isFolded = () => windowWidth() < STRIP_FROM_PX
  const chosen = () => (exportShown() ? EXPORT : `layout.${layout()}`)

  const menu = (): MenuEntry[] => [
    ...tabs.map(({ id, label, keys }) => ({ label, hint: keys, checked: id === chosen(), run: () => run(id) })),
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
      <Show when={!isFolded()}>
        <Tabs label="Layouts" tabs={tabs} chosen={chosen()} onChoose={run} />
      </Show>
      <MenuButton class={styles.menu} title={isFolded() ? "Layouts" : "Layout menu"} items={menu}>
        {isFolded() && <span>{tabs.find(({ id }) => id === chosen())?.label}</span>}
        <Icon name={isFolded() ? "chevronDown" : "more"} size={14} />
      </MenuButton>
    </div>
  )
}
