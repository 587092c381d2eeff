import type { ChatMeta } from "../../../shared/chat/chat"
import type { WorkspaceRecord } from "../../registry/registry"
import type { Workspaces } from "../../workspaces/workspaces"

/** Where a chat belongs: its project's workspace, or the one that it was begun for; else the open one. */
export function workspaceOfChat(
  { projectId, workspace }: Pick<ChatMeta, "projectId" | "workspace">,
  workspaces: Pick<Workspaces, "list" | "of">,
): WorkspaceRecord | undefined {
  const named = projectId ? undefined : workspaces.list().find(({ id }) => id === workspace)
  return named ?? workspaces.of(projectId)
}
