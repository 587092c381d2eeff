/*
 * Answers what windows ask about the app itself: its state, its logs, files to show or open, and
 * the media cache. `appHandlers` gives a table from channel to function, and the functions share
 * one `IpcHost`. Paths that a page sends are compared with what the app knows before the desktop
 * gets them. Showing allows more than opening, and a request to open a file ends in revealing it.
 */
import { stat } from "node:fs/promises"
import { join } from "node:path"
import { appEnv } from "../../shared/env"
import type { AppWindow, Caller, Shell } from "../../shell/shell"
import type { Tool } from "../calls/tool"
import { mcpUrl } from "../endpoint/address"
import { fileTroubles } from "../files/app-state/trouble"
import { ifUnreadable } from "../files/if-missing"
import { insideRoot } from "../files/paths"
import { madeFiles } from "../files/project/made-files"
import type { Launch } from "../integrations/launch"
import { type LogLevel, type LogSource, log } from "../log/log"
import { logDir } from "../log/log-file"
import { clearMediaCache, mediaCacheSize } from "../media/media-cache"
import type { Services } from "../services"
import type { AppEvents } from "./events"

/** The app, as far as windows ask it for something. */
export interface IpcHost {
  shell: Shell
  services: Services
  version: string
  userData: string
  launch: Launch
  headless: boolean
  editor?: AppWindow
  terminalWindow?: AppWindow
  openTerminal(project: string, title: string): AppWindow
  openNotices(): Promise<void>
  /**
   * `mayOpen` asks for these anew on each call, so a folder that joins the list later counts at
   * once.
   */
  openableFolders(): string[]
  serveFiles(): void
  tools(): Promise<readonly Tool[]>
  trusted(caller: Caller): boolean
  broadcast<Name extends keyof AppEvents>(event: Name, ...values: AppEvents[Name]): void
}

/** The app itself, and what it asks of the desktop. */
export function appHandlers(app: IpcHost) {
  const { projects } = app.services
  const { system } = app.shell
  return {
    "app:info": async () => ({
      version: app.version,
      /** That of Pelmor's makers, where their guide and terms are. */
      site: appEnv("SITE_URL"),
      mcpUrl: mcpUrl(),
      platform: process.platform,
      root: projects.rootDir,
      headless: app.headless,
      tools: (await app.tools()).length,
    }),

    "app:file-troubles": async () => fileTroubles(),
    "app:show-file-trouble": async (path: string) => {
      // The page's path only picks one of the recorded troubles; a path that isn't among them
      // reveals nothing.
      const trouble = fileTroubles().find((one) => one.path === path)
      if (trouble) await system.reveal(trouble.aside ?? path)
    },

    "app:log": (level: LogLevel, message: string, source: LogSource = "editor") => log(level, message, source),
    "app:show-logs": async () => {
      const folder = logDir()
      if (!folder) return "Logs are kept in memory only this session: the log folder could not be written."
      await system.reveal(join(folder, "pelmor.log"))
    },

    "app:open-notices": () => app.openNotices(),
    "app:open-external": async (address: string) => {
      if (!/^https?:/i.test(address)) return false
      await system.openAddress(address)
      return true
    },
    "app:show-item": async (path: string) => {
      if (await mayShow(app, path)) await system.reveal(path)
    },
    "app:open-path": async (path: string) => {
      // Only a path within the openable folders gets as far as `isProgramOrFile` and the desktop.
      // The refusal is told as text, whereas `app:show-item` stays silent.
      if (!(await mayOpen(app, path))) return "Refused: not a project or app folder"
      if (!(await isProgramOrFile(path))) return system.openPath(path)
      await system.reveal(path)
      return ""
    },

    "app:media-cache": async () => ({
      bytes: await mediaCacheSize(projects.dirs()),
      projects: projects.dirs().length,
    }),
    "app:clear-media-cache": () => clearMediaCache(projects.dirs()),
  }
}

async function mayOpen(app: IpcHost, path: string): Promise<boolean> {
  // One match is enough: [false, true] gives true. With no folders the answer is false.
  const inside = await Promise.all(app.openableFolders().map((folder) => insideRoot(folder, path)))
  return inside.includes(true)
}

/** What people export goes anywhere. */
async function mayShow(app: IpcHost, path: string): Promise<boolean> {
  // The exact path of an export job suffices, even outside the openable folders. The made files
  // are asked last, only when both other checks say no.
  const isListed = app.services.exporter.queue.exportJobs().some((job) => job.path === path)
  return isListed || (await mayOpen(app, path)) || (await madeFiles()).hasFilm(path)
}

/** What a received project holds is never started. On macOS a folder can be a program, too. */
async function isProgramOrFile(path: string): Promise<boolean> {
  // `stat` follows links, so a link to a file counts as a file and is revealed, not opened.
  const isFolder = await stat(path).then((entry) => entry.isDirectory(), ifUnreadable(true))
  // Trailing slashes don't hide a program: on macOS `Some.app//` is revealed, while elsewhere a
  // folder of that name opens like any other.
  return !isFolder || (process.platform === "darwin" && /\.app\/*$/i.test(path))
}
