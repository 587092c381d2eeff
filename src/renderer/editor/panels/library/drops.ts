// What can be dropped into the Project panel: its own files and bins onto bins, and files from the computer anywhere.

import type { Bin } from "../../../../shared/media/library"
import { bridge } from "../../../host/bridge"
import { moveAssets, moveBin } from "../../actions/library/bins"
import { importInto } from "../../actions/library/import-files"
import { droppedAssets, hasAssets } from "../../elements/asset-drag"
import type { LibraryPanel } from "./library"

const BIN_TYPE = "application/x-pelmor-bin"

export function dragBin({ dataTransfer }: DragEvent, { id }: Bin): void {
  dataTransfer!.setData(BIN_TYPE, id)
  dataTransfer!.effectAllowed = "move"
}

const isSorted = (event: DragEvent) => hasAssets(event) || event.dataTransfer!.types.includes(BIN_TYPE)
const isFromComputer = ({ dataTransfer }: DragEvent) => dataTransfer!.types.includes("Files")

/** Makes an element take what `takes` says, and marks it with `data-drop` meanwhile. */
function target(takes: (event: DragEvent) => boolean, drop: (event: DragEvent) => void) {
  const mark = (event: DragEvent, isOver: boolean) =>
    (event.currentTarget as HTMLElement).toggleAttribute("data-drop", isOver)
  return {
    "on:dragover"(event: DragEvent): void {
      if (!takes(event)) return
      event.preventDefault()
      event.stopPropagation()
      mark(event, true)
    },
    "on:dragleave"(event: DragEvent & { currentTarget: HTMLElement }): void {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) mark(event, false)
    },
    "on:drop"(event: DragEvent): void {
      if (!takes(event)) return
      event.preventDefault()
      event.stopPropagation()
      mark(event, false)
      drop(event)
    },
  }
}

/** An element that stands for a bin, or for the root. Only the project's own library has bins. */
export function binTarget({ project, view }: LibraryPanel, bin: () => string | undefined) {
  return target(
    (event) => view.scope === "project" && isSorted(event),
    (event) => {
      const files = droppedAssets(event)
      const moved = event.dataTransfer!.getData(BIN_TYPE)
      if (files) void moveAssets(project, files.paths, bin())
      else if (moved && moved !== bin()) void moveBin(project, moved, bin())
    },
  )
}

export function importTarget({ project, view }: LibraryPanel) {
  return target(isFromComputer, async ({ dataTransfer }) => {
    const paths = await Promise.all([...dataTransfer!.files].map((file) => bridge.getPathForFile(file)))
    await importInto(
      project,
      view,
      paths.filter((path) => path !== ""),
    )
  })
}
