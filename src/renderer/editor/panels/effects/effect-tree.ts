import { CATALOG, type EffectEntry, FOLDERS } from "../../elements/effects/catalog"

export type EffectRow = FolderRow | EntryRow

export interface FolderRow {
  /** Its path. */
  folder: string
  name: string
  depth: number
  isOpen: boolean
}

export interface EntryRow {
  entry: EffectEntry
  depth: number
}

/** The rows on show. A search opens every folder that holds something that it finds. */
export function effectRows(query: string, open: ReadonlySet<string>): EffectRow[] {
  const words = query.trim().toLowerCase().split(/\s+/).filter(Boolean)
  const isSearching = words.length > 0
  const found = CATALOG.filter(({ path, name }) => {
    const text = [...path, name].join(" ").toLowerCase()
    return words.every((word) => text.includes(word))
  })

  function folder(key: string, name: string, depth: number, within: () => EffectRow[]): EffectRow[] {
    const isOpen = isSearching || open.has(key)
    return [{ folder: key, name, depth, isOpen }, ...(isOpen ? within() : [])]
  }
  const rows = (entries: readonly EffectEntry[], depth: number) => entries.map((entry): EffectRow => ({ entry, depth }))

  return FOLDERS.flatMap((name) => {
    const own = found.filter(({ path }) => path[0] === name)
    if (isSearching && own.length === 0) return []
    const inner = new Set(own.flatMap(({ path }) => path[1] ?? []))
    return folder(name, name, 0, () => [
      ...[...inner].flatMap((sub) => {
        return folder(`${name}/${sub}`, sub, 1, () =>
          rows(
            own.filter(({ path }) => path[1] === sub),
            2,
          ),
        )
      }),
      ...rows(
        own.filter(({ path }) => path[1] === undefined),
        1,
      ),
    ])
  })
}
