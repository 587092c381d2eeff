import { bridge } from "../../../host/bridge"
import { ask } from "../../ui/dialog/ask"
import { createTypedText } from "../../ui/file-text"
import { attempt } from "../../ui/toast"
import type { WorkspaceDetail } from "./workspaces"

export type IdentityText = ReturnType<typeof createIdentityText>

/** The text of workspace.md as a person types it. `take` hears what the workspace is whenever it was read or saved. */
export function createIdentityText(workspace: string, stored: () => string, take: (detail: WorkspaceDetail) => void) {
  const read = () => bridge.invoke("workspace:get", workspace)
  const typed = createTypedText<WorkspaceDetail>({
    key: `workspace.md/${workspace}`,
    stored,
    read,
    take,
    async write(text): Promise<WorkspaceDetail | undefined> {
      // Agents write the file itself, and nothing tells of that.
      await attempt(async () => take(await read()))
      const isSure =
        !typed.isOutdated() ||
        (await ask({
          title: "Replace the newer workspace.md?",
          body: "It changed since you started editing, probably by an agent. Saving replaces that change with what you typed; Revert shows the newer one instead.",
          confirm: "Replace",
          danger: true,
        }))
      return isSure && typed.isDirty() ? bridge.invoke("workspace:set-identity", workspace, text) : undefined
    },
  })
  return typed
}
