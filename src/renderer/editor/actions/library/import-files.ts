import { srcFileName } from "../../../../shared/media/src-name"
import { counted } from "../../../../shared/numbers"
import { currentProject } from "../../commands/command"
import { setProjectScope, showPanel } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import type { LibraryView } from "../../project/library/library-view"
import { attempt, notify } from "../../ui/toast"
import { moveAssets } from "./bins"
import { folderFor } from "./import-folder"
import { itsAssets } from "./library-names"

/** Asks for files of the computer, brings them into a library, and shows them there. */
export function pickFiles(project: EditorProject, view: LibraryView = project.libraries.own): Promise<boolean> {
  return attempt(async () => {
    const files = await project.main.invoke("project:pick-files")
    if (files.length === 0) return
    const added = await importInto(project, view, files)
    if (project !== currentProject()) return
    if (added.length > 0) view.pick(added)
    setProjectScope(view.scope)
    showPanel("left", "assets")
  })
}

/** The project's own library links files where they lie; the others take copies. */
export function importInto(
  project: EditorProject,
  view: LibraryView,
  files: readonly string[],
  bin?: string,
): Promise<readonly string[]> {
  return view.scope === "project" ? importFiles(project, files, bin) : importToLibrary(project, view, files)
}

/** Links files into the project's library, and sorts them into a bin: the one in view, if no other. Gives their library paths. */
export async function importFiles(
  { libraries, id, main }: EditorProject,
  files: readonly string[],
  bin = libraries.own.bin(),
): Promise<string[]> {
  if (files.length === 0) return []

  const before = new Set(libraries.own.assets().flatMap(({ path }) => placesIn(path)))
  let paths: string[] = []
  await attempt(async () => {
    const folders = [...new Set(files.map(folderFor))]
    const link = (folder: string) => {
      const group = files.filter((file) => folderFor(file) === folder)
      return main.invoke("project:link-assets", id, group, folder || undefined)
    }
    paths = (await Promise.all(folders.map(link))).flat()
    const added = paths.filter((path) => !before.has(path)).length
    const isSorted = bin === undefined || (await moveAssets(libraries, paths, bin))
    await libraries.own.load()
    if (isSorted)
      notify(added > 0 ? `Linked ${counted(added, "file")} into the library.` : "That is in the library already.")
  })
  return paths
}

/** A file and the folders that it lies in: one that is linked is listed by its files. */
const placesIn = (path: string) => path.split("/").map((_, i, names) => names.slice(0, i + 1).join("/"))

async function importToLibrary({ id, main }: EditorProject, view: LibraryView, files: readonly string[]) {
  const { scope } = view
  let added: readonly string[] = []
  if (files.length === 0 || scope === "project") return added
  await attempt(async () => {
    added = await main.invoke("project:asset-library-import", id, scope, [...files])
    await view.load()
    view.pick(added)
    const what = added.length === 1 ? srcFileName(added[0]!) : `${added.length} files`
    notify(`Copied ${what} into ${itsAssets(view)}.`)
  })
  return added
}
