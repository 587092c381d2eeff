import type { App } from "../app"
import { installExportIpc } from "../media/export/ipc"
import { installHandoffIpc } from "../media/handoff/ipc"
import { installMediaIpc } from "../media/ipc"
import { appHandlers } from "./app"
import { broadcastEvents } from "./broadcasts"
import { exportHandlers } from "./exports"
import { handleAll, trustedCalls } from "./handlers"
import { integrationHandlers } from "./integrations"
import { assetHandlers } from "./project/assets"
import { fileHandlers } from "./project/files"
import { listHandlers } from "./project/list"
import { packageHandlers } from "./project/package"
import { saveHandlers } from "./project/save-as"
import { sourceHandlers } from "./project/source"
import { versionHandlers } from "./project/versions"
import { workspaceHandlers } from "./workspace"

const PERMISSIONS = ["local-fonts", "clipboard-read", "clipboard-sanitized-write", "media"]

/** Everything that the windows can ask of the main process, and all that they hear from it unasked. */
export function installIpc(app: App): void {
  const calls = trustedCalls(app)
  installExportIpc(calls, app.exporter, (frame) => app.shell.calls.release(frame))
  installHandoffIpc(calls, app)
  installMediaIpc(calls, app.sources, (project) => app.projects.emit("assets", project))

  for (const handlers of [
    appHandlers(app),
    integrationHandlers(app),
    listHandlers(app),
    sourceHandlers(app),
    fileHandlers(app),
    packageHandlers(app),
    saveHandlers(app),
    assetHandlers(app),
    versionHandlers(app),
    exportHandlers(app),
    workspaceHandlers(app.projects),
  ]) {
    handleAll(calls, handlers)
  }
  calls.handle("app:toggle-full-screen", ({ page }) => {
    if (page === app.editor?.page) app.editor.toggleFullScreen()
  })

  broadcastEvents(app)
  app.shell.windows.permit(PERMISSIONS)
}
