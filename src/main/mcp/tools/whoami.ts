import { tool } from "../../calls/tool"
import type { Projects } from "../../projects/projects"
import { workspaceBrief } from "../../workspaces/workspace-brief"

export const whoami = (projects: Pick<Projects, "currentWorkspace">, version: string) =>
  tool({
    name: "whoami",
    title: "Check the connection",
    description:
      "Tells which version of Pelmor answers and which workspace is open. The workspace's identityFile says how its videos are made: read it before you make one for it.",
    input: {},
    readOnly: true,
    run: async () => ({ workspace: workspaceBrief(projects.currentWorkspace()), version }),
  })
