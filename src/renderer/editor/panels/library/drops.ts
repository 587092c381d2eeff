// What can be dropped into the Project panel: its own files and bins onto bins, and files from the computer anywhere.

import type { Bin } from "../../../../shared/media/library"
import { moveBin } from "../../actions/library/bins"
import { droppedPaths, hasFiles } from "../../actions/library/drop-files"
import { importFiles, importInto } from "../../actions/library/import-files"
import { droppedAssets, hasAssets } from "../../elements/asset-drag"
import type { LibraryPanel } from "./library"

const BIN_TYPE = "application/x-pelmor-bin"

export function dragBin({ dataTransfer }: DragEvent, { id }: Bin): void {
  dataTransfer!.setData(BIN_TYPE, id)
  dataTransfer!.effectAllowed = "move"
}

const isSorted = (event: DragEvent) => hasAssets(event) || event.dataTransfer!.types.includes(BIN_TYPE)

/** The one place that would take the drop now. */
let aim: Element | null = null

function aimAt(place: Element | null): void {
  if (place === aim) return
  aim?.removeAttribute("data-drop")
  place?.setAttribute("data-drop", "")
  aim = place
}

/** Makes an element take what `takes` says, and marks it with `data-drop` meanwhile. */
function target(takes: (event: DragEvent) => boolean, drop: (event: DragEvent) => void) {
  return {
    "on:dragover"(event: DragEvent): void {
      if (!takes(event)) return
      event.preventDefault()
      event.stopPropagation()
      aimAt(event.currentTarget as Element)
    },
    "on:dragleave"(event: DragEvent & { currentTarget: HTMLElement }): void {
      if (event.currentTarget === aim && !aim.contains(event.relatedTarget as Node | null)) aimAt(null)
    },
    "on:drop"(event: DragEvent): void {
      if (!takes(event)) return
      event.preventDefault()
      event.stopPropagation()
      aimAt(null)
      drop(event)
    },
  }
}

/** An element that stands for a bin, or for the root. Only the project's own library has bins. */
export function binTarget({ project, view, moveInto }: LibraryPanel, bin: () => string | undefined) {
  return target(
    (event) => view.scope === "project" && (isSorted(event) || hasFiles(event)),
    async (event) => {
      if (hasFiles(event)) {
        await importFiles(project, await droppedPaths(event), bin())
        return
      }
      const files = droppedAssets(event)
      const moved = event.dataTransfer!.getData(BIN_TYPE)
      if (files) moveInto(bin(), files.paths)
      else if (moved && moved !== bin()) void moveBin(project.libraries, moved, bin())
    },
  )
}

export function importTarget({ project, view }: LibraryPanel) {
  return target(hasFiles, async (event) => {
    await importInto(project, view, await droppedPaths(event))
  })
}
