import { join, resolve } from "node:path"
import { App } from "../src/main/app"
import { installIpc } from "../src/main/ipc/install-ipc"
import { installSandboxProtocol } from "../src/main/windows/sandbox"
import { createShell } from "../src/shell"
import type { SecretStore } from "../src/shell/shell"

/**
 * The built app without a window, in this process. `home` stands in for the person's own folder, which stays as it is, and
 * `secrets` for a keyring.
 */
export async function startHiddenApp(
  home: string,
  secrets?: SecretStore,
): Promise<{ app: App; stop(): Promise<void> }> {
  process.env.HOME = home
  const dist = resolve("dist")
  const userData = join(home, "hidden-app")
  const files = { indexFile: join(dist, "renderer/index.html"), bridgeFile: join(dist, "preload.js") }
  const system = createShell({ profile: userData, ...files, args: [] })
  const shell = { ...system, secrets: secrets ?? system.secrets }
  const app = new App(shell, { version: "0", userData, dist, args: ["--hidden"] })
  await shell.start()
  await app.services.projects.load()
  app.installProtocol()
  installSandboxProtocol(shell.schemes, dist)
  installIpc(app)
  return {
    app,
    async stop() {
      await app.services.chats.stopAll()
      await app.shutdown()
      await shell.stop()
    },
  }
}
