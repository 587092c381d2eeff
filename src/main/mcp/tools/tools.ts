import type { Tool } from "../../calls/tool"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import type { Workspaces } from "../../workspaces/workspaces"
import { feedback } from "./feedback"
import { fonts } from "./fonts"
import { logs } from "./logs"
import { type EditorPicture, screenshot } from "./screenshot"
import { whoami } from "./whoami"

export interface AppWindows extends EditorPicture {
  version: string
  /** Brings up a project in the editor. */
  showProject(project: string): void
}

/** The app itself and the machine that it runs on. */
export const appTools = (
  uses: { projects: Projects; workspaces: Workspaces; worker: Worker },
  windows: AppWindows,
): Tool[] => [
  fonts(uses.worker),
  logs,
  screenshot(windows),
  whoami(uses.workspaces, windows.version),
  feedback(uses.projects, windows.version),
]
