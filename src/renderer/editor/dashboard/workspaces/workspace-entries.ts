import type { Entry } from "../../commands/search/entries"
import { project, setRoute } from "../../project/route"
import { moveProject, moveTargets, switchWorkspace, workspaces } from "./workspaces"

/** What the search for commands finds of workspaces: the way to the others, for the window and for the open project. */
export function workspaceEntries(): Entry[] {
  const open = project()?.info()
  const others = workspaces().filter(({ active }) => !active)
  return [
    ...others.map(({ id, name }) => ({
      title: `Switch to Workspace: ${name}`,
      icon: "layers" as const,
      run: async () => (await switchWorkspace(id)) && setRoute({ name: "projects" }),
    })),
    ...(open ? moveTargets(workspaces(), open.workspace) : []).map((target) => ({
      title: `Move Project to Workspace: ${target.name}`,
      icon: "folder" as const,
      run: () => moveProject(open!, target),
    })),
  ]
}
