// How this copy of the app starts itself: the one place that knows.

import { join } from "node:path"
import { appEnv } from "../../shared/env"

/** What runs the `pelmor` command, and the skills that agents get with it. */
export interface Launch {
  command: string
  args: string[]
  skillsDir: string
}

/** `dist` is the folder of the built scripts. */
export function selfLaunch(dist: string): Launch {
  return {
    command: process.execPath,
    args: [join(dist, "pelmor.js")],
    skillsDir: join(dist, "..", "resources", "docs", "skills"),
  }
}

/** What starts the app without a window. */
export function appCommand(dist: string): { cmd: string; args: string[] } {
  const cmd = appEnv("APP_BIN")
  if (cmd) return { cmd, args: [...JSON.parse(appEnv("APP_ARGS") ?? "[]"), "--hidden"] }
  return { cmd: process.execPath, args: ["--enable-source-maps", join(dist, "main.js"), "--hidden"] }
}
