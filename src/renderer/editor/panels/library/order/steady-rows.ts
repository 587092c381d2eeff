import type { ListRow } from "./bin-tree"

/** What a row is called while it is renamed. */
export const rowKey = ({ bin, asset }: ListRow): string => (bin ? `bin:${bin.id}` : asset.path)

/**
 * Keeps the objects of rows that show the same, and that of the one being renamed whatever is learnt of its file: a row
 * that is drawn anew takes the name that somebody is typing with it.
 */
export function steadyRows(before: readonly ListRow[], now: readonly ListRow[], renaming: string | null): ListRow[] {
  const known = new Map(before.map((row) => [`${row.depth} ${rowKey(row)}`, row]))
  return now.map((row) => {
    const old = known.get(`${row.depth} ${rowKey(row)}`)
    const isHeld = rowKey(row) === renaming
    return old && (isHeld || (old.bin === row.bin && old.asset === row.asset)) ? old : row
  })
}
