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
  own: LibraryView
  /** Those that it shares with other projects. */
  others: Readonly<Record<LibraryScope, LibraryView>>
  /** The one whose tab the Project panel shows. */
  shown(): LibraryView
  /** The file that an element's `src` names by its library path or its address. */
  knownAsset(src: string): Asset | undefined
  /** Delete means what is selected in the Project panel. */
  isFocused(): boolean
}

export function createLibraries(
  id: string,
  main: Main,
  { sources }: Pick<Selection, "sources">,
  { subject, workOn }: Pick<Workplace, "subject" | "workOn">,
) {
  const onPick = () => workOn("files")
  const own = createLibraryView(id, main, "project", onPick)
  const others = {
    workspace: createLibraryView(id, main, "workspace", onPick),
    shared: createLibraryView(id, main, "shared", onPick),
  }
  const all = [own, others.workspace, others.shared]
  const viewOf = (scope: ReturnType<typeof projectScope>) => (scope === "project" ? own : others[scope])
  const shown = () => viewOf(projectScope())

  createEffect(on(sources, ({ length }) => length > 0 && workOn("clips"), { defer: true }))
  onCleanup(() => {
    for (const view of all) view.end()
  })

  return {
    own,
    others,
    shown,
    knownAsset: (src: string) => viewOf(parseAddress(src)?.scope ?? "project").asset(src),
    isFocused: () => subject() === "files" && hasPicked(shown()),

    loadAll(): void {
      for (const view of all) void view.load()
    },
    loadOthers(): void {
      for (const view of Object.values(others)) void view.load()
    },
  }
}

/** Whether a bin or a file is selected there. */
export const hasPicked = ({ pickedBin, sel }: LibraryView): boolean => pickedBin() !== null || sel().length > 0
