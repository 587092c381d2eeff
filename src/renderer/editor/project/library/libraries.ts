import { createEffect, on, onCleanup } from "solid-js"
import type { Asset } from "../../../../shared/media/library"
import { type LibraryScope, parseAddress } from "../../../../shared/media/src-name"
import { projectScope } from "../../layout/shell"
import type { Main } from "../main"
import type { Selection } from "../selection/selection"
import type { Workplace } from "../selection/workplace"
import { createLibraryView, type LibraryView } from "./library-view"

/** The files that the open project can be made with. */
export interface Libraries {
  /** Its own library. */
  library: LibraryView
  /** Those that it shares with other projects. */
  libraries: Readonly<Record<LibraryScope, LibraryView>>
  /** The one whose tab the Project panel shows. */
  panelView(): LibraryView
  /** The file that an element's `src` names by its library path or its address. */
  knownAsset(src: string): Asset | undefined
  /** Delete means what is selected in the Project panel. */
  libraryFocused(): boolean
}

export function createLibraries(
  id: string,
  main: Main,
  { sel }: Pick<Selection, "sel">,
  { subject, workOn }: Pick<Workplace, "subject" | "workOn">,
) {
  const onPick = () => workOn("files")
  const library = createLibraryView(id, main, "project", onPick)
  const libraries = {
    workspace: createLibraryView(id, main, "workspace", onPick),
    shared: createLibraryView(id, main, "shared", onPick),
  }
  const all = [library, libraries.workspace, libraries.shared]
  const viewOf = (scope: ReturnType<typeof projectScope>) => (scope === "project" ? library : libraries[scope])
  const panelView = () => viewOf(projectScope())

  createEffect(on(sel, (sources) => sources.length > 0 && workOn("clips"), { defer: true }))
  onCleanup(() => {
    for (const view of all) view.end()
  })

  return {
    library,
    libraries,
    panelView,
    knownAsset: (src: string) => viewOf(parseAddress(src)?.scope ?? "project").asset(src),
    libraryFocused: () => subject() === "files" && hasPicked(panelView()),

    loadLibraries(): void {
      for (const view of all) void view.load()
    },
    loadSharedLibraries(): void {
      for (const view of Object.values(libraries)) void view.load()
    },
  }
}

/** Whether a bin or a file is selected there. */
export const hasPicked = ({ pickedBin, sel }: LibraryView): boolean => pickedBin() !== null || sel().length > 0
