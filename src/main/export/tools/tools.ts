import type { Tool } from "../../calls/tool"
import type { Projects } from "../../projects/projects"
import { capture } from "./capture"
import { check } from "./check"
import { type ExportToolHost, exportTool } from "./export"
import { exportCancel, exportJobs } from "./jobs"

/** Looking at a scene as it would be exported, and exporting it. */
export const exportTools = (host: ExportToolHost & { projects: Projects }): Tool[] => [
  check(host),
  capture(host),
  exportTool(host),
  exportJobs(host),
  exportCancel(host),
]
