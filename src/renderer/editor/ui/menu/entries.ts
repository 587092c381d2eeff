import type { JSX } from "solid-js"
import type { IconName } from "../icon"

export interface MenuRow {
  label: string
  /** At the row's right end, such as its shortcut. */
  hint?: string
  /** What the label names, shown at the row's right end. */
  color?: string
  disabled?: boolean
  /** A getter follows what it reads while the menu is open. */
  checked?: boolean
  /** Stays open after it ran, so that several can be changed in one go. */
  keepOpen?: boolean
  run?: () => void
  items?: MenuEntry[]
  /** An icon by its name, or whatever a picture of the row is. */
  icon?: IconName | (() => JSX.Element)
  separator?: undefined
}

export type MenuEntry = MenuRow | { separator: true }

/** Puts items in the order of their groups, with a rule between one group and the next. */
export function grouped<Item>(
  items: readonly Item[],
  groupOf: (item: Item) => number,
  entryOf: (item: Item) => MenuEntry,
): MenuEntry[] {
  const sorted = items.toSorted((a, b) => groupOf(a) - groupOf(b))
  return sorted.flatMap((item, i) => {
    const opensGroup = i > 0 && groupOf(sorted[i - 1]!) !== groupOf(item)
    return opensGroup ? [{ separator: true as const }, entryOf(item)] : [entryOf(item)]
  })
}
