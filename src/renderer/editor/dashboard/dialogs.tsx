import { NewProjectDialog } from "./new-project/new-project-dialog"
import { NewWorkspaceDialog } from "./workspaces/new-workspace-dialog"
import { WorkspaceSettings } from "./workspaces/workspace-settings"

/** What a command opens from any page. Stands once in the window. */
export function DashboardDialogs() {
  return (
    <>
      <NewProjectDialog />
      <NewWorkspaceDialog />
      <WorkspaceSettings />
    </>
  )
}
