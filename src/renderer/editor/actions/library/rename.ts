/*
 * Renames a bin or a file from the key of its row. A bin goes by its id; a file keeps its folder
 * and gets a new last part. The view follows the row from its old key to the new one while the
 * main process renames, and for a project's file the clips that play it are sent along.
 */
import { parseAddress } from "../../../../shared/media/src-name"
import { displayName } from "../../elements/names"
import type { EditorProject } from "../../project/editor-project"
import { skippedSentence } from "../../project/edits/refusals"
import type { LibraryView } from "../../project/library/library-view"
import { attempt, notify } from "../../ui/toast"
import { renameBin } from "./bins"
import { fileUses } from "./file-uses"

/** Gives a file or a bin, by the key of its row, the name that was typed. Elements that play the file go on doing so. */
export async function rename(project: EditorProject, view: LibraryView, key: string, typed: string): Promise<void> {
  const name = typed.trim()
  if (name === "") return
  if (key.startsWith("bin:")) {
    const bin = view.bins().find(({ id }) => `bin:${id}` === key)
    if (bin && bin.name !== name) await renameBin(project.libraries, bin.id, name)
    return
  }
  // A key that is no address is a path in the project's own library. Its scope stays undefined,
  // which leads to renameFile() below.
  const { scope, path } = parseAddress(key) ?? { path: key }
  // For "clips/a.mp4" this is "clips/", and typing "b.mp4" gives "clips/b.mp4". Without a slash,
  // -1 + 1 makes it empty.
  const folder = path.slice(0, path.lastIndexOf("/") + 1)
  const to = `${folder}${name}`
  if (to === path) return
  const { id, main } = project
  // The new key keeps whatever stands before the path in the old one, which counts on the path
  // being the end of the key.
  await attempt(() =>
    view.follow(key, key.slice(0, key.length - path.length) + to, () =>
      scope ? main.invoke("project:asset-library-rename", id, scope, path, to) : renameFile(project, path, to),
    ),
  )
}

async function renameFile({ main, id, picture }: EditorProject, from: string, to: string): Promise<string> {
  // The uses are looked up under the old path, so this has to happen before the rename.
  const { path, edited } = await main.invoke("project:rename-asset", id, from, to, fileUses(picture).get(from))
  if (edited.skipped.length > 0) {
    const nameOf = (source: string) => {
      const node = picture.node(source)
      return node && displayName(node)
    }
    notify(skippedSentence(edited, nameOf), "error")
  }
  // The path the main process answers with, not the one that was asked for.
  return path
}
