import type { LibraryView } from "../../project/library/library-view"

/** What people call a library that projects share. */
export function libraryName({ scope, owner }: Pick<LibraryView, "scope" | "owner">): string {
  return scope === "shared" ? "Shared" : (owner()?.workspace?.name ?? "Workspace")
}

/** Its files within a sentence. */
export function itsAssets(view: Pick<LibraryView, "scope" | "owner">): string {
  return view.scope === "shared" ? "the shared assets" : `${libraryName(view)}'s assets`
}
