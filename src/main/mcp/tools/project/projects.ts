/*
 * Lists projects with the workspaces they belong to. A workspace filter narrows the projects only;
 * the list of workspaces stays whole, so the caller can still see the others.
 */
import { z } from "zod"
import { tool } from "../../../calls/tool"

export const projects = tool({
  name: "projects",
  title: "List projects",
  description:
    "Lists the video projects and workspaces on this machine. Start here when the user names a project without its folder. available: false means that its folder is on a disk that is not there now.",
  input: {
    workspace: z.string().optional().describe("Only the projects of this workspace, by its id or name."),
  },
  readOnly: true,
  async run({ workspace }, { app }) {
    // The caller may give a name, but rows are compared by workspace id, so it is resolved first.
    const only = workspace ? app.projects.getWorkspace(workspace).id : undefined
    const rows = await app.projects.list()
    return {
      rootDir: app.projects.rootDir,
      currentWorkspace: app.projects.currentWorkspace()?.id,
      workspaces: app.projects.listWorkspaces().map(({ id, name, dir }) => ({ id, name, dir })),
      projects: rows
        .filter((row) => !only || row.workspace === only)
        .map(({ id, name, dir, available, workspace, plan }) => ({ id, name, dir, available, workspace, plan })),
    }
  },
})
