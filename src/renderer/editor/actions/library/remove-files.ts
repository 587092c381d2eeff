/*
 * Takes files out of the project or deletes them from a library that projects share.
 * clearSelected() picks the way by the library on show and by whether a bin is picked. Both ways
 * for files ask first, then let the main process do the work and load the list again. They differ
 * in what use means: a project's file can go while clips play it, and the question says so, but a
 * shared file that is in use is held back before the question is asked.
 */
import { inUseSentence } from "../../../../shared/media/library"
import { parseAddress, srcFileName } from "../../../../shared/media/src-name"
import type { EditorProject } from "../../project/editor-project"
import type { LibraryView } from "../../project/library/library-view"
import type { Picture } from "../../project/picture/picture"
import { ask } from "../../ui/dialog/ask"
import { attempt, notify } from "../../ui/toast"
import { deleteBin } from "./bins"
import { fileUses } from "./file-uses"
import { itsAssets } from "./library-names"

/** Removes what is selected in the Project panel: files after a question, a bin at once, as it keeps its files. */
export async function clearSelected(project: EditorProject): Promise<void> {
  const view = project.libraries.shown()
  const bin = view.pickedBin()
  // Tested before the bin, so outside the project's own library a picked bin is ignored and the
  // selected files are meant.
  if (view.scope !== "project") return removeFromLibrary(project, view, view.sel())
  if (bin === null) return removeAssets(project, view.sel())
  // The bin is unpicked before it goes, so the view doesn't point at one that no longer exists.
  // Its id was read above.
  view.pickBin(null)
  await deleteBin(project.libraries, bin)
}

export async function removeAssets(
  { id, main, libraries, picture }: EditorProject,
  paths: readonly string[],
): Promise<void> {
  if (paths.length === 0) return
  const isSure = await ask({
    title: `Remove ${named(paths)} from the project?`,
    body: `${inUse(picture, paths)}A linked file stays where it is on disk. Footage kept for versions stays in the project so earlier versions still play (Versions shows its size). Any other file copied in moves to the Trash.`,
    list: several(paths),
    confirm: "Remove",
    danger: true,
  })
  if (!isSure) return
  await attempt(async () => {
    const failures = await main.invoke("project:remove-assets", id, [...paths])
    // Loaded even when some files failed, since the rest are gone by now.
    await libraries.own.load()
    // Each failure is a sentence to show. Of three, the first is shown in full, followed by "2
    // more of the files stay too."
    const [first, ...others] = failures
    if (first) notify(others.length === 0 ? first : `${first}. ${others.length} more of the files stay too.`, "error")
  })
}

/** Deletes files that projects share. One that a project uses stays, and says whose it is. */
export async function removeFromLibrary(
  { id, main }: EditorProject,
  view: LibraryView,
  addresses: readonly string[],
): Promise<void> {
  const files = addresses.flatMap((address) => parseAddress(address) ?? [])
  let users: string[][] = []
  const areKnown = await attempt(async () => {
    // All files are asked about at once, and a single failed answer fails the whole step.
    users = await Promise.all(
      files.map(({ scope, path }) => main.invoke("project:asset-library-users", id, scope, path)),
    )
  })
  // Without knowing who uses the files, nothing is deleted.
  if (!areKnown) return
  const kept = addresses.filter((_, i) => users[i]!.length > 0)
  if (kept.length > 0) {
    // Only the first file that stays is explained in full; the others are just counted.
    const why = inUseSentence(kept[0]!, users.find(({ length }) => length > 0)!, "deleted")
    notify(kept.length === 1 ? why : `${why} ${kept.length - 1} more of the files are in use too.`, "error")
  }
  // Files in use don't stop the rest: the question below is about the free ones only.
  const free = addresses.filter((_, i) => users[i]!.length === 0)
  if (free.length === 0) return

  const isSure = await ask({
    title: `Delete ${named(free)} from ${itsAssets(view)}?`,
    body:
      free.length === 1
        ? "No project uses it, and it moves to the Trash."
        : "No project uses them, and they move to the Trash.",
    list: several(free),
    confirm: "Delete",
    danger: true,
  })
  if (!isSure) return
  for (const { scope, path } of free.flatMap((address) => parseAddress(address) ?? [])) {
    // One after another, each in an attempt of its own, so that one failure doesn't keep the
    // others from being deleted.
    await attempt(() => main.invoke("project:asset-library-remove", id, scope, path))
  }
  await view.load()
}

/** Nobody should find out from the film that a clip played the file. */
function inUse(picture: Picture, paths: readonly string[]): string {
  const uses = fileUses(picture)
  // Adds up uses over all the files: one played by two clips and one played by a single clip make
  // 3.
  const count = paths.reduce((sum, path) => sum + (uses.get(path)?.length ?? 0), 0)
  if (count === 0) return ""
  const them = paths.length === 1 ? "it" : "them"
  // The verb follows the number of clips, "them" the number of files. The space at the end is
  // needed, as the body of the question goes on right after it.
  return count === 1
    ? `1 clip plays ${them}. It keeps its place and length, and shows as offline. `
    : `${count} clips play ${them}. They keep their place and length, and show as offline. `
}

const named = (paths: readonly string[]) => (paths.length === 1 ? srcFileName(paths[0]!) : `${paths.length} files`)

/**
 * No list for a single file, because the title already names it.
 */
const several = (paths: readonly string[]) => (paths.length > 1 ? paths.map(srcFileName) : undefined)
