import type { Tool } from "../../calls/tool"
import type { Worker } from "../../windows/worker"
import type { Workspaces } from "../../workspaces/workspaces"
import type { Projects } from "../projects"
import { context } from "./context"
import { open } from "./open"
import { listProjects } from "./projects"
import { userEdits } from "./user-edits"

/** Finding projects, and seeing how one stands. */
export const projectTools = (
  uses: { projects: Projects; workspaces: Workspaces; worker: Worker },
  windows: { showProject(project: string): void },
): Tool[] => [
  listProjects(uses),
  open(uses.projects, (project) => windows.showProject(project)),
  context(uses),
  userEdits(uses.projects),
]
