import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { appEnv } from "../shared/env"
import { Failure } from "../shared/failure"
import type { AppWindow, Caller, Screenshot, Shell } from "../shell/shell"
import type { Tool } from "./calls/tool"
import { ensureMcpToken } from "./endpoint/token"
import { type Launch, selfLaunch } from "./integrations/launch"
import type { AppEvents } from "./ipc/events"
import { log } from "./log/log"
import { McpHttp } from "./mcp/http"
import { installMediaProtocol } from "./media/serve/media-scheme"
import { appCipher } from "./secrets"
import { createServices, type Services } from "./services"
import { skillInstructions } from "./skills/instructions"
import { type AppPages, isAppPage, pageFiles } from "./windows/app-pages"
import { forwardConsole } from "./windows/console"
import { EDITOR_WINDOW, isHeadless } from "./windows/editor-window"
import { noticesWindow } from "./windows/notices"
import { RendererCalls } from "./windows/renderer-calls"
import { installSandboxProtocol } from "./windows/sandbox"
import { workerBehind } from "./windows/worker"
import { WorkerWindow } from "./windows/worker-window"

const AGENT_QUIET_MS = 3000
const ACTIVITY_EVERY_MS = 200
/** A window that falls again this soon after it came back would only go on falling. */
const COMES_BACK_EVERY_MS = 60_000

interface AppPlace {
  version: string
  /** The profile folder. */
  userData: string
  /** The folder of the built main script; the windows' page lies beside it. */
  dist: string
  args: readonly string[]
  /** Quits the app and starts it again. */
  restart?(): void
}

/** The app as a whole: its windows, its start and its end. What it does is done by its services. */
export class App {
  readonly version: string
  readonly userData: string
  readonly mcpToken: string
  /** How agents start the command that leads them here. */
  readonly launch: Launch
  readonly services: Services
  readonly mcp: McpHttp
  readonly headless: boolean
  readonly pages: AppPages
  /** Reaches the hidden worker's page. */
  readonly workerCalls: RendererCalls
  editor: AppWindow | undefined
  terminalWindow: AppWindow | undefined
  /** Set once an outside agent has connected: its calls must never wait for a person to answer a dialog. */
  dialogsSuppressed = false

  readonly #dist: string
  readonly #workerWindow: WorkerWindow
  #tools: Promise<readonly Tool[]> | undefined
  #notices: AppWindow | undefined
  #agentCalls = 0
  #activityTimer: NodeJS.Timeout | undefined
  #activityToldMs = Number.NEGATIVE_INFINITY
  #cameBackMs = Number.NEGATIVE_INFINITY
  #isEnding = false

