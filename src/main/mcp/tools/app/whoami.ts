import { tool } from "../../tool"
import { workspaceBrief } from "../project/workspace-brief"

export const whoami = tool({
  name: "whoami",
  title: "Check the connection",
  description:
    "Tells which version of Pelmor answers and which workspace is open. Call it to see that you are connected. The workspace's identityFile says what its videos are about and how they are edited: read it before you make something for it.",
  input: {},
  readOnly: true,
  run: async (_, { app }) => ({
    workspace: workspaceBrief(app.projects.currentWorkspace()),
    version: app.version,
  }),
})
