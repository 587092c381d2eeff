import type { Projects } from "../projects/projects"
import { type LinkedAccount, PLATFORMS } from "./accounts"
import { readIdentityFile, readMeta, workspacePaths } from "./workspace-files"
import type { WorkspaceInfo } from "./workspaces"

/** What the settings of a workspace show. */
export interface WorkspaceDetail extends WorkspaceInfo {
  /** The whole `workspace.md`. */
  identity: string
  identityFile: string
  accounts: LinkedAccount[]
  /** Why it can't be removed now. */
  removeRefusal: string | null
}

export function workspaceHandlers(projects: Projects) {
  const info = (given?: string): WorkspaceInfo => {
    const { id } = projects.getWorkspace(text(given))
    return projects.listWorkspaces().find((workspace) => workspace.id === id)!
  }
  const detail = async (given?: string): Promise<WorkspaceDetail> => {
    const workspace = info(given)
    const { id, dir } = workspace
    return {
      ...workspace,
      identity: await readIdentityFile(dir),
      identityFile: workspacePaths(dir).identity,
      accounts: (await readMeta(dir))?.accounts ?? [],
      removeRefusal: projects.removeRefusal(id),
    }
  }

  return {
    "workspace:list": () => projects.listWorkspaces(),
    "workspace:get": detail,
    "workspace:of": (project?: string) => info(projects.workspaceOf(text(project))?.id),
    "workspace:create": async (name: string, icon?: string) => {
      const { id } = await projects.createWorkspace(text(name), { icon: text(icon) })
      await projects.switchWorkspace(id)
      return info(id)
    },
    "workspace:update": async (given: string, patch?: { name?: string; icon?: string }) => {
      const changes = Object.entries(Object(patch)).filter(([key]) => key === "name" || key === "icon")
      const cleaned = Object.fromEntries(changes.map(([key, value]) => [key, text(value)]))
      // Found by the id: the name that was given may just have changed.
      return info((await projects.updateWorkspace(text(given), cleaned)).id)
    },
    "workspace:switch": async (given: string) => info((await projects.switchWorkspace(text(given))).id),
    "workspace:move-project": async (project: string, given: string) => {
      const { id, workspace } = await projects.moveToWorkspace(text(project), text(given))
      return { projectId: id, workspace }
    },
    "workspace:remove": async (given: string) => {
      await projects.removeWorkspace(text(given))
      return projects.listWorkspaces()
    },
    "workspace:set-identity": async (given: string, content: string) =>
      detail((await projects.setIdentity(text(given), content)).id),
    "workspace:link-account": async (given: string, input: string, platform?: string) => {
      const known = PLATFORMS.find((name) => name === platform)
      await projects.linkAccount(text(given), text(input), known)
      return detail(given)
    },
    "workspace:unlink-account": async (given: string, url: string) => {
      await projects.unlinkAccount(text(given), text(url))
      return detail(given)
    },
  }
}

const text = (value: unknown) => (typeof value === "string" ? value : "")
