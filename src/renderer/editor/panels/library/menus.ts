/*
 * Builds the menu entries that the library panel offers for a file, a bin and its own body. The
 * scope in view decides most of it: in the project scope a file can be relinked, credited or taken
 * out of the project, in other scopes it can be copied in or deleted from the library. Entries are
 * plain objects whose closures hand the work to the action modules; where that work gives a
 * promise it is dropped with void, as the menu waits for nothing.
 */
import type { Asset, Bin } from "../../../../shared/media/library"
import { addAsset, addAssets } from "../../actions/add-assets"
import { deleteBin, newBin } from "../../actions/library/bins"
import { copyIntoProject } from "../../actions/library/copy-into-project"
import { pickFiles } from "../../actions/library/import-files"
import { relink } from "../../actions/library/relink"
import { removeAssets, removeFromLibrary } from "../../actions/library/remove-files"
import { assetItem } from "../../monitor/source/source-item"
import { sourceOf } from "../../monitor/source/source-monitor"
import type { MenuEntry } from "../../ui/menu/entries"
import { attempt } from "../../ui/toast"
import type { LibraryPanel } from "./library"

const RULE: MenuEntry = { separator: true }

/** What can be done with a file, or with all that are selected. */
export function assetMenu(panel: LibraryPanel, asset: Asset): MenuEntry[] {
  const { project, view } = panel
  const { path, kind, offline, rights } = asset
  // The delete, remove and insert entries act on all of these paths, while those that need a
  // single file are disabled when there are several.
  const paths = panel.take(asset)
  const isSeveral = paths.length > 1
  const copy = (text: string) => void attempt(() => navigator.clipboard.writeText(text))
  // An offline file gets no item, and without an item the entry for the Source Monitor is left out
  // rather than disabled.
  const item = offline ? undefined : assetItem(asset)
  const open = item ? [{ label: "Open in Source Monitor", run: () => sourceOf(project).open(item) }] : []
  const insert: MenuEntry = {
    label: "Insert at Playhead",
    // The playhead is read when the entry is run, not when the menu is built.
    run: () => void (isSeveral ? addAssets(project, paths, project.playhead.time()) : addAsset(project, path, kind)),
  }
  const rename: MenuEntry = { label: "Rename", disabled: isSeveral, run: () => view.setRenaming(path) }
  const reveal: MenuEntry = { label: "Reveal in Folder", run: () => void showInFolder(panel, asset) }

  if (view.scope !== "project") {
    return [
      ...open,
      insert,
      {
        label: "Copy into Project",
        hint: "Stops using the library",
        disabled: isSeveral,
        run: () => void copyIntoProject(project, path),
      },
      RULE,
      rename,
      { label: "Copy Address", hint: path, disabled: isSeveral, run: () => copy(path) },
      reveal,
      RULE,
      { label: "Delete...", run: () => void removeFromLibrary(project, view, paths) },
    ]
  }
  const find = { label: "Relink...", disabled: isSeveral, run: () => void relink(project, { asset, src: path }) }
  const credit = rights?.attribution
  return [
    ...(offline ? [find, RULE] : []),
    ...open,
    insert,
    rename,
    ...(credit ? [{ label: "Copy Credit", run: () => copy(credit) }] : []),
    reveal,
    RULE,
    { label: "Remove from Project", run: () => void removeAssets(project, paths) },
  ]
}

/** A link shows where it stands in the project: only there may the system be asked to look. */
function showInFolder({ project, view }: LibraryPanel, { path, source }: Asset): Promise<unknown> {
  const place = view.scope === "project" ? `${project.info()?.dir}/assets/${path}` : source
  return attempt(() => project.main.invoke("app:show-item", place))
}

export function binMenu({ project, view }: LibraryPanel, { id }: Bin): MenuEntry[] {
  // Picks the bin as soon as the menu is built, before an entry is chosen. The bin: prefix below
  // matches rowKey, which keeps a bin's id apart from a file's path while renaming.
  view.pickBin(id)
  return [
    { label: "Open", run: () => view.enter(id) },
    { label: "Rename", run: () => view.setRenaming(`bin:${id}`) },
    RULE,
    { label: "Delete Bin", hint: "Keeps its files", run: () => void deleteBin(project.libraries, id) },
  ]
}

export function bodyMenu({ project, view }: LibraryPanel): MenuEntry[] {
  if (view.scope === "project") return [{ label: "New Bin", run: () => void newBin(project) }]
  return [
    { label: "Import...", run: () => void pickFiles(project, view) },
    { label: "Reveal in Folder", run: () => void revealLibrary(project, view) },
  ]
}

/**
 * In the project scope this resolves to false without asking the main process.
 */
export function revealLibrary(
  { id, main }: LibraryPanel["project"],
  { scope }: LibraryPanel["view"],
): Promise<unknown> {
  return attempt(async () => scope !== "project" && (await main.invoke("project:asset-library-reveal", id, scope)))
}
