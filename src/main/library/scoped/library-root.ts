import { Failure } from "../../../shared/failure"
import type { LibraryScope } from "../../../shared/media/src-name"
import { sharedPaths, workspacePaths } from "../../workspaces/workspace-files"

/** What finding a library asks of the projects. */
export interface LibraryPlaces<Workspace extends { name: string; dir: string }> {
  /** The projects folder. */
  readonly rootDir: string
  /** The project's workspace; the open one where no project is named. */
  workspaceOf(project?: string): Workspace | undefined
}

export interface LibraryRoot<Workspace> {
  /** The folder that the paths of addresses start in. */
  root: string
  /** How sentences name the library. */
  label: string
  workspace?: Workspace
}

/** The library that addresses of a scope name for a project, or in a workspace. */
export function libraryRoot<Workspace extends { name: string; dir: string }>(
  projects: LibraryPlaces<Workspace>,
  scope: LibraryScope,
  asker: string | Workspace | undefined,
): LibraryRoot<Workspace> {
  if (scope === "shared") return { root: sharedPaths(projects.rootDir).assets, label: "the shared assets" }
  const workspace = typeof asker === "object" ? asker : projects.workspaceOf(asker)
  if (!workspace) throw new Failure("not-found", "There is no workspace yet, so it has no assets.")
  return { root: workspacePaths(workspace.dir).assets, label: `the ${workspace.name} workspace's assets`, workspace }
}
