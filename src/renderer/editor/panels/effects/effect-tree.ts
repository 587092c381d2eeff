import { holdsWords } from "../../commands/search/holds-words"
import { CATALOG, type EffectEntry, FOLDERS } from "../../elements/effects/catalog"

/** A folder, by its path, or an effect. Either stays the same however often the rows are asked for. */
export type EffectRow = string | EffectEntry

/** The rows on show. A search opens every folder that holds something that it finds. */
export function effectRows(query: string, open: ReadonlySet<string>): EffectRow[] {
  const isSearch = query.trim() !== ""
  const found = CATALOG.filter(({ path, name, words = "" }) => holdsWords([...path, name, words].join(" "), query))
  const folder = (path: string, within: () => EffectRow[]) =>
    isSearch || open.has(path) ? [path, ...within()] : [path]

  return FOLDERS.flatMap((name) => {
    const own = found.filter(({ path }) => path[0] === name)
    if (own.length === 0) return []
    const entriesOf = (inner?: string) => own.filter(({ path }) => path[1] === inner)
    const inner = new Set(own.flatMap(({ path }) => path[1] ?? []))
    return folder(name, () => [
      ...[...inner].flatMap((each) => folder(`${name}/${each}`, () => entriesOf(each))),
      ...entriesOf(),
    ])
  })
}

/** How many folders a row lies in. */
export const depthOf = (row: EffectRow): number =>
  typeof row === "string" ? row.split("/").length - 1 : row.path.length

export const nameOf = (row: EffectRow): string => (typeof row === "string" ? row.split("/").at(-1)! : row.name)
