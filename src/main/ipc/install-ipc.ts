/*
 * Joins the handlers of the app's parts to the calls that its windows make. installIpc wraps the
 * shell's calls in a check of the caller, registers two records of handlers on them and passes the
 * services' events on to app.broadcast. pageCalls is for what depends on the page that asks: the
 * handlers written here get the Caller as their first argument. Both records share one
 * TerminalPopOut, so terminal calls of either kind work on the same state.
 */
import type { Caller } from "../../shell/shell"
import { handleAll, handlePages, joinCalls, trustedCalls } from "../calls/handlers"
import { chatHandlers } from "../chats/handlers"
import { listHandlers } from "../dashboard/handlers"
import { frameStreamHandlers } from "../export/frame-stream"
import { exportHandlers } from "../export/handlers/exports"
import { handoffHandlers } from "../export/handlers/handoff"
import { packageHandlers } from "../export/handlers/package"
import { saveHandlers } from "../export/handlers/save-as"
import { integrationHandlers } from "../integrations/handlers"
import { assetHandlers } from "../library/handlers/assets"
import { mediaHandlers } from "../library/handlers/media"
import { sharedLibraryHandlers } from "../library/handlers/shared-libraries"
import { frameHandlers } from "../media/frames/frame-readers"
import { fileHandlers } from "../projects/handlers/files"
import { sourceHandlers } from "../projects/handlers/source"
import { publishHandlers } from "../publish/handlers"
import { reportHandlers } from "../reports/handlers"
import { researchHandlers } from "../research/handlers"
import { segmentationHandlers } from "../segmentation/handlers"
import { mentionHandlers, skillHandlers, skillLibraryHandlers } from "../skills/handlers"
import { speechHandlers } from "../speech/handlers"
import { terminalHandlers, terminalPageHandlers } from "../terminal/handlers"
import { TerminalPopOut } from "../terminal/pop-out"
import { updateHandlers } from "../updates/handlers"
import { versionHandlers } from "../versions/handlers"
import { voiceHandlers } from "../voices/handlers"
import { HeldGraphics } from "../windows/held-graphics"
import { workspaceHandlers } from "../workspaces/handlers"
import { appHandlers, type IpcHost } from "./app"
import { broadcastEvents } from "./broadcasts"

const PERMISSIONS = ["local-fonts", "clipboard-read", "clipboard-sanitized-write", "media"]

/** Somebody waits at the editor; a single frame of an export may take its time. */
const HELD_MS = { live: 10_000, exact: 25_000 }

/** Everything that the windows can load and ask of the main process, and all that they hear from it unasked. */
export function installIpc(app: IpcHost): void {
  app.serveFiles()
  // Both records have to be registered on this wrapped object; on shell.calls itself they would
  // answer without asking app.trusted about the caller.
  const calls = trustedCalls(app.shell.calls, (caller) => app.trusted(caller))
  const popOut = terminalPopOut(app)
  handleAll(calls, appCalls(app, popOut))
  handlePages(calls, pageCalls(app, popOut))
  broadcastEvents(app.services, (event, ...values) => app.broadcast(event, ...values))
  app.shell.windows.permit(PERMISSIONS)
}

/** A page's calls have their types from these two records. */
export function appCalls(app: IpcHost, popOut: TerminalPopOut) {
  // No return type is written down, as the pages' types are inferred from this record. A wider
  // annotation would lose the names and arguments of the channels.
  const { services, shell } = app
  const { projects, sources, exporter } = services
  return joinCalls([
    appHandlers(app),
    integrationHandlers(app),
    listHandlers(services, shell.dialogs),
    sourceHandlers(services),
    fileHandlers(services),
    packageHandlers(services),
    saveHandlers(services, shell.dialogs),
    assetHandlers(services, shell.dialogs),
    sharedLibraryHandlers(services, shell.system),
    versionHandlers(services),
    exportHandlers(services),
    publishHandlers(services, shell),
    skillHandlers(services),
    skillLibraryHandlers(services),
    workspaceHandlers(services),
    handoffHandlers(services),
    mediaHandlers(sources, (project) => projects.emit("assets", project)),
    reportHandlers(services),
    updateHandlers(services),
    speechHandlers(services, (job, report) => app.broadcast("media:transcribing", job, report)),
    segmentationHandlers(services),
    voiceHandlers(services),
    terminalHandlers(services.terminals, popOut, shell.dialogs),
    chatHandlers(services, shell.dialogs),
    researchHandlers(services),
    mentionHandlers(services),
    frameStreamHandlers(exporter, (frame) => shell.calls.release(frame)),
  ])
}

export function pageCalls(app: IpcHost, popOut: TerminalPopOut) {
  // One instance serves all pages. It is told which page runs shaders, with a limit of 10,000 for
  // the editor's page and 25,000 for any other.
  const graphics = new HeldGraphics()
  return joinCalls([
    frameHandlers,
    terminalPageHandlers(app.services.terminals, popOut),
    {
      "app:toggle-full-screen": ({ page }: Caller) => {
        // Either window may be missing. The page is compared by identity, and a page that belongs
        // to neither window changes nothing.
        for (const window of [app.editor, app.terminalWindow]) if (window?.page === page) window.toggleFullScreen()
      },
      "app:shaders-run": ({ page }: Caller, isRunning: boolean) =>
        graphics.hear(page, isRunning, page === app.editor?.page ? HELD_MS.live : HELD_MS.exact),
      "app:free-memory": ({ page }: Caller) => page.freeMemory(),
      "app:close-window": ({ page }: Caller) => {
        // Only the editor's own page can close the editor; from any other page the call is ignored
        // without an error.
        if (page === app.editor?.page) app.editor.close()
      },
    },
  ])
}

/**
 * The editor and the projects are given as functions, so they are looked up at the time of use.
 * The editor at the time of installing may not be the one that is open later.
 */
function terminalPopOut(app: IpcHost): TerminalPopOut {
  const { projects, terminals } = app.services
  return new TerminalPopOut({
    terminals,
    // app.editor can still hold a window that has closed, so that case counts as no editor, and
    // its page is not handed out.
    editor: () => (app.editor?.isClosed ? undefined : app.editor?.page),
    open: (project, title) => app.openTerminal(project, title),
    project: (id) => projects.get(id),
  })
}
