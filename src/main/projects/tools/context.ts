/*
 * Compiles a project and gathers its plan, skills, workspace and masks into one answer for the
 * agent. What the compile says decides the rest: for source that compiles, the worker adds what it
 * knows, and for broken source the error goes out with fixed fonts and empty lists.
 */
import { projectIdField } from "../../calls/fields"
import { tool } from "../../calls/tool"
import { workspaceBrief } from "../../workspaces/workspace-brief"
import { requireProject } from "../known-project"
import type { ProjectToolUses } from "./uses"

export const context = ({ projects, worker, segmenter, skillsOf }: Omit<ProjectToolUses, "workspaces">) =>
  tool({
    name: "context",
    title: "Read a project's state",
    description:
      "Tells how a project stands: whether its source compiles, its scenes (id, size, rate, length in seconds, markers) and the loaded fonts. Call it before your first edit and after each one: compileError must be null, otherwise it says what to fix and where.",
    example: { projectId: "teaser" },
    input: { projectId: projectIdField },
    readOnly: true,
    async run({ projectId }, { signal }) {
      const { id, dir } = requireProject(projects, projectId)
      const { ok, error } = await projects.compile(id)
      const [plan, skills] = await Promise.all([projects.plan(id), skillsOf(dir)])
      // These fields go into both answers, so a failed compile still tells where the project is.
      const project = {
        rootDir: projects.rootDir,
        projectDir: dir,
        workspace: workspaceBrief(projects.workspaceOf(id)),
        ...(plan && { plan }),
        ...(skills && { skills }),
        currentTime: null,
        masks: segmenter.list(id),
      }
      // Broken source can't be mounted, and the agent needs an answer most then.
      if (!ok) return { ...project, compileError: error, fontFamilies: ["Inter"], generations: [], scenes: [] }
      // The worker's answer is spread last, so a field it shares with project, such as
      // currentTime, replaces the one set above.
      return { ...project, compileError: null, ...(await worker.ask("context", { projectId: id }, signal)) }
    },
  })
