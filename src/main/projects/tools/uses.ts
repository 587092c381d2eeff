import type { Worker } from "../../windows/worker"
import type { Workspaces } from "../../workspaces/workspaces"
import type { Projects } from "../projects"

export interface ProjectToolUses {
  projects: Projects
  workspaces: Workspaces
  worker: Worker
  /** Makes masks of what is in a project's videos. */
  segmenter: { list(project: string): object[] }
  /** What agents are told of the skills that a project's folder calls for. */
  skillsOf(dir: string): Promise<object | undefined>
}
