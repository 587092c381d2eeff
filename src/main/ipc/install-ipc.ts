import type { Caller } from "../../shell/shell"
import type { App } from "../app"
import { handleAll, handlePages, trustedCalls } from "../calls/handlers"
import { frameStreamHandlers } from "../export/frame-stream"
import { frameHandlers } from "../media/frames/frame-readers"
import { appHandlers } from "./app"
import { broadcastEvents } from "./broadcasts"
import { exportHandlers } from "./exports"
import { integrationHandlers } from "./integrations"
import { mediaHandlers } from "./media"
import { assetHandlers } from "./project/assets"
import { fileHandlers } from "./project/files"
import { handoffHandlers } from "./project/handoff"
import { listHandlers } from "./project/list"
import { packageHandlers } from "./project/package"
import { saveHandlers } from "./project/save-as"
import { sharedLibraryHandlers } from "./project/shared-libraries"
import { sourceHandlers } from "./project/source"
import { versionHandlers } from "./project/versions"
import { workspaceHandlers } from "./workspace"

const PERMISSIONS = ["local-fonts", "clipboard-read", "clipboard-sanitized-write", "media"]

/** Everything that the windows can ask of the main process, and all that they hear from it unasked. */
export function installIpc(app: App): void {
  const calls = trustedCalls(app)
  handleAll(calls, appCalls(app))
  handlePages(calls, pageCalls(app))
  broadcastEvents(app)
  app.shell.windows.permit(PERMISSIONS)
}

/** A page's calls have their types from these two records. */
export function appCalls(app: App) {
  return {
    ...appHandlers(app),
    ...integrationHandlers(app),
    ...listHandlers(app),
    ...sourceHandlers(app),
    ...fileHandlers(app),
    ...packageHandlers(app),
    ...saveHandlers(app),
    ...assetHandlers(app),
    ...sharedLibraryHandlers(app),
    ...versionHandlers(app),
    ...exportHandlers(app),
    ...workspaceHandlers(app.projects),
    ...handoffHandlers(app),
    ...mediaHandlers(app.sources, (project) => app.projects.emit("assets", project)),
    ...frameStreamHandlers(app.exporter, (frame) => app.shell.calls.release(frame)),
  }
}

export function pageCalls(app: App) {
  return {
    ...frameHandlers,
    "app:toggle-full-screen": ({ page }: Caller) => {
      if (page === app.editor?.page) app.editor.toggleFullScreen()
    },
  }
}
