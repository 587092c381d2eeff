import type { Tool } from "../../calls/tool"
import { capture } from "../../export/tools/capture"
import { check } from "../../export/tools/check"
import type { Worker } from "../../windows/worker"
import type { Projects } from "../projects"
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
