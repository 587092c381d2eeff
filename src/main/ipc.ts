/*
 * Registers the main process's answers to calls from windows. Each handler goes through
 * `trustedCalls`, so `app.trusted` sees the caller before the handler sees a value; the handlers
 * then act through the shell's system or the app itself. After them, the shell gets the list of
 * permissions.
 */
import { join } from "node:path"
import type { Calls } from "../shell/shell"
import type { App } from "./app"
import { type LogLevel, type LogSource, log } from "./log"
import { logDir } from "./log-file"
import { mcpUrl } from "./mcp/address"

const PERMISSIONS = ["local-fonts", "clipboard-read", "clipboard-sanitized-write", "media"]

/** Everything that the windows can ask of the main process. */
export function installIpc(app: App): void {
  const calls = trustedCalls(app)
  const { system, windows } = app.shell

  calls.handle("app:info", () => ({
    version: app.version,
    mcpUrl: mcpUrl(),
    platform: process.platform,
    headless: app.headless,
  }))
  calls.handle("app:log", (_caller, level: LogLevel, message: string, source: LogSource = "editor") =>
    log(level, message, source),
  )
  calls.handle("app:open-external", async (_caller, address: string) => {
    // Only web addresses go out to the system. `HTTPS:` passes, since case is ignored; `file:` or
    // `mailto:` gives false and nothing opens.
    if (!/^https?:/i.test(address)) return false
    await system.openAddress(address)
    return true
  })
  calls.handle("app:renderer-error", (_caller, error: { message?: string; stack?: string; source?: string }) =>
    log("error", error.stack || error.message || "error", error.source === "worker" ? "worker" : "editor"),
  )
  calls.handle("app:open-notices", () => app.openNotices())
  calls.handle("app:show-logs", async () => {
    const folder = logDir()
    if (!folder) return "Logs are kept in memory only this session: the log folder could not be written."
    await system.reveal(join(folder, "pelmor.log"))
  })
  calls.handle("app:toggle-full-screen", ({ page }) => {
    // A call from another window's page changes nothing.
    if (page === app.editor?.page) app.editor.toggleFullScreen()
  })

  windows.permit(PERMISSIONS)
}

/** The calls with a trust check in front of every handler that is registered through it. */
export function trustedCalls(app: Pick<App, "shell" | "trusted">): Pick<Calls, "handle"> {
  return {
    handle: (channel, answer) =>
      app.shell.calls.handle(channel, (caller, ...values) => {
        // Throwing here keeps the handler from running, and the caller gets a failure that it
        // can't mistake for an answer such as false.
        if (!app.trusted(caller)) throw new Error(`Refused ${channel} from an untrusted sender`)
        return answer(caller, ...values)
      }),
  }
}
