import { invalidInput } from "../../../shared/failure"
import type { Asset } from "../../../shared/media/library"
import { LIBRARY_SCOPES, type LibraryScope } from "../../../shared/media/src-name"
import type { System } from "../../../shell/shell"
import { makeFolder } from "../../files/paths"
import type { Projects } from "../../projects/projects"
import type { WorkspaceRecord } from "../../registry/registry"
import { libraryRoot } from "../scoped/library-root"
import type { SharedLibraries } from "../scoped/shared-libraries"

/** Listing waits so long for what new files are; who listed hears when there is more. */
const LISTED_WITHIN_MS = 1000

/** A library that projects share, as one of them sees it. */
interface SharedLibrary {
  scope: LibraryScope
  /** Its folder. */
  root: string
  /** Whose library it is; all workspaces share the other one. */
  workspace: Pick<WorkspaceRecord, "id" | "name" | "icon"> | null
  assets: Asset[]
}

/** The libraries of a project's workspace and of all workspaces. */
export function sharedLibraryHandlers(
  { projects, libraries }: { projects: Projects; libraries: SharedLibraries },
  system: Pick<System, "reveal">,
) {
  const known = (scope: LibraryScope): LibraryScope => {
    if (LIBRARY_SCOPES.includes(scope)) return scope
    throw invalidInput(`Unknown library "${scope}"; pass workspace or shared.`)
  }

  return {
    "project:asset-library": async (project: string, scope: LibraryScope): Promise<SharedLibrary> => {
      const { root, workspace, assets, isAll } = await libraries.library(project, known(scope), LISTED_WITHIN_MS)
      if (!isAll) projects.emit("library", scope, workspace?.id)
      const shown = workspace && { id: workspace.id, name: workspace.name, icon: workspace.icon }
      return { scope, root, workspace: shown ?? null, assets }
    },
    "project:asset-library-import": (project: string, scope: LibraryScope, files: string[]) =>
      libraries.importToLibrary(project, known(scope), files),
    "project:asset-library-rename": (project: string, scope: LibraryScope, from: string, to: string) =>
      libraries.renameLibraryAsset(project, { scope: known(scope), path: from }, to),
    "project:asset-library-remove": (project: string, scope: LibraryScope, path: string) =>
      libraries.removeLibraryAsset(project, { scope: known(scope), path }),
    "project:asset-library-users": (project: string, scope: LibraryScope, path: string) =>
      libraries.libraryUsers(project, { scope: known(scope), path }),
    "project:asset-library-copy": (project: string, src: string) => libraries.copyIntoProject(project, src),
    "project:asset-library-reveal": async (project: string, scope: LibraryScope) => {
      const { root } = libraryRoot(projects, known(scope), project)
      await makeFolder(root)
      await system.reveal(root)
    },
  }
}
