import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join, resolve } from "node:path"
import { fileURLToPath } from "node:url"
import type { KeyInput, Page } from "puppeteer-core"
import { App } from "../../../main/app"
import type { Chats } from "../../../main/chats/chats"
import type { AppEvents } from "../../../main/ipc/events"
import { installIpc } from "../../../main/ipc/install-ipc"
import { makeMedia } from "../../../main/media/test-recipes"
import type { Projects } from "../../../main/projects/projects"
import type { Research } from "../../../main/research/research"
import type { Workspaces } from "../../../main/workspaces/workspaces"
import type { Line } from "../../../shell/calls/page-line"
import { createShell } from "../../../shell/index"
import { startTestBrowser } from "../../../shell/loopback/test-browser"
import type { AppWindow, Calls } from "../../../shell/shell"
import type { project } from "../project/route"

export interface TestEditor {
  /** A home folder of its own. */
  home: string
  workspaces: Workspaces
  projects: Projects
  chats: Chats
  research: Research
  /** Opens a window of the editor, as it was built last, on a project if one is given. */
  open(project?: string): Promise<Page>
  /** Has all windows open a project, and waits for none of them. */
  show(project: string): void
  /** Tells all windows of something, as the app does. */
  tell: App["broadcast"]
  /** Makes a project of one source file, and opens a window on it. `media` are files of its library, as ffmpeg makes them. */
  openFilm(source: string, media?: Record<string, readonly string[]>): Promise<{ page: Page; file: string }>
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
  /** The main process has other work: it answers each call once this has ended. */
  beforeAnswer?: (channel: string) => Promise<unknown>
  /** The window's. A small one closes some panels at first, which come back later. */
  size?: { width: number; height: number }
}

/** The whole app as it was built last, with a home folder of its own and windows that a test has in its hands. */
export async function startTestEditor({
  buildPage,
  isVisible,
  beforeAnswer,
  size = { width: 1440, height: 900 },
}: TestEditorOptions = {}): Promise<TestEditor> {
  const home = await mkdtemp(join(tmpdir(), "pelmor-editor-"))
  process.env.HOME = home
  const dist = resolve("dist")
  const built = join(dist, "renderer")
  // The built page names its own scripts.
  const html = await readFile(buildPage ? "src/renderer/index.html" : join(built, "index.html"), "utf8")
  const browser = await startTestBrowser(html, { isVisible, isBusy: true })
  const page = dirname(fileURLToPath(browser.address))
  await buildPage?.(page)
  const own = await readdir(page)
  const others = (await readdir(built)).filter((name) => !own.includes(name))
  await Promise.all(others.map((name) => symlink(join(built, name), join(page, name))))
  const files = { indexFile: join(page, "index.html"), bridgeFile: join(dist, "preload.js") }
  const { calls, schemes } = browser.loopback
  if (beforeAnswer) answerLate(calls, beforeAnswer)
  const shell = { ...createShell({ profile: home, ...files, args: [] }), calls, schemes }
  const app = new TestApp(shell, { version: "1.2.3", userData: home, dist, args: ["--hidden"] })
  await app.services.projects.load()
  installIpc(app)

  async function open(project?: string): Promise<Page> {
    const { page, line, caller } = await browser.open(size)
    app.lines.push(line)
    // Some calls are the editor's alone.
    app.editor = { page: caller, isClosed: false } as AppWindow
    if (!project) return page
    line.send("app:show-project", [project])
    await page.waitForFunction(
      (id) => __pelmorEditor.project()?.id === id && __pelmorEditor.project()?.picture.duration(),
      {},
      project,
    )
    return page
  }

  return {
    home,
    workspaces: app.services.workspaces,
    projects: app.services.projects,
    chats: app.services.chats,
    research: app.services.research,
    open,
    tell: (event, ...values) => app.broadcast(event, ...values),
    show: (project) => app.broadcast("app:show-project", project),
    async openFilm(source, media = {}) {
      const folder = join(home, "film")
      const file = join(folder, "index.tsx")
      await mkdir(join(folder, "assets"), { recursive: true })
      await writeFile(join(folder, "package.json"), `{ "name": "film", "main": "index.tsx" }`)
      await writeFile(file, source)
      for (const [name, how] of Object.entries(media)) await makeMedia(join(folder, "assets", name), ...how)
      const { id } = await app.services.projects.open(folder)
      return { page: await open(id), file }
    },
    async close() {
      await app.shutdown()
      await browser.close()
      // A project's first version may still be on its way.
      await rm(home, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

function answerLate(calls: Calls, beforeAnswer: (channel: string) => Promise<unknown>): void {
  const handle = calls.handle.bind(calls)
  calls.handle = (channel, answer) =>
    handle(channel, async (...call) => {
      await beforeAnswer(channel)
      return answer(...call)
    })
}

/** Presses keys one after another: "Enter", "Control+Shift+z". */
export async function pressKeys(page: Page, ...presses: string[]): Promise<void> {
  for (const keys of presses) {
    const held = keys.split("+") as KeyInput[]
    const last = held.pop()!
    for (const key of held) await page.keyboard.down(key)
    // Let go at once: to the app, a press that waits until a busy page has answered is a long one.
    await Promise.all([page.keyboard.down(last), page.keyboard.up(last)])
    for (const key of held.reverse()) await page.keyboard.up(key)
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
