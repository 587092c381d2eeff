// How the project's library is sorted.

import type { BinOp } from "../../../../shared/media/sort-bins"
import { newId } from "../../../../shared/source/element-id"
import { showPanel } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import type { Libraries } from "../../project/library/libraries"
import { attempt } from "../../ui/toast"

/** Makes a bin in the one in view, and starts naming it. */
export async function newBin({ libraries }: EditorProject): Promise<void> {
  showPanel("left", "assets")
  const id = newId() + newId()
  const made = change(libraries, { kind: "create", id, parent: libraries.own.bin() })
  libraries.own.setRenaming(`bin:${id}`)
  await made
}

const change = (libraries: Libraries, op: BinOp) => attempt(() => libraries.own.changeBins(op))

export const moveAssets = (libraries: Libraries, paths: readonly string[], bin: string | undefined) =>
  change(libraries, { kind: "move-assets", paths: [...paths], bin })

export const moveBin = (libraries: Libraries, id: string, parent: string | undefined) =>
  change(libraries, { kind: "move-bin", id, parent })

export const renameBin = (libraries: Libraries, id: string, name: string) =>
  change(libraries, { kind: "rename", id, name })

/** What it held moves up into its parent. */
export const deleteBin = (libraries: Libraries, id: string) => change(libraries, { kind: "delete", id })

/** The bin above the one in view; none is the root. */
export function parentBin(libraries: Libraries): string | undefined {
  return libraries.own.bins().find(({ id }) => id === libraries.own.bin())?.parent
}

export const goUp = ({ libraries }: EditorProject) => libraries.own.enter(parentBin(libraries))
