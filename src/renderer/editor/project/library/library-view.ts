import { type Accessor, batch, createMemo, createSelector, createSignal } from "solid-js"
import type { Library } from "../../../../shared/media/library"
import type { ProjectScope } from "../../layout/shell"
import type { Main } from "../main"
import { createListing, type Listing } from "./listing"

/** One library that the open project draws on, and what a person has picked and opened in it. None of it is kept. */
export interface LibraryView extends Listing {
  scope: ProjectScope
  /** The selected files by their library paths, in the order in which they were picked. */
  sel: Accessor<readonly string[]>
  /** Wakes only those whose answer changed. */
  isSelected(path: string): boolean
  /** The file that a range counts from. */
  anchor(): string | null
  pick(paths: readonly string[], anchor?: string | null): void
  /** Tells a row from the others, also once its file has another name. */
  idOf(key: string): unknown
  /** Has a file renamed, by a task that gives its new path. It stays selected, and a name that is typed meanwhile stays. */
  follow(from: string, to: string, rename: () => Promise<string>): Promise<void>
  /** The bin that is selected. */
  pickedBin: Accessor<string | null>
  pickBin(id: string | null): void
  /** The bin whose files show; none is the root. */
  bin: Accessor<string | undefined>
  enter(id: string | undefined): void
  /** The bins that are open in the list. */
  open: Accessor<ReadonlySet<string>>
  toggleOpen(id: string): void
  /** What is being renamed: a library path, or "bin:" and the id of a bin. */
  renaming: Accessor<string | null>
  isRenaming(key: string): boolean
  setRenaming(key: string | null): void
}

/** `onPick` runs whenever a file or a bin is picked. */
export function createLibraryView(id: string, main: Main, scope: ProjectScope, onPick: () => void) {
  const listing = createListing(id, main, scope, dropGone)
  const { bins, asset } = listing
  const [sel, setSel] = createSignal<readonly string[]>([])
  const [pickedBin, setPickedBin] = createSignal<string | null>(null)
  const [bin, setBin] = createSignal<string>()
  const [open, setOpen] = createSignal<ReadonlySet<string>>(new Set())
  const [renaming, setRenaming] = createSignal<string | null>(null)
  let anchor: string | null = null
  const ids = new Map<string, object>()

  const selected = createMemo(() => new Set(sel()))
  const isSelected = createSelector<ReadonlySet<string>, string>(selected, (path, all) => all.has(path))

  function idOf(key: string): object {
    const id = ids.get(key) ?? {}
    ids.set(key, id)
    return id
  }

  /** Selects again what a change of the library has taken out of the selection, if nothing else was picked meanwhile. */
  function keepSelected(paths: readonly string[]): void {
    if (sel().every((path) => paths.includes(path))) setSel(paths.filter((path) => asset(path) !== undefined))
  }

  async function follow(from: string, to: string, rename: () => Promise<string>): Promise<void> {
    const selected = sel()
    // The library may be listed anew before the answer comes.
    const isFree = !asset(to)
    if (isFree) ids.set(to, idOf(from))
    let renamed = from
    try {
      renamed = await rename()
      ids.set(renamed, idOf(from))
      await listing.load()
    } finally {
      batch(() => {
        if (renaming() === from) setRenaming(renamed)
        for (const path of [from, ...(isFree ? [to] : [])]) if (path !== renamed) ids.delete(path)
      })
    }
    keepSelected(selected.map((path) => (path === from ? renamed : path)))
  }

  /** Files and bins can go from under a person, by hand or by an agent. */
  function dropGone({ broken }: Library): void {
    const stands = (path: string) => asset(path) !== undefined
    if (!sel().every(stands)) setSel(sel().filter(stands))
    if (broken) return
    const isBin = (id: string) => bins().some((bin) => bin.id === id)
    if (bin() && !isBin(bin()!)) setBin(undefined)
    if (pickedBin() && !isBin(pickedBin()!)) setPickedBin(null)
  }

  return {
    ...listing,
    scope,
    sel,
    isSelected,
    anchor: () => anchor,
    pick(paths: readonly string[], from: string | null = null): void {
      anchor = from
      batch(() => {
        setSel(paths)
        setPickedBin(null)
        if (paths.length > 0) onPick()
      })
    },
    idOf,
    follow,
    pickedBin,
    pickBin(id: string | null): void {
      batch(() => {
        setPickedBin(id)
        setSel([])
        if (id !== null) onPick()
      })
    },
    bin,
    enter(id: string | undefined): void {
      batch(() => {
        setBin(id)
        setPickedBin(null)
        setSel([])
      })
    },
    open,
    toggleOpen(id: string): void {
      const next = new Set(open())
      if (!next.delete(id)) next.add(id)
      setOpen(next)
    },
    renaming,
    isRenaming(key: string): boolean {
      const at = renaming()
      return at !== null && idOf(at) === idOf(key)
    },
    setRenaming: (key: string | null) => void setRenaming(key),
  }
}
