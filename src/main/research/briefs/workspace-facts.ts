import { STAGE_LABELS, type Stage } from "../../../shared/plan/plan"
import { ifUnreadable } from "../../files/if-missing"
import { listLibrary } from "../../library/scoped/list-library"
import type { Projects } from "../../projects/projects"
import type { LinkedAccount } from "../../workspaces/accounts"
import { readMeta, shownIdentity, workspacePaths } from "../../workspaces/workspace-files"
import type { Workspaces } from "../../workspaces/workspaces"

/** A workspace as research goes by it, read anew for each task and call. */
export interface WorkspaceFacts {
  id: string
  name: string
  dir: string
  /** The beginning of its `workspace.md`. */
  identity: string
  accounts: LinkedAccount[]
  projects: { name: string; stage?: Stage }[]
}

export interface FactSources {
  workspaces: Pick<Workspaces, "get">
  projects: Pick<Projects, "records" | "workspaceOf" | "plan">
}

export async function workspaceFacts({ workspaces, projects }: FactSources, given: string): Promise<WorkspaceFacts> {
  const { id, name, dir } = workspaces.get(given)
  const own = projects.records.filter((project) => projects.workspaceOf(project.id)?.id === id)
  const [identity, meta, ...planned] = await Promise.all([
    shownIdentity(dir),
    readMeta(dir),
    ...own.map(async (project) => {
      const plan = await projects.plan(project.id).catch(ifUnreadable(undefined))
      return { name: project.name, ...(plan?.stage && { stage: plan.stage }) }
    }),
  ])
  return { ...{ id, name, dir }, identity, accounts: meta?.accounts ?? [], projects: planned }
}

/** The addresses of the files in a workspace's own library. */
export async function workspaceAssets(dir: string): Promise<string[]> {
  const assets = await listLibrary(workspacePaths(dir).assets, "workspace").catch(ifUnreadable([]))
  return assets.map(({ path }) => path)
}

export const projectLine = ({ name, stage }: WorkspaceFacts["projects"][number]): string =>
  stage ? `${name} (${STAGE_LABELS[stage]})` : name

/** What a new `workspace.md` says before anybody has written in it. */
const TEMPLATE_SENTENCE = "What this workspace is, for every agent"
const SAYS_SOMETHING = 20

/** Whether a `workspace.md` says too little of its creator to research for them. */
export function identityIsEmpty(identity: string): boolean {
  const written = identity
    .split("\n")
    .filter((line) => !/^\s*#/.test(line) && !line.startsWith(TEMPLATE_SENTENCE))
    .join(" ")
  return written.trim().length < SAYS_SOMETHING
}
