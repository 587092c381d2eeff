import { createEffect, createMemo, createSignal } from "solid-js"
import type { AssetKind } from "../../../../shared/media/assets"
import type { Asset } from "../../../../shared/media/library"
import { addAsset } from "../../actions/add-assets"
import { moveAssets } from "../../actions/library/bins"
import { relink } from "../../actions/library/relink"
import { jumpToSelection } from "../../actions/selection/select"
import { projectSort, projectView } from "../../layout/shell"
import { assetItem } from "../../monitor/source/source-item"
import { sourceOf } from "../../monitor/source/source-monitor"
import type { EditorProject } from "../../project/editor-project"
import type { LibraryView } from "../../project/library/library-view"
import { pickRows } from "../../ui/lists/pick-rows"
import { countIn, type ListRow, listRows } from "./order/bin-tree"
import { countLabel, type KindFilter, kindsIn, searchAssets } from "./order/search"
import { readSort } from "./order/sort-assets"

export type LibraryPanel = ReturnType<typeof createLibraryPanel>

/** Captions that the scene has already are opened: it would say everything twice. */
function goToCaptions(project: EditorProject, path: string): boolean {
  const shown = [...(project.picture.scene()?.walk() ?? [])].find(({ props, source }) => source && props.src === path)
  if (!shown) return false
  project.selection.set([shown.source])
  jumpToSelection(project, "start")
  return true
}

const NONE_OPEN: ReadonlySet<string> = new Set()

/** What one tab of the Project panel shows of its library. */
export function createLibraryPanel(project: EditorProject, view: LibraryView) {
  const [query, setQuery] = createSignal("")
  const [wanted, setKind] = createSignal<KindFilter>("all")
  const kinds = createMemo(() => kindsIn(view.assets()))
  // Of the files of a kind the last one may go.
  const kind = createMemo((): KindFilter => (kinds().includes(wanted() as AssetKind) ? wanted() : "all"))
  const isSearching = () => query().trim() !== "" || kind() !== "all"
  const sort = createMemo(() => readSort(projectSort()))
  const count = createMemo(() => countIn(view.bins(), view.assets()))

  const rows = createMemo((): ListRow[] => {
    const [bins, assets, bin] = [view.bins(), view.assets(), view.bin()]
    const open = projectView() === "list" ? view.open() : NONE_OPEN
    return isSearching()
      ? searchAssets(bins, assets, { bin, query: query(), kind: kind() }, sort()).map((asset) => ({ asset, depth: 0 }))
      : listRows(bins, assets, bin, open, sort())
  })

  // A search finds no bins, and a new one wants its name.
  createEffect(() => {
    if (!view.renaming()?.startsWith("bin:")) return
    setQuery("")
    setKind("all")
  })

  return {
    project,
    view,
    query,
    setQuery,
    kinds,
    kind,
    setKind,
    isSearching,
    sort,
    rows,
    /** How many files a bin holds, with those below it. */
    countIn: (bin: string | undefined) => count()(bin),
    countText: () =>
      countLabel(count()(view.bin()), {
        shown: isSearching() ? rows().length : undefined,
        selected: view.sel().length,
      }),

    click({ path }: Asset, { shiftKey, metaKey, ctrlKey }: MouseEvent | KeyboardEvent): void {
      const order = rows().flatMap(({ asset }) => asset?.path ?? [])
      const now = { picked: [...view.sel()], anchor: view.anchor() }
      const keys = { isRange: shiftKey, isToggle: !shiftKey && (metaKey || ctrlKey) }
      const next = pickRows(order, now, path, keys)
      view.pick(next.picked, next.anchor)
    },
    /** What a menu or a drag takes along: the selection, or a file outside of it alone. */
    take({ path }: Asset): readonly string[] {
      if (!view.isSelected(path)) view.pick([path], path)
      return view.sel()
    },
    /** What goes out of view with it is no longer selected: Delete would take it unseen. */
    moveInto(bin: string | undefined, paths: readonly string[]): void {
      void moveAssets(project.libraries, paths, bin)
      const isShown = (path: string) => rows().some(({ asset }) => asset?.path === path)
      view.pick(view.sel().filter(isShown), view.anchor())
    },
    use(asset: Asset): unknown {
      const { path, kind, offline } = asset
      if (offline) return relink(project, { asset, src: path })
      const item = assetItem(asset)
      if (item) return sourceOf(project).open(item)
      const isShown = kind === "transcript" && goToCaptions(project, path)
      return isShown || addAsset(project, path, kind)
    },
  }
}
