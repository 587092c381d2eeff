import { join } from "node:path"
import { createDialogs } from "./desktop/dialogs"
import { createInstance } from "./desktop/instance"
import { createSecretStore } from "./desktop/secret-store"
import { createSystem } from "./desktop/system"
import { createLoopback } from "./loopback/loopback"
import type { Shell } from "./shell"
import { BrowserWindows } from "./windows/windows"

export interface ShellOptions {
  /** The folder that holds all that this copy of the app keeps. */
  profile: string
  /** The app's page, among the files that it is built of. */
  indexFile: string
  /** The window bridge, built as one script. */
  bridgeFile: string
  /** The address of a development server that serves the page in place of its files. */
  devUrl?: string
  /** What a running copy hears when this launch finds the profile taken. */
  args: string[]
}

/** The desktop as Pelmor sees it. */
export function createShell({ profile, indexFile, bridgeFile, devUrl, args }: ShellOptions): Shell {
  const loopback = createLoopback({ indexFile, bridge: bridgeFile, devUrl })
  const windows = new BrowserWindows(profile, loopback)
  return {
    description: `Node.js ${process.versions.node} with ${windows.program ?? "no browser"}`,
    windows,
    calls: loopback.calls,
    schemes: loopback.schemes,
    dialogs: createDialogs(process.platform, join(profile, "dialogs.json")),
    system: createSystem(),
    secrets: createSecretStore(),
    instance: createInstance(profile, args),
    async start() {
      await windows.start()
      await loopback.start()
    },
    async stop() {
      await windows.stop()
      await loopback.stop()
    },
  }
}
