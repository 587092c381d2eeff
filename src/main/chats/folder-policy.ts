import { join } from "node:path"
import type { FolderPolicy, Place } from "../harness/folder-rule/gate"
import { binLinkTargets, hostFolders } from "../harness/folder-rule/host-folders"
import { sharedPaths, workspacePaths } from "../workspaces/workspace-files"

interface Folders {
  /** Where the agent works. */
  cwd: string
  docsDir: string
  /** The profile folder. */
  userData: string
  /** The projects folder. */
  root: string
  workspaces: readonly string[]
  /** The folders of the skills that it may follow. */
  skills: readonly string[]
  /** What people linked into the project from elsewhere. */
  linked: readonly string[]
  /** What its agent has of its own in a cage, instead of everybody's scratch folders and caches. */
  places?: Place[]
}

/** What the agent of a chat may reach without asking. */
export async function folderPolicy(folders: Folders): Promise<FolderPolicy> {
  const { cwd, docsDir, userData, root, workspaces, skills, linked, places } = folders
  const host = hostFolders()
  return {
    workspace: places ? [cwd] : [cwd, ...host.write],
    places,
    system: true,
    readable: [
      ...host.read,
      ...(await binLinkTargets()),
      docsDir,
      sharedPaths(root).data,
      ...workspaces.map((dir) => workspacePaths(dir).data),
      ...["models", join("agent-chat", "attachments"), join("agent-chat", "plugin")].map((dir) => join(userData, dir)),
      ...skills,
      ...linked,
    ],
  }
}
