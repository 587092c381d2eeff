import { cp, mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join, resolve } from "node:path"
import { fileURLToPath } from "node:url"
import type { Page } from "puppeteer-core"
import { App } from "../../../main/app"
import type { AppEvents } from "../../../main/ipc/channels"
import { installIpc } from "../../../main/ipc/install-ipc"
import type { Projects } from "../../../main/projects/projects"
import { installSandboxProtocol } from "../../../main/windows/sandbox"
import { createShell } from "../../../shell/index"
import type { Line } from "../../../shell/loopback/loopback"
import { startTestBrowser } from "../../../shell/loopback/test-browser"
import type { project } from "../project/open-project"

export interface TestEditor {
  /** A home folder of its own. */
  home: string
  projects: Projects
  /** Opens a window of the editor, as it was built last, on a project if one is given. */
  open(project?: string): Promise<Page>
  close(): Promise<void>
}

declare global {
  var __pelmorEditor: { project: typeof project }
}

interface TestEditorOptions {
  /** Puts another script in the place of the page's own, in that folder. */
  buildPage?: (folder: string) => Promise<void>
  /** The window is there to be seen and used. */
  isVisible?: boolean
}

/** The whole app as it was built last, with a home folder of its own and windows that a test has in its hands. */
export async function startTestEditor({ buildPage, isVisible }: TestEditorOptions = {}): Promise<TestEditor> {
  const home = await mkdtemp(join(tmpdir(), "pelmor-editor-"))
  process.env.HOME = home
  const dist = resolve("dist")
  const browser = await startTestBrowser("", { isVisible, isAlone: true })
  const page = dirname(fileURLToPath(browser.address))
  await cp(join(dist, "renderer"), page, { recursive: true })
  await buildPage?.(page)
  const files = { indexFile: join(page, "index.html"), bridgeFile: join(dist, "preload.js") }
  const { calls, schemes } = browser.loopback
  const shell = { ...createShell({ profile: home, ...files, args: [] }), calls, schemes }
  const app = new TestApp(shell, { version: "1.2.3", userData: home, dist, args: ["--hidden"] })
  await app.projects.load()
  app.installProtocol()
  installSandboxProtocol(schemes, dist)
  installIpc(app)
  return {
    home,
    projects: app.projects,
    async open(project) {
      const { page, line } = await browser.open()
      app.lines.push(line)
      if (!project) return page
      line.send("app:show-project", [project])
      await page.waitForFunction(
        (id) => __pelmorEditor.project()?.id === id && __pelmorEditor.project()?.duration(),
        {},
        project,
      )
      return page
    },
    async close() {
      await app.shutdown()
      await browser.close()
      // A project's first version may still be on its way.
      await rm(home, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

/** Its windows are pages of the test's browser, which the app has not opened. */
class TestApp extends App {
  readonly lines: Line[] = []

  override trusted(): boolean {
    return true
  }

  override broadcast<Name extends keyof AppEvents>(event: Name, ...values: AppEvents[Name]): void {
    for (const line of this.lines) line.send(event, values)
  }
}
