import { z } from "zod"
import { tool } from "../../tool"

export const projects = tool({
  name: "projects",
  title: "List projects",
  description:
    "Lists the video projects and workspaces on this machine, with their ids and folders. Start here when the user names a project without its folder; most other tools want the id as projectId. A project with available: false has its folder on a disk that is not there now. Its plan holds the stage, publish date and labels.",
  input: {
    workspace: z.string().optional().describe("Only the projects of this workspace, by its id or name."),
  },
  readOnly: true,
  async run({ workspace }, { app }) {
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
