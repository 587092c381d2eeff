/*
 * Builds a tool without input that answers with the version it was given and a brief of the
 * current workspace, which is looked up anew at each run.
 */
import { tool } from "../../calls/tool"
import { workspaceBrief } from "../../workspaces/workspace-brief"
import type { Workspaces } from "../../workspaces/workspaces"

export const whoami = (workspaces: Pick<Workspaces, "current">, version: string) =>
  tool({
    name: "whoami",
    title: "Check the connection",
    description:
      "Tells which version of Pelmor answers and which workspace is open. The workspace's identityFile says how its videos are made: read it before you make one for it.",
    example: {},
    input: {},
    readOnly: true,
    run: async () => ({ workspace: workspaceBrief(workspaces.current()), version }),
  })
