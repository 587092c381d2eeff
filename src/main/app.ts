import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { appEnv } from "../shared/env"
import { Failure } from "../shared/failure"
import type { AppWindow, Caller, Picture, Shell } from "../shell/shell"
import { type AppPages, isAppPage } from "./app-pages"
import { forwardConsole } from "./console"
import { log } from "./log"
import { McpHttp } from "./mcp/http"
import { ensureMcpToken } from "./mcp/token"
import { noticesWindow } from "./notices"
import { RendererCalls } from "./renderer-calls"
import { WorkerWindow } from "./worker-window"

const AGENT_QUIET_MS = 3000

export interface AppPlace {
  version: string
  /** The profile folder. */
  userData: string
  /** The folder of the built main script; the windows' page lies beside it. */
  dist: string
  args: readonly string[]
}

/** The main process's one object: it owns every service and window, and shuts them down in order. */
export class App {
  readonly version: string
  readonly userData: string
  readonly mcpToken: string
  readonly resources: string
  readonly docsDir: string
  readonly mcp: McpHttp
  readonly worker: RendererCalls
  readonly headless: boolean
  readonly pages: AppPages
  editor: AppWindow | undefined
  /** Set once an outside agent has connected: its calls must never wait for a person to answer a dialog. */
  dialogsSuppressed = false

  readonly #workerWindow: WorkerWindow
  #notices: AppWindow | undefined
  #agentCalls = 0
  #agentQuiet: NodeJS.Timeout | undefined

  constructor(
    readonly shell: Shell,
    { version, userData, dist, args }: AppPlace,
  ) {
    this.version = version
    this.userData = userData
    this.mcpToken = ensureMcpToken(userData)
    this.resources = join(dist, "..", "resources")
    this.docsDir = join(this.resources, "docs")
    this.headless = args.includes("--hidden") || appEnv("HEADLESS") === "1"
    this.pages = { devUrl: appEnv("DEV_URL"), indexFile: join(dist, "renderer", "index.html") }
    this.mcp = new McpHttp(this)
    this.#workerWindow = new WorkerWindow(shell.windows, shell.calls, this.#pageAddress("role=worker"))
    this.worker = new RendererCalls(shell.calls, () => this.workerContents())
    this.#guardNavigation()
  }

  /** Opens the editor, or brings the open one to the front. */
  openEditor(): AppWindow {
    if (this.editor && !this.editor.isClosed) {
      this.editor.focus()
      return this.editor
    }
    const editor = this.shell.windows.open({
      address: this.#pageAddress("role=editor"),
      title: "Pelmor",
      width: 1440,
      height: 900,
      minWidth: 960,
      minHeight: 600,
      background: "#1e1e1e",
    })
    forwardConsole(editor.page, "editor")
    editor.page.on("closed", () => {
      if (this.editor === editor) this.editor = undefined
    })
    this.editor = editor
    return editor
  }

  async openNotices(): Promise<void> {
    if (this.#notices && !this.#notices.isClosed) this.#notices.focus()
    else this.#notices = this.shell.windows.open(await noticesWindow(join(this.docsDir, "NOTICE.md")))
  }

  /** Opens a project in the editor. */
  showProject(id: string): void {
    const { page } = this.openEditor()
    const show = () => page.send("app:show-project", id)
    if (page.isLoaded) show()
    else {
      const stop = page.on("loaded", () => {
        stop()
        show()
      })
    }
  }

  async screenshot(): Promise<Picture> {
    if (!this.editor) throw new Failure("unavailable", "The editor window is not open (the app is running headless)")
    return this.editor.page.capture()
  }

  broadcast(channel: string, ...values: unknown[]): void {
    for (const page of this.#windowPages()) page.send(channel, ...values)
  }

  /** Counts outside agents' tool calls in flight; a run of calls, one after another, reads as one activity. */
  agentActivity(delta: number): void {
    this.#agentCalls += delta
    clearTimeout(this.#agentQuiet)
    if (this.#agentCalls > 0) this.broadcast("mcp:activity", this.#agentCalls)
    else this.#agentQuiet = setTimeout(() => this.broadcast("mcp:activity", 0), AGENT_QUIET_MS)
  }

  onExternalAgent(): void {
    if (this.dialogsSuppressed) return
    this.dialogsSuppressed = true
    log("info", "[mcp] external agent connected; modal dialogs suppressed")
  }

  /** The hidden worker's page, once it has announced itself. */
  workerContents() {
    return this.#workerWindow.contents()
  }

  /** Whether a call comes from one of the app's own windows, from its main frame, showing the app's own page. */
  trusted({ page, isMainFrame, address }: Caller): boolean {
    return isMainFrame && this.#windowPages().includes(page) && isAppPage(address, this.pages)
  }

  async shutdown(): Promise<void> {
    clearTimeout(this.#agentQuiet)
    await this.mcp.stop()
  }

  #windowPages() {
    return [this.editor?.page, this.#workerWindow.page].filter((page) => page && !page.isGone) as Caller["page"][]
  }

  #pageAddress(query: string): string {
    return `${this.pages.devUrl ?? pathToFileURL(this.pages.indexFile)}?${query}`
  }

  /** No link, dropped file or composition code ever replaces a page that holds the bridge. */
  #guardNavigation(): void {
    this.shell.windows.onPage((page) =>
      page.guard(({ address, isMainFrame }) => {
        if (!isMainFrame || isAppPage(address, this.pages)) return true
        log("warn", `[app] blocked navigation to ${address.slice(0, 200)}`)
        return false
      }),
    )
  }
}
