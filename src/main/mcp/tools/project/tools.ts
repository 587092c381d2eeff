import type { Tool } from "../../../calls/tool"
import type { Projects } from "../../../projects/projects"
import type { Worker } from "../../../windows/worker"
import { capture } from "./capture"
import { check } from "./check"
import { context } from "./context"
import { open } from "./open"
import { listProjects } from "./projects"
import { userEdits } from "./user-edits"

/** Finding projects, and seeing how one stands. */
export const projectTools = (
  uses: { projects: Projects; worker: Worker },
  windows: { showProject(project: string): void },
): Tool[] => [
  listProjects(uses.projects),
  open(uses.projects, (project) => windows.showProject(project)),
  context(uses),
  check(uses),
  capture(uses),
  userEdits(uses.projects),
]
