import { cp, mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import * as esbuild from "esbuild"
import { vi } from "vitest"
import { createShell } from "../../shell"
import type { Dialogs, System } from "../../shell/shell"
import type { App } from "../app"
import { pageFiles } from "../windows/app-pages"
import { startHiddenApp } from "./test-hidden-app"

export interface TestApp {
  app: App
  /** The home folder of whoever uses the app. */
  home: string
  /** Calls a channel from the page of a real window. */
  invoke<T>(channel: string, ...values: unknown[]): Promise<T>
  /** The events that the page heard since it was last asked. */
  heard(): Promise<unknown[][]>
  /** Has the page load an address; gives the status of the answer. */
  load(address: string): Promise<number>
  close(): Promise<void>
}

/**
 * The whole app, with a page that does what a test says, and a desktop that only notes what it is asked for. With the
 * folder of the built app its pages are the real ones, which know nothing of tests.
 */
export async function startTestApp(desktop: { dialogs: Dialogs; system: System }, built?: string): Promise<TestApp> {
  const home = await mkdtemp(join(tmpdir(), "pelmor-home-"))
  vi.stubEnv("HOME", home)
  const dist = built ?? (await buildTestPage(join(home, "app")))
  const userData = join(home, "profile")
  const real = createShell({ profile: userData, ...pageFiles(dist), args: [] })
  const { app, stop } = await startHiddenApp({ ...real, ...desktop }, { userData, dist })
  return {
    app,
    home,
    invoke: (channel, ...values) => app.workerCalls.call("invoke", [channel, ...values]),
    heard: () => app.workerCalls.call("heard"),
    load: (address) => app.workerCalls.call("load", address),
    async close() {
      await stop()
      vi.unstubAllEnvs()
      // A project's first version may still be on its way.
      await rm(home, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

/** Builds an app of which only the window bridge is real. */
async function buildTestPage(folder: string): Promise<string> {
  const dist = join(folder, "dist")
  const page = join(dist, "renderer")
  await mkdir(page, { recursive: true })
  await cp("resources", join(folder, "resources"), { recursive: true })
  await writeFile(join(page, "index.html"), `<!doctype html><script type="module" src="index.js"></script>`)
  const bundle = { bundle: true, logLevel: "warning" } as const
  await esbuild.build({ ...bundle, entryPoints: ["src/main/ipc/test-page.ts"], outfile: join(page, "index.js") })
  await esbuild.build({ ...bundle, entryPoints: ["src/preload/preload.ts"], outfile: join(dist, "preload.js") })
  return dist
}
