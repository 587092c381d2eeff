/*
 * Builds menu entries from the shared list of workspaces: one menu switches between them, the
 * other moves a project into one. Both are computed at each call, so names, counts and the check
 * mark are those of the moment the menu was asked for.
 */
import type { MenuEntry } from "../../ui/menu/entries"
import { projectCount } from "./identity"
import { WorkspaceIcon } from "./workspace-icon"
import {
  currentWorkspace,
  moveProject,
  moveTargets,
  openNewWorkspace,
  openWorkspaceSettings,
  switchWorkspace,
  type WorkspaceInfo,
  workspaces,
} from "./workspaces"

/**
 * Gives back a function, so each drawing of an entry creates its own icon element.
 */
const picture = (workspace: WorkspaceInfo) => () => <WorkspaceIcon {...workspace} size={18} />

/** What the switcher offers. */
export function workspaceMenu(): MenuEntry[] {
  return [
    ...workspaces().map((workspace) => ({
      label: workspace.name,
      hint: projectCount(workspace.projects),
      checked: workspace.active,
      icon: picture(workspace),
      run: () => void switchWorkspace(workspace.id),
    })),
    { separator: true },
    { label: "New Workspace…", run: openNewWorkspace },
    { label: "Workspace Settings…", disabled: !currentWorkspace(), run: () => openWorkspaceSettings() },
  ]
}

/** The workspaces that a project can move to. */
export function moveEntries(project: { id: string; name: string; workspace?: string }): MenuEntry[] {
  const targets = moveTargets(workspaces(), project.workspace)
  // A disabled line stands in when there is no target, so the menu is never empty.
  if (targets.length === 0) return [{ label: "No other workspaces", disabled: true }]
  return targets.map((workspace) => ({
    label: workspace.name,
    icon: picture(workspace),
    run: () => void moveProject(project, workspace),
  }))
}
