import type { WorkspaceRecord } from "../registry/registry"
import { workspacePaths } from "./workspace-files"

/** What an agent needs of a workspace to work for it. */
export function workspaceBrief(workspace: WorkspaceRecord | undefined) {
  if (!workspace) return undefined
  const { id, name, dir } = workspace
  return { id, name, dir, identityFile: workspacePaths(dir).identity }
}
