/*
 * Lists the projects and workspaces known to the app, if asked only the projects of one workspace.
 * The filter narrows the projects alone: the list of workspaces stays whole.
 */
import { z } from "zod"
import { tool } from "../../calls/tool"
import type { Workspaces } from "../../workspaces/workspaces"
import type { Projects } from "../projects"

export const listProjects = ({ projects, workspaces }: { projects: Projects; workspaces: Workspaces }) =>
  tool({
    name: "projects",
    title: "List projects",
    description:
      "Lists the video projects and workspaces on this machine. Start here when the user names a project without its folder. available: false means that its folder is on a disk that is not there now.",
    example: {},
    input: {
      workspace: z.string().optional().describe("Only the projects of this workspace, by its id or name."),
    },
    readOnly: true,
    async run({ workspace }) {
      // Rows carry the workspace's id, so a name is turned into one before they are compared. An
      // empty text asks for all projects, as leaving it out does.
      const only = workspace ? workspaces.get(workspace).id : undefined
      const rows = await projects.list()
      // Fields are picked by name, so one added to a row or a workspace does not reach the agent
      // until it is named here too.
      return {
        rootDir: projects.rootDir,
        currentWorkspace: workspaces.current()?.id,
        workspaces: workspaces.list().map(({ id, name, dir }) => ({ id, name, dir })),
        projects: rows
          .filter((row) => !only || row.workspace === only)
          .map(({ id, name, dir, available, workspace, plan }) => ({ id, name, dir, available, workspace, plan })),
      }
    },
  })
