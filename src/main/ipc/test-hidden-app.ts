import type { Shell } from "../../shell/shell"
import { App } from "../app"
import { installIpc } from "./install-ipc"

export interface HiddenApp {
  app: App
  stop(): Promise<void>
}

/** The app without a window, in the process of a test or a benchmark. */
export async function startHiddenApp(shell: Shell, place: { userData: string; dist: string }): Promise<HiddenApp> {
  const app = new App(shell, { version: "1.2.3", ...place, args: ["--hidden"] })
  await shell.start()
  await app.services.projects.load()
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