  constructor(
    readonly shell: Shell,
    { version, userData, dist, args, restart = () => {} }: AppPlace,
  ) {
    this.version = version
    this.userData = userData
    this.#dist = dist
    this.mcpToken = ensureMcpToken(userData)
    this.launch = selfLaunch(dist)
    this.headless = isHeadless(args)
    this.pages = { devUrl: appEnv("DEV_URL"), indexFile: pageFiles(dist).indexFile }
    this.#workerWindow = new WorkerWindow(shell.windows, shell.calls, this.#pageAddress("role=worker"))
    this.workerCalls = new RendererCalls(shell.calls, (use, staysMs) => this.#workerWindow.during(use, staysMs))
    this.services = createServices({
      userData,
      version,
      resources: join(dist, "..", "resources"),
      dist,
      worker: workerBehind(this.workerCalls),
      trash: (path) => shell.system.trash(path),
      cipher: appCipher(userData, shell.secrets),
      openAddress: (address) => shell.system.openAddress(address),
      reveal: (path) => shell.system.reveal(path),
      drawing: () => shell.windows.drawing(),
      restart,
    })
    const { docsDir, projects, externalRuns, overwrites, chats, skills, sessionKeys, sources } = this.services
    this.mcp = new McpHttp({
      version,
      userData,
      docsDir,
      mcpToken: this.mcpToken,
      sessionKeys,
      projects,
      externalRuns,
      overwrites,
      tools: () => this.tools(),
      sources,
      chatOutside: (chat, reaches) => chats.outsideOf(chat, reaches),
      askForChat: (chat, outside, signal) => chats.askFor(chat, outside, signal),
      chatHolder: (chat) => chats.holderOf(chat),
      chatPath: (chat, path) => chats.store.get(chat).gate.placeOf(path),
      chatWorkspace: (chat) => chats.workspaceOf(chat),
      chatTools: async (chat) => (await import("./mcp/catalog")).chatCatalog(this.services, chat),
      skillInstructions: () => skillInstructions(skills),
      agentActivity: (delta) => this.agentActivity(delta),
      reviewLook: (run, look) => chats.looks.report(run, look),
      onExternalAgent: () => this.onExternalAgent(),
    })
    this.#guardNavigation()
  }

  /** What agents can call. It takes long to load, which is no part of the app's start. */
  tools(): Promise<readonly Tool[]> {
    this.#tools ??= import("./mcp/catalog").then(({ catalog }) => catalog(this.services, this))
    return this.#tools
  }

  /** Where the person's work and the app's own documents lie: what is in there may be shown and opened. */
  openableFolders(): string[] {
    const { projects, workspaces, skills, docsDir } = this.services
    const skillFolders = [skills.folders().skillsDir, skills.libraryDir]
    return [projects.rootDir, docsDir, ...skillFolders, ...projects.dirs(), ...workspaces.dirs()]
  }

  /** Serves media, the app's own files, and the realm of project code to the windows. */
  serveFiles(): void {
    const { devUrl } = this.pages
    installSandboxProtocol(this.shell.schemes, this.#dist)
    installMediaProtocol(this.shell.schemes, {
      roots: () => [...this.openableFolders(), this.userData],
      origins: ["file://", ...(devUrl ? [new URL(devUrl).origin] : [])],
    })
  }

  /** Opens the editor, or brings the open one to the front. */
  openEditor(): AppWindow {
    if (this.editor && !this.editor.isClosed) {
      this.editor.focus()
      return this.editor
    }
    const editor = this.shell.windows.open({
      ...EDITOR_WINDOW,
      address: this.#pageAddress("role=editor"),
      minWidth: 960,
      minHeight: 600,
    })
    forwardConsole(editor.page, "editor")
    const stop = editor.page.on("loaded", () => {
      stop()
      editor.page.on("crashed", () => this.#bringBack(editor))
    })
    editor.page.on("closed", () => {
      if (this.editor === editor) this.editor = undefined
    })
    this.editor = editor
    return editor
  }

  /** Opens the window in which a project's terminal stands by itself. */
  openTerminal(project: string, title: string): AppWindow {
    const window = this.shell.windows.open({
      address: this.#pageAddress(`role=terminal&project=${encodeURIComponent(project)}`),
      title,
      width: 960,
      height: 640,
      minWidth: 420,
      minHeight: 240,
      background: "#181818",
    })
    forwardConsole(window.page, "editor")
    this.terminalWindow = window
    return window
  }

  /** A page or browser that fell takes nothing with it but the window: what runs here goes on. */
  #bringBack(fallen: AppWindow): void {
    const now = performance.now()
    if (this.#isEnding || this.editor !== fallen || now - this.#cameBackMs < COMES_BACK_EVERY_MS) return
    this.#cameBackMs = now
    this.editor = undefined
    this.openEditor()
    fallen.close()
  }

  async openNotices(): Promise<void> {
    if (this.#notices && !this.#notices.isClosed) this.#notices.focus()
    else this.#notices = this.shell.windows.open(await noticesWindow(join(this.services.docsDir, "NOTICE.md")))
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

  async screenshot(): Promise<Screenshot> {
    if (!this.editor) throw new Failure("unavailable", "The editor window is not open (the app is running headless)")
    return this.editor.page.capture()
  }

  broadcast<Name extends keyof AppEvents>(event: Name, ...values: AppEvents[Name]): void {
    for (const page of this.#windowPages()) page.send(event, ...values)
  }

  /** Counts outside agents' tool calls in flight; a run of calls, one after another, reads as one activity. */
  agentActivity(delta: number): void {
    this.#agentCalls += delta
    clearTimeout(this.#activityTimer)
    const tell = () => {
      this.#activityToldMs = performance.now()
      this.broadcast("mcp:activity", this.#agentCalls)
    }
    // A hundred agents at once would keep the windows busy with little else.
    const waitMs = this.#agentCalls > 0 ? this.#activityToldMs + ACTIVITY_EVERY_MS - performance.now() : AGENT_QUIET_MS
    if (waitMs <= 0) tell()
    else this.#activityTimer = setTimeout(tell, waitMs)
  }

  /** Nobody looks at the app, and nothing would be lost if it ended now. */
  get isIdle(): boolean {
    return !this.editor && this.#agentCalls === 0 && !this.services.isAtWork()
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
    this.#isEnding = true
    clearTimeout(this.#activityTimer)
    await this.services.close()
    this.mcp.stop()
  }

  #windowPages() {
    return [this.editor?.page, this.terminalWindow?.page, this.#workerWindow.page].filter(
      (page) => page && !page.isGone,
    ) as Caller["page"][]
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
