/*
 * Answers with the app's version and a brief of the current workspace, both read from app at each
 * call, so a changed workspace shows at once.
 */
import { tool } from "../../../calls/tool"
import { workspaceBrief } from "../project/workspace-brief"

export const whoami = tool({
  name: "whoami",
  title: "Check the connection",
  description:
    "Tells which version of Pelmor answers and which workspace is open. The workspace's identityFile says how its videos are made: read it before you make one for it.",
  input: {},
  readOnly: true,
  run: async (_, { app }) => ({
    workspace: workspaceBrief(app.projects.currentWorkspace()),
    version: app.version,
  }),
})
