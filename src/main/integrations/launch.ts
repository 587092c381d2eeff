// How this copy of the app starts itself: the one place that knows.

import { existsSync } from "node:fs"
import { join } from "node:path"
import { appEnv } from "../../shared/env"

/** What runs the `pelmor` command, and the skills that agents get with it. */
export interface Launch {
  command: string
  args: string[]
  skillsDir: string
}

/**
 * The folder of built scripts from which the app starts next time, given that of the ones that run. An installed copy
 * runs in a folder of its own, which outlives its update; a link beside that leads to the newest.
 */
export function nextDist(dist: string): string {
  const isInstalled = existsSync(join(dist, "..", "resources", "package-type"))
  return isInstalled ? join(dist, "..", "..", "current", "dist") : dist
}

/** `dist` is the folder of the built scripts. */
export function selfLaunch(dist: string): Launch {
  const next = nextDist(dist)
  return {
    command: runtimeOf(dist, next),
    args: [join(next, "pelmor.js")],
    skillsDir: join(next, "..", "resources", "docs", "skills"),
  }
}

/** What starts the app, without a window unless told otherwise. */
export function appCommand(dist: string, own = ["--hidden"]): { cmd: string; args: string[] } {
  const cmd = appEnv("APP_BIN")
  if (cmd) return { cmd, args: [...JSON.parse(appEnv("APP_ARGS") ?? "[]"), ...own] }
  const next = nextDist(dist)
  return { cmd: runtimeOf(dist, next), args: [join(next, "main.js"), ...own] }
}

/** A package brings its own. */
const runtimeOf = (dist: string, next: string) => (next === dist ? process.execPath : join(next, "..", "node"))
