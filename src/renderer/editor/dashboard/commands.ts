/*
 * Lists the commands that make or open projects and workspaces, each with its place in the menu
 * and the function it runs.
 */
import { type Command, currentProject } from "../commands/command"
import { openFolder } from "./list/project-changes"
import { askNewProject } from "./new-project/new-project"
import { openNewWorkspace, openProjectWorkspaceSettings, openWorkspaceSettings } from "./workspaces/workspaces"

export const DASHBOARD_COMMANDS: Command[] = [
  { id: "file.newProject", title: "New Project...", icon: "plus", menu: "File", run: askNewProject },
  { id: "file.open", title: "Open Project Folder...", icon: "folderOpen", menu: "File", run: openFolder },
]

export const WORKSPACE_COMMANDS: Command[] = [
  { id: "workspace.new", title: "New Workspace...", menu: "File", group: 4, run: openNewWorkspace },
  {
    id: "workspace.settings",
    title: "Workspace Settings...",
    menu: "File",
    group: 4,
    run() {
      // That of the open project may be another one than the Projects page shows.
      const open = currentProject()
      // The open project is looked up when the command runs, so the settings fit that moment. With
      // none open, the call goes without an id.
      return open ? openProjectWorkspaceSettings(open.id) : openWorkspaceSettings()
    },
  },
]
