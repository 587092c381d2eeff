/*
 * Reports how a project stands. It finds the project, compiles it, gathers what the app itself
 * knows, and asks the worker for the rest only if the source compiled. Both answers share the same
 * base fields.
 */
import { askWorker } from "../../../calls/ask-worker"
import { optionalProjectId } from "../../../calls/fields"
import { requireProject } from "../../../calls/known-project"
import { tool } from "../../../calls/tool"
import { workspaceBrief } from "./workspace-brief"

export const context = tool({
  name: "context",
  title: "Read a project's state",
  description:
    "Tells how a project stands: whether its source compiles, its scenes (id, size, rate, length in seconds, markers) and the loaded fonts. Call it before your first edit and after each one: compileError must be null, otherwise it says what to fix and where.",
  input: { projectId: optionalProjectId },
  readOnly: true,
  async run({ projectId }, context) {
    const { app } = context
    const { projects } = app
    const { id, dir } = requireProject(app, projectId)
    // A broken build is expected to come back as ok and error, which decide the answer below.
    const { ok, error } = await projects.compile(id)
    const plan = await projects.plan(id)
    const project = {
      rootDir: projects.rootDir,
      projectDir: dir,
      workspace: workspaceBrief(projects.workspaceOf(id)),
      ...(plan && { plan }),
      currentTime: null,
    }
    // Broken source can't be mounted, and the agent needs an answer most then.
    if (!ok) return { ...project, compileError: error, fontFamilies: ["Inter"], generations: [], scenes: [] }
    // The worker's fields are spread last, so they replace base fields of the same name, such as
    // the null currentTime.
    return { ...project, compileError: null, ...(await askWorker<object>(context, "context", { projectId: id })) }
  },
})
