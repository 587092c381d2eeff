/*
 * Turns key bindings into titled sections of rows for display, and narrows them by a query.
 * Bindings of one command, or of one title within a section, gather in a single row with several
 * keys. Rows follow the order of the commands, and sections that of the menu bar.
 */
import { allCommands, commandOf } from "../command"
import { type Binding, listedBindings } from "../keys/bindings"
import { formatKeys, IS_MAC } from "../keys/labels"
import { MENUS } from "../menu-names"
import { holdsWords } from "../search/holds-words"

interface ShortcutRow {
  title: string
  keys: string[]
}

interface ShortcutSection {
  title: string
  rows: ShortcutRow[]
}

/** Every key that the editor answers, as its bindings say, in the order of the menus. */
export function shortcutSections(isMac = IS_MAC): ShortcutSection[] {
  const order = new Map(allCommands().map(({ id }, i) => [id, i]))
  const sections = new Map<string, Map<string, ShortcutRow & { order: number }>>()
  for (const binding of listedBindings()) {
    const command = binding.command === undefined ? undefined : commandOf(binding.command)
    // The command of this binding isn't offered, so there is nothing to name the row by.
    if (binding.command !== undefined && !command) continue
    const place = command
      ? { section: command.menu ?? "Other", title: [command.submenu, command.title].filter(Boolean).join(": ") }
      : (binding as Extract<Binding, { title: string }>)
    const rows = sections.get(place.section) ?? new Map()
    sections.set(place.section, rows)
    // Rows without a command come after those with one: given 80 commands, a first such row in an
    // empty section gets 80, the next 81.
    const row = rows.get(place.title) ?? {
      title: place.title,
      keys: [],
      order: command ? order.get(command.id)! : order.size + rows.size,
    }
    rows.set(place.title, row)
    // Different bindings can read the same once formatted, and one label is enough.
    const label = formatKeys(binding.keys, isMac)
    if (!row.keys.includes(label)) row.keys.push(label)
  }
  // A section that is no menu has index -1, which `>>> 0` turns into 4294967295, so it sorts last.
  const rank = (title: string) => (MENUS as readonly string[]).indexOf(title) >>> 0
  return [...sections]
    .sort(([a], [b]) => rank(a) - rank(b))
    .map(([title, rows]) => ({
      title,
      rows: [...rows.values()].sort((a, b) => a.order - b.order).map(({ title, keys }) => ({ title, keys })),
    }))
}

/** The rows whose section, title or keys hold every word of the query. */
export function filterShortcuts(sections: readonly ShortcutSection[], query: string): ShortcutSection[] {
  // The section's title counts for each row, so a query may mix menu, name and key.
  return sections
    .map(({ title, rows }) => ({
      title,
      rows: rows.filter((row) => holdsWords([title, row.title, ...row.keys].join(" "), query)),
    }))
    .filter(({ rows }) => rows.length > 0)
}
