// How the project's library is sorted.

import type { BinOp } from "../../../../shared/media/sort-bins"
import { newId } from "../../../../shared/source/element-id"
import { showPanel } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { attempt } from "../../ui/toast"

/** Makes a bin in the one in view, and starts naming it. */
export async function newBin(project: EditorProject): Promise<void> {
  showPanel("left", "assets")
  const id = newId() + newId()
  const made = change(project, { kind: "create", id, parent: project.library.bin() })
  project.library.setRenaming(`bin:${id}`)
  await made
}

const change = ({ library }: EditorProject, op: BinOp) => attempt(() => library.changeBins(op))

export const moveAssets = (project: EditorProject, paths: readonly string[], bin: string | undefined) =>
  change(project, { kind: "move-assets", paths: [...paths], bin })

export const moveBin = (project: EditorProject, id: string, parent: string | undefined) =>
  change(project, { kind: "move-bin", id, parent })

export const renameBin = (project: EditorProject, id: string, name: string) =>
  change(project, { kind: "rename", id, name })

/** What it held moves up into its parent. */
export const deleteBin = (project: EditorProject, id: string) => change(project, { kind: "delete", id })

/** The bin above the one in view; none is the root. */
export function parentBin({ library }: EditorProject): string | undefined {
  return library.bins().find(({ id }) => id === library.bin())?.parent
}

export const goUp = (project: EditorProject) => project.library.enter(parentBin(project))
