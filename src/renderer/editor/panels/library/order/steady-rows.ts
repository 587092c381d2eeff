import type { ListRow } from "./bin-tree"

/** What a row is called while it is renamed. */
export const rowKey = ({ bin, asset }: ListRow): string => (bin ? `bin:${bin.id}` : asset.path)

/** Keeps the objects of rows that show the same, so that none is drawn anew under somebody's hand. */
export function steadyRows(before: readonly ListRow[], now: readonly ListRow[]): ListRow[] {
  const known = new Map(before.map((row) => [`${row.depth} ${rowKey(row)}`, row]))
  return now.map((row) => {
    const old = known.get(`${row.depth} ${rowKey(row)}`)
    return old && old.bin === row.bin && old.asset === row.asset ? old : row
  })
}
