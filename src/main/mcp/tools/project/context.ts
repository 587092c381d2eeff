import { tool } from "../../tool"
import { optionalProjectId } from "../fields"
import { requireProject } from "../known-project"
import { WORKER_LIMITS_MS } from "../worker-limits"
import { workspaceBrief } from "./workspace-brief"

export const context = tool({
  name: "context",
  title: "Read a project's state",
  description:
    "Tells how a project stands now: whether its source compiles, and its scenes with their ids, frame sizes, rates, lengths (seconds) and markers, and the fonts that are loaded. Call it before your first edit and after each one: compileError must be null, otherwise it holds the compiler's message, with the file and line to fix. check, capture and export take a scene's id as id.",
  input: { projectId: optionalProjectId },
  readOnly: true,
  async run({ projectId }, { app, signal }) {
    const { projects, worker } = app
    const { id, dir } = requireProject(app, projectId)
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
    const seen = await worker.call<object>(
      "context",
      { projectId: id },
      { pooled: true, timeoutMs: WORKER_LIMITS_MS.context, signal },
    )
    return { ...project, compileError: null, ...seen }
  },
})
