import type { Tool } from "../../calls/tool"
import type { Worker } from "../../windows/worker"
import type { Workspaces } from "../../workspaces/workspaces"
import type { Projects } from "../projects"
import { context } from "./context"
import { open } from "./open"
import { listProjects } from "./projects"
import { userEdits } from "./user-edits"

export interface ProjectToolUses {
  projects: Projects
  workspaces: Workspaces
  worker: Worker
  /** Makes masks of what is in a project's videos. */
  segmenter: { list(project: string): object[] }
  /** What agents are told of the skills that a project's folder calls for. */
  skillsOf(dir: string): Promise<object | undefined>
}

/** Finding projects, and seeing how one stands. */
export const projectTools = (uses: ProjectToolUses, windows: { showProject(project: string): void }): Tool[] => [
  listProjects(uses),
  open(uses, (project) => windows.showProject(project)),
  context(uses),
  userEdits(uses.projects),
]
