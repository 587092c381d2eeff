import { spawn } from "node:child_process"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { within } from "../shared/within"
import type { Shell } from "../shell/shell"
import { App } from "./app"
import { pruneExports } from "./export/export-scene"
import { fileTroubles } from "./files/app-state/trouble"
import { healAtStart } from "./integrations/integrations"
import { appCommand } from "./integrations/launch"
import { installIpc } from "./ipc/install-ipc"
import { log, readLogTail } from "./log/log"
import { startLogFile, stopLogFile } from "./log/log-file"
import { markQuit, markRunning, unfinishedRunLine } from "./log/run-marker"
import type { Projects } from "./projects/projects"
import { followProxy } from "./proxy"
import { followPublishing } from "./publish/dates/follow"
import { watchOwnFiles } from "./updates/own-files"
import { guardFrames } from "./windows/sandbox"

const QUIT_WITHIN_MS = 3000
/** What people did is written however slow their disk is, unless it is gone. */
const LAND_WITHIN_MS = 60_000
/** A browser's start takes all of the processor, and the editor's first picture would come a second later. */
const EDITOR_FIRST_MS = 1000
/** How often a hidden app that was replaced looks whether it may start anew. */
const IDLE_EVERY_MS = 10_000

export interface Start {
  shell: Shell
  /** Ends when windows can open, or says why they can't. */
  shellStarted: Promise<void>
  /** The folder of the built main script. */
  dist: string
  /** The profile folder. */
  userData: string
  args: readonly string[]
}

/** Runs the app until somebody quits it. */
export async function run({ shell, shellStarted, dist, userData, args }: Start): Promise<void> {
  const { version } = JSON.parse(readFileSync(join(dist, "..", "package.json"), "utf8")) as { version: string }
  startLogFile(join(userData, "logs"))
  const tail = readLogTail(60)
  const unfinished = markRunning({ pid: process.pid, version, startedAt: new Date().toISOString() })
  log("info", `[app] started ${version} on ${process.platform} ${process.arch}, ${shell.description}`)
  if (unfinished) log("warn", unfinishedRunLine(unfinished, tail))
  void followProxy(() => shell.system.proxy())

  const restart = () => {
    const isShown = app.editor !== undefined
    quit(() => startAgain(isShown))
  }
  /** Starts the app that lies here now, with its window or without. */
  const startAgain = (isShown: boolean) => {
    shell.instance.unlock()
    const own = args.filter((arg) => arg !== "--hidden")
    const { cmd, args: all } = appCommand(dist, isShown ? own : [...own, "--hidden"])
    spawn(cmd, all, { detached: true, stdio: "ignore" }).unref()
  }
  const app: App = new App(shell, { version, userData, dist, args, restart })
  const quit = quitOnce(app, shell)
  const { crashReports } = app.services
  void crashReports.startIfAllowed()
  shell.windows.onPage((page) => {
    guardFrames(page)
    page.on("crashed", ({ reason }) => crashReports.captureRendererError({ message: reason, source: "editor" }))
  })
  let isReplaced = false
  shell.instance.onSecondLaunch((asked) => {
    if (asked.includes("--hidden")) return
    // Whoever opens the app means the newest one.
    if (isReplaced && app.isIdle) quit(() => startAgain(true))
    else app.openEditor()
  })
  shell.windows.onClosed((visibleLeft) => {
    if (visibleLeft === 0 && process.platform !== "darwin" && !app.headless) quit(() => app.services.updates.end())
  })
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => quit())
  // Whoever reads along may leave before the app does. Each failure told to nobody would bring about the next one.
  for (const output of [process.stdout, process.stderr]) output.on("error", () => {})
  process.on("exit", () => app.services.chats.killAllNow())
  process.on("uncaughtException", (error) => log("error", `[main] ${error?.stack ?? error}`))
  process.on("unhandledRejection", (reason) => log("error", `[main] unhandled: ${(reason as Error)?.stack ?? reason}`))

  watchOwnFiles(dist, (version) => {
    log("info", `[updates] ${version} was installed while this copy runs`)
    app.services.updates.replaced(version)
    if (isReplaced) return
    isReplaced = true
    // Nobody is there to press a button of a hidden app.
    setInterval(() => app.isIdle && restart(), IDLE_EVERY_MS).unref()
  })

  /** Somebody who opened the app from a menu sees no terminal. */
  const failToStart = (why: string) => {
    log("error", why)
    process.exitCode = 1
    if (!app.headless) shell.dialogs.tell(why)
  }
  try {
    await shellStarted
    await app.services.projects.load()
  } catch (error) {
    failToStart((error as Error).message)
    return quit()
  }
  if (!unfinished && !app.headless) compileLastProject(app.services.projects)
  // A list of projects that was damaged may lack some whose exports are wanted.
  if (fileTroubles().length === 0) {
    pruneExports(app.services, app.services.workspaces.movedRoot).catch((error) =>
      log("warn", `[export] could not prune the export queue: ${error.message}`),
    )
  }
  void app.services.chats.checkpoints.recover()
  app.services.linkedMedia
    .adopt(app.services.projects.records)
    .catch((error) => log("warn", `[library] could not note what is linked into projects: ${error.message}`))
  app.services.skillLibrary.start({ looksByItself: !app.headless })
  installIpc(app)
  log("info", `[app] Pelmor ${version} - MCP ${(await app.mcp.start()) ?? "unavailable"}`)
  if (app.headless) startWorker(app)
  else {
    const { page } = app.openEditor()
    const stops = [
      page.on("loaded", () => {
        for (const stop of stops) stop()
        setTimeout(startWorker, EDITOR_FIRST_MS, app)
      }),
      page.on("crashed", ({ reason }) => failToStart(`Pelmor could not open its window: ${reason}`)),
    ]
  }
  app.services.updates.start()
  void healAtStart(app.launch)
  void followPublishing(app.services)
}

/** The window most likely goes on with it, and asks for it half a second from now. */
function compileLastProject(projects: Projects): void {
  const [last] = projects.records.toSorted((a, b) => b.openedAt - a.openedAt)
  if (last) projects.compile(last.id).catch((error) => log("warn", `[compile] ${last.dir}: ${error.message}`))
}

/** Whoever needs the hidden window sooner starts it by that. */
function startWorker(app: App): void {
  app.workerContents().catch((error) => log("error", `[worker] ${error}`))
}

/** The first request shuts the app down within its bound; later ones change nothing. `last` comes at the very end. */
function quitOnce(app: App, shell: Shell): (last?: () => void) => void {
  let quitting = false
  return async (last) => {
    if (quitting) return
    quitting = true
    // Agents first, while their projects are open: what their turns changed is still noted.
    await app.services.chats.stopAll().catch((error) => log("error", `[app] shutdown: ${error}`))
    const ended = app.shutdown().catch((error) => log("error", `[app] shutdown: ${error}`))
    await within(QUIT_WITHIN_MS, ended)
    const landed = app.services.landed().catch((error) => log("error", `[app] shutdown: ${error}`))
    await within(LAND_WITHIN_MS, landed)
    log("info", "[app] quit")
    markQuit()
    await Promise.all([stopLogFile(), shell.stop()])
    last?.()
    process.exit()
  }
}
