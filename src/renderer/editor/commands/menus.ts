/*
 * Builds menu rows from the offered commands, anew on each call, so labels, ticks and greyed rows
 * are those of that moment.
 */
import { grouped, type MenuEntry } from "../ui/menu/entries"
import { allCommands, type Command, isEnabled, labelOf, run } from "./command"
import { keysOf } from "./keys/bindings"
import { type MenuName, SUBMENUS } from "./menu-names"

/** What a menu holds now. A submenu without rows isn't there. */
export function menuEntries(menu: MenuName): MenuEntry[] {
  const rows = allCommands().filter((command) => command.menu === menu)
  const submenus = SUBMENUS.filter((submenu) => submenu.menu === menu)
    .map(({ name, group }) => ({ name, group, rows: rows.filter(({ submenu }) => submenu === name) }))
    .filter(({ rows }) => rows.length > 0)
  // A command's `submenu` has to stand in `SUBMENUS` under the same menu, or its row lands neither
  // here nor in a submenu.
  const own = rows.filter(({ submenu }) => submenu === undefined)
  // Submenus are grouped together with plain commands: Trim joins the commands of group 6 in Clip.
  // No group counts as 0.
  return grouped(
    [...own, ...submenus],
    ({ group = 0 }) => group,
    (item) =>
      "rows" in item
        ? { label: item.name, items: grouped(item.rows, ({ group = 0 }) => group, commandEntry) }
        : commandEntry(item),
  )
}

/** A command as a row of any menu. */
export function commandEntry(command: Command): MenuEntry {
  return {
    label: labelOf(command),
    hint: keysOf(command.id),
    disabled: !isEnabled(command),
    checked: command.isChecked?.(),
    run: () => run(command.id),
  }
}
