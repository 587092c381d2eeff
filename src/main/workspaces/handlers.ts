/*
 * Answers the `workspace:` channels by passing the work on to Workspaces and then reading the
 * result afresh. Arguments mostly go through `text` first, since their types are not enforced at
 * run time. Answers come in two main sizes: `info` takes the entry from the list, and `detail`
 * adds what is read from the workspace's folder.
 */
import { type LinkedAccount, PLATFORMS } from "./accounts"
import { readIdentityFile, readMeta, workspacePaths } from "./workspace-files"
import type { WorkspaceInfo, Workspaces } from "./workspaces"

/** What the settings of a workspace show. */
export interface WorkspaceDetail extends WorkspaceInfo {
  /** The whole `workspace.md`. */
  identity: string
  identityFile: string
  accounts: LinkedAccount[]
  /** Why it can't be removed now. */
  removeRefusal: string | null
}

export function workspaceHandlers({ workspaces }: { workspaces: Workspaces }) {
  // `get` settles which workspace is meant, and the entry itself comes from the list. The `!`
  // relies on the list naming whatever `get` can answer.
  const info = (given?: string): WorkspaceInfo => {
    const { id } = workspaces.get(text(given))
    return workspaces.list().find((workspace) => workspace.id === id)!
  }
  const detail = async (given?: string): Promise<WorkspaceDetail> => {
    const workspace = info(given)
    const { id, dir } = workspace
    return {
      ...workspace,
      identity: await readIdentityFile(dir),
      identityFile: workspacePaths(dir).identity,
      accounts: (await readMeta(dir))?.accounts ?? [],
      removeRefusal: workspaces.removeRefusal(id),
    }
  }

  return {
    "workspace:list": () => workspaces.list(),
    "workspace:get": detail,
    "workspace:of": (project?: string) => info(workspaces.of(text(project))?.id),
    "workspace:create": async (name: string, icon?: string) => {
      // The new workspace is opened before `info` reads it, so the answer already shows it as
      // active and the next project goes there.
      const { id } = await workspaces.create(text(name), { icon: text(icon) })
      await workspaces.open(id)
      return info(id)
    },
    "workspace:update": async (given: string, patch?: { name?: string; icon?: string }) => {
      // `Object(patch)` turns a missing patch into an empty object, so nothing changes instead of
      // `Object.entries` throwing. A key that was not given stays out of `cleaned`: { name, dir }
      // becomes { name }, and the icon is kept.
      const changes = Object.entries(Object(patch)).filter(([key]) => key === "name" || key === "icon")
      const cleaned = Object.fromEntries(changes.map(([key, value]) => [key, text(value)]))
      // Found by the id: the name that was given may just have changed.
      return info((await workspaces.update(text(given), cleaned)).id)
    },
    "workspace:switch": async (given: string) => info((await workspaces.open(text(given))).id),
    "workspace:move-project": async (project: string, given: string) => {
      const { id, workspace } = await workspaces.moveProject(text(project), text(given))
      return { projectId: id, workspace }
    },
    "workspace:remove": async (given: string) => {
      await workspaces.remove(text(given))
      return workspaces.list()
    },
    "workspace:set-identity": async (given: string, content: string) =>
      detail((await workspaces.setIdentity(text(given), content)).id),
    "workspace:link-account": async (given: string, input: string, platform?: string) => {
      // A platform outside the list becomes undefined instead of an error; the input must then
      // read as an address.
      const known = PLATFORMS.find((name) => name === platform)
      await workspaces.linkAccount(text(given), text(input), known)
      // Linking renames nothing, so what was given still finds the same workspace, be it an id or
      // a name.
      return detail(given)
    },
    "workspace:unlink-account": async (given: string, url: string) => {
      await workspaces.unlinkAccount(text(given), text(url))
      return detail(given)
    },
  }
}

const text = (value: unknown) => (typeof value === "string" ? value : "")
