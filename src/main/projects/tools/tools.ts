import type { Tool } from "../../calls/tool"
import { context } from "./context"
import { open } from "./open"
import { listProjects } from "./projects"
import { userEdits } from "./user-edits"
import type { ProjectToolUses } from "./uses"

/** Finding projects, and seeing how one stands. */
export const projectTools = (uses: ProjectToolUses, windows: { showProject(project: string): void }): Tool[] => [
  listProjects(uses),
  open(uses, (project) => windows.showProject(project)),
  context(uses),
  userEdits(uses.projects),
]
