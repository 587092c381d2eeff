import { onFirstUse } from "../../ui/on-first-use"

export type ProjectSort = "opened" | "name"

interface Row {
  name: string
  openedAt?: number
}

const names = onFirstUse(() => new Intl.Collator(undefined, { numeric: true, sensitivity: "base" }))

/** As people look for a name: "Cut 9" comes before "cut 10". */
export const byName = (a: Row, b: Row) => names().compare(a.name, b.name)

/** Those that were never opened come last. */
const byOpened = (a: Row, b: Row) => (b.openedAt ?? 0) - (a.openedAt ?? 0) || byName(a, b)

export function sortProjects<Sorted extends Row>(rows: readonly Sorted[], sort: ProjectSort): Sorted[] {
  return rows.toSorted(sort === "name" ? byName : byOpened)
}
