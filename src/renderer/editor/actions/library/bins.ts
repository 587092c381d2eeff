// How the project's library is sorted.

import type { BinRequest } from "../../../../shared/media/library"
import { showPanel } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { attempt } from "../../ui/toast"

/** Makes a bin in the one in view, and starts naming it. */
export async function newBin(project: EditorProject): Promise<void> {
  showPanel("left", "assets")
  await attempt(async () => {
    const id = await project.library.changeBins({ kind: "create", parent: project.library.bin() })
    if (id) project.library.setRenaming(`bin:${id}`)
  })
}

const change = ({ library }: EditorProject, request: BinRequest) => attempt(() => library.changeBins(request))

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
