import { type Accessor, batch, createMemo, createSelector, createSignal } from "solid-js"
import type { Answered } from "../../../../main/ipc/channels"
import type { Asset, Bin, Library } from "../../../../shared/media/library"
import { applyBinOp, type BinOp } from "../../../../shared/media/sort-bins"
import type { ProjectScope } from "../../layout/shell"
import { errText, notify } from "../../ui/toast"
import type { Main } from "../main"
import { offlineNews } from "./offline-news"
import { steadyListing } from "./steady-listing"

/** The folder of a library that projects share, and the workspace that it belongs to. */
export type LibraryOwner = Pick<Answered<"project:asset-library">, "root" | "workspace">

/** One library that the open project draws on, and what a person has picked and opened in it. None of it is kept. */
export interface LibraryView {
  scope: ProjectScope
  /** As it was listed last; nothing until it was first. */
  data: Accessor<Library | null>
  assets(): readonly Asset[]
  bins(): readonly Bin[]
  /** The file at a library path. */
  asset(path: string): Asset | undefined
  owner: Accessor<LibraryOwner | null>
  /** Lists it again. */
  load(): Promise<void>
  /** Changes how it is sorted, which shows at once. */
  changeBins(op: BinOp): Promise<void>

  /** The selected files by their library paths, in the order in which they were picked. */
  sel: Accessor<readonly string[]>
  /** Wakes only those whose answer changed. */
  isSelected(path: string): boolean
  /** The file that a range counts from. */
  anchor(): string | null
  pick(paths: readonly string[], anchor?: string | null): void
  /** Selects again what a change of the library has taken out of the selection, if nothing else was picked meanwhile. */
  keepSelected(paths: readonly string[]): void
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
  setRenaming(key: string | null): void
  /** Files that come back online in the next seconds are no news: somebody has just found them. */
  expectBack(): void
}

const FOUND_WITHIN_MS = 5000
const NO_ASSETS: readonly Asset[] = []
const NO_BINS: readonly Bin[] = []

/** `onPick` runs whenever a file or a bin is picked. */
export function createLibraryView(id: string, main: Main, scope: ProjectScope, onPick: () => void) {
  const [listed, setListed] = createSignal<Library | null>(null)
  /** What has been asked for since the last listing. */
  const [underway, setUnderway] = createSignal<readonly BinOp[]>([])
  const [owner, setOwner] = createSignal<LibraryOwner | null>(null)
  const [sel, setSel] = createSignal<readonly string[]>([])
  const [pickedBin, setPickedBin] = createSignal<string | null>(null)
  const [bin, setBin] = createSignal<string>()
  const [open, setOpen] = createSignal<ReadonlySet<string>>(new Set())
  const [renaming, setRenaming] = createSignal<string | null>(null)
  let anchor: string | null = null
  /** The last listing that tells which files are away: a list with a mistake in it doesn't. */
  let sound: Library | undefined
  let reading: Promise<void> | undefined
  let next: Promise<void> | undefined
  let hasEnded = false
  let expectedUntil = 0

  const data = createMemo((before: Library | null) => {
    const now = listed()
    return now && steadyListing(before, underway().reduce(resorted, now))
  }, null)
  const assets = () => data()?.assets ?? NO_ASSETS
  const bins = () => data()?.bins ?? NO_BINS
  const byPath = createMemo(() => new Map(assets().map((asset) => [asset.path, asset])))
  const selected = createMemo(() => new Set(sel()))
  const isSelected = createSelector<ReadonlySet<string>, string>(selected, (path, all) => all.has(path))

  async function list(): Promise<[Library, LibraryOwner | null]> {
    if (scope === "project") return [await main.invoke("project:assets", id), null]
    const { assets, root, workspace } = await main.invoke("project:asset-library", id, scope)
    return [
      { folders: [], assets, bins: [] },
      { root, workspace },
    ]
  }

  async function read(): Promise<void> {
    try {
      const [listing, owner] = await list()
      if (!hasEnded) batch(() => receive(listing, owner))
    } catch (error) {
      if (!hasEnded) notify(errText(error), "error")
    }
  }

  /** However often it is asked for, the library is listed one time after the other, and once more for all who came late. */
  function load(): Promise<void> {
    if (!reading) {
      reading = read().finally(() => {
        reading = undefined
      })
      return reading
    }
    next ??= reading.then(() => {
      next = undefined
      return load()
    })
    return next
  }

  async function changeBins(op: BinOp): Promise<void> {
    const end = () => setUnderway(underway().filter((each) => each !== op))
    setUnderway([...underway(), op])
    try {
      await main.invoke("project:bins", id, op)
      void load().then(end)
    } catch (error) {
      end()
      throw error
    }
  }

  function receive(listing: Library, owner: LibraryOwner | null): void {
    const now = steadyListing(data(), listing)
    setListed(now)
    setOwner(owner)
    if (!now.broken) {
      if (scope === "project" && sound) tellNews(sound, now)
      sound = now
    }

    // Files and bins can go from under a person, by hand or by an agent.
    const stands = (path: string) => byPath().has(path)
    if (!sel().every(stands)) setSel(sel().filter(stands))
    if (now.broken) return
    const isBin = (id: string) => bins().some((bin) => bin.id === id)
    if (bin() && !isBin(bin()!)) setBin(undefined)
    if (pickedBin() && !isBin(pickedBin()!)) setPickedBin(null)
  }

  function tellNews(before: Library, now: Library): void {
    const news = offlineNews(before.assets, now.assets)
    if (news && (news.kind === "error" || Date.now() >= expectedUntil)) notify(news.text, news.kind)
  }

  return {
    scope,
    data,
    assets,
    bins,
    asset: (path: string) => byPath().get(path),
    owner,
    load,
    changeBins,
    /** Whoever waits for a listing hears no more of it. */
    end(): void {
      hasEnded = true
    },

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
    keepSelected(paths: readonly string[]): void {
      if (sel().every((path) => paths.includes(path))) setSel(paths.filter((path) => byPath().has(path)))
    },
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
    setRenaming: (key: string | null) => void setRenaming(key),
    expectBack(): void {
      expectedUntil = Date.now() + FOUND_WITHIN_MS
    },
  }
}

/** A library as it will be listed after a change; as it is where the change can't be made. */
function resorted(library: Library, op: BinOp): Library {
  try {
    const { bins, assets } = applyBinOp(library, op)
    return { ...library, bins: [...bins], assets: [...assets] }
  } catch {
    return library
  }
}
