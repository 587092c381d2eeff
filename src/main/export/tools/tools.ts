import type { Tool } from "../../calls/tool"
import { type ExportToolHost, exportTool } from "./export"
import { exportCancel, exportJobs } from "./jobs"

export const exportTools = (host: ExportToolHost): Tool[] => [exportTool(host), exportJobs(host), exportCancel(host)]
