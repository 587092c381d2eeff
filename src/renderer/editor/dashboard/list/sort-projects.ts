/*
 * Orders project rows by last opening, newest first, or by name.
 */
import { byName } from "../../ui/lists/by-name"

export type ProjectSort = "opened" | "name"

interface Row {
  name: string
  openedAt?: number
}

const byTitle = (a: Row, b: Row) => byName(a.name, b.name)

/** Those that were never opened come last. */
const byOpened = (a: Row, b: Row) => (b.openedAt ?? 0) - (a.openedAt ?? 0) || byTitle(a, b)

/**
 * `toSorted` returns a new array, so the rows passed in keep their order.
 */
export function sortProjects<Sorted extends Row>(rows: readonly Sorted[], sort: ProjectSort): Sorted[] {
  return rows.toSorted(sort === "name" ? byTitle : byOpened)
}
