import { type Accessor, batch, createMemo, createSignal } from "solid-js"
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

/** What a library holds. */
export interface Listing {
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
  /** Files that come back online in the next seconds are no news: somebody has just found them. */
  expectBack(): void
}

const FOUND_WITHIN_MS = 5000
const NO_ASSETS: readonly Asset[] = []
const NO_BINS: readonly Bin[] = []

/** `onReceived` runs with each listing that comes. */
export function createListing(id: string, main: Main, scope: ProjectScope, onReceived: (now: Library) => void) {
  const [listed, setListed] = createSignal<Library | null>(null)
  /** What has been asked for since the last listing. */
  const [underway, setUnderway] = createSignal<readonly BinOp[]>([])
  const [owner, setOwner] = createSignal<LibraryOwner | null>(null)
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
    onReceived(now)
  }

  function tellNews(before: Library, now: Library): void {
    const news = offlineNews(before.assets, now.assets)
    if (news && (news.kind === "error" || Date.now() >= expectedUntil)) notify(news.text, news.kind)
  }

  return {
    data,
    assets,
    bins,
    asset: (path: string) => byPath().get(path),
    owner,
    load,
    changeBins,
    expectBack(): void {
      expectedUntil = Date.now() + FOUND_WITHIN_MS
    },
    /** Whoever waits for a listing hears no more of it. */
    end(): void {
      hasEnded = true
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
