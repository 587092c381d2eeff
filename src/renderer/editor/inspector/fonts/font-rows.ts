// What the font menu lists for a query, and how one goes through it.

import type { FontFamily } from "../../../../shared/fonts/fonts"

export type FontRow =
  | { kind: "heading"; label: string }
  | { kind: "family"; family: string; isRecent?: boolean }
  /** Back to the family that draws when none is written. */
  | { kind: "default"; family: string }
  /** A name that isn't installed here. */
  | { kind: "custom"; family: string }

const RECENT_MAX = 8

export function fontRows(
  families: readonly FontFamily[],
  query: string,
  recent: readonly string[],
  defaultFamily?: string,
): FontRow[] {
  const sought = keyOf(query)
  if (sought) return found(families, sought) ?? [{ kind: "custom", family: query.trim() }]
  const installed = new Set(families.map(({ family }) => keyOf(family)))
  const lately = recent.filter((family) => installed.has(keyOf(family)))
  const all = families.map(({ family }): FontRow => ({ kind: "family", family }))
  return [
    ...(defaultFamily ? [{ kind: "default" as const, family: defaultFamily }] : []),
    ...(lately.length > 0
      ? [
          { kind: "heading" as const, label: "Recent" },
          ...lately.map((family) => ({ kind: "family" as const, family, isRecent: true })),
          { kind: "heading" as const, label: "All fonts" },
        ]
      : []),
    ...all,
  ]
}

/** Names that begin with the text come first. Blanks don't matter: "avenirnext" finds "Avenir Next". */
function found(families: readonly FontFamily[], sought: string): FontRow[] | undefined {
  const begins = ({ family }: FontFamily) => keyOf(family).startsWith(sought)
  const holds = ({ family }: FontFamily) => {
    const name = keyOf(family)
    return name.includes(sought) || withoutBlanks(name).includes(withoutBlanks(sought))
  }
  const rows = [...families.filter(begins), ...families.filter((family) => !begins(family) && holds(family))]
  return rows.length > 0 ? rows.map(({ family }) => ({ kind: "family", family })) : undefined
}

export function pickable(row: FontRow | undefined): row is Exclude<FontRow, { kind: "heading" }> {
  return row !== undefined && row.kind !== "heading"
}

/** The next row that can be chosen, going round at the ends; from -1 the first or the last one. -1 for none. */
export function stepRow(rows: readonly FontRow[], from: number, step: number): number {
  const { length } = rows
  let at = from < 0 ? (step > 0 ? 0 : length - 1) : mod(from + step, length)
  for (let tried = 0; tried < length; tried++) {
    if (pickable(rows[at])) return at
    at = mod(at + (from < 0 ? Math.sign(step) : step), length)
  }
  return -1
}

/** The row of a family, rather among all fonts than among the recent ones. Absent is the default row. */
export function rowOf(rows: readonly FontRow[], family: string | undefined): number {
  if (!family) return rows.findIndex(({ kind }) => kind === "default")
  const isIt = (row: FontRow) => (row.kind === "family" || row.kind === "custom") && keyOf(row.family) === keyOf(family)
  const own = rows.findLastIndex((row) => isIt(row) && !(row.kind === "family" && row.isRecent))
  return own >= 0 ? own : rows.findLastIndex(isIt)
}

export function pushRecent(recent: readonly string[], family: string): string[] {
  return [family, ...recent.filter((name) => keyOf(name) !== keyOf(family))].slice(0, RECENT_MAX)
}

export function familyNamed(families: readonly FontFamily[], name: string | undefined): FontFamily | undefined {
  return name === undefined ? undefined : families.find(({ family }) => keyOf(family) === keyOf(name))
}

/** Names compare by this. */
const keyOf = (name: string) => name.trim().toLowerCase()
const withoutBlanks = (name: string) => name.replace(/\s/g, "")
const mod = (value: number, length: number) => ((value % length) + length) % length
