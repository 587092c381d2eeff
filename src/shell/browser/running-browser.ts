import { type ChildProcess, spawn } from "node:child_process"
import type { Readable, Writable } from "node:stream"
import { within } from "../../shared/within"
import { type Session, Wire } from "./wire"

const OPENS_WITHIN_MS = 30_000
/** What its pages have stored lately reaches the disk only as it ends. */
const ENDS_WITHIN_MS = 3000

export interface Tab {
  /** Names the page, and its main frame. */
  id: string
  page: Session
  browser: Session
  /** Tells how the browser ended where the window went with it. */
  closed: Promise<Ending | undefined>
}

export interface Ending {
  reason: string
  exitCode: number
}

/** The first colour that a window has on Linux, before the browser paints anything. */
const LOOK = { GTK_THEME: "Adwaita:dark" }
/** A browser ends itself when a message bus that it has found goes away. One without windows needs none. */
export const NO_BUS = { DBUS_SESSION_BUS_ADDRESS: "disabled:", DBUS_SYSTEM_BUS_ADDRESS: "disabled:" }

/** One browser process. It ends by itself when its pipe closes, so it never outlives the main process. */
export class RunningBrowser {
  readonly ended: Promise<Ending>
  readonly session: Session
  /** True from the moment that its last window closed. */
  isEnding = false
  #hasShown = false
  readonly #process: ChildProcess
  readonly #expected = new Map<string, (tab: Tab) => void>()
  readonly #open = new Map<string, { targetId: string; part: () => void }>()

  constructor(path: string, args: string[], isHidden: boolean) {
    // In a process group of its own, so that Ctrl+C in a terminal reaches only us and we can end it in order.
    this.#process = spawn(path, args, {
      detached: process.platform !== "win32",
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      env: { ...process.env, ...(isHidden ? NO_BUS : LOOK) },
    })
    this.ended = this.#awaitEnd()
    const [, , , toBrowser, fromBrowser] = this.#process.stdio
    this.session = new Wire(toBrowser as Writable, fromBrowser as Readable).browser
    this.session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => this.#meet(sessionId, targetInfo))
    this.session.on("Target.detachedFromTarget", ({ sessionId }) => this.#part(sessionId))
    const filter = [{ type: "page" }, { exclude: true }]
    this.session.tell("Target.setDiscoverTargets", { discover: true, filter })
    this.session.tell("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter,
    })
  }

  /** The page whose address ends in the mark. */
  async page(mark: string): Promise<Tab> {
    const shown = new Promise<Tab>((resolve) => this.#expected.set(mark, resolve))
    const failed = this.ended.then(({ reason }) => Promise.reject(new Error(reason)))
    try {
      return await within(OPENS_WITHIN_MS, Promise.race([shown, failed]), () => {
        throw new Error("the browser opened no window in time")
      })
    } finally {
      this.#expected.delete(mark)
      this.#endUnlessUsed()
    }
  }

  async stop(): Promise<void> {
    this.isEnding = true
    // A browser that closes tells its pages nothing, and they note where the person was when they close.
    for (const { targetId } of this.#open.values()) this.session.tell("Target.closeTarget", { targetId })
    if (this.#open.size === 0) this.session.tell("Browser.close")
    const late = setTimeout(() => this.#kill(), ENDS_WITHIN_MS)
    await this.ended
    clearTimeout(late)
  }

  #meet(sessionId: string, { targetId, url }: { targetId: string; url: string }): void {
    const page = this.session.attached(sessionId)
    const [, mark = ""] = /[?#]([\w-]+)$/.exec(url) ?? []
    const welcome = this.#expected.get(mark)
    if (!welcome) {
      this.#turnAway(page, targetId, url)
      return
    }
    const detached = new Promise<undefined>((resolve) => {
      this.#open.set(sessionId, { targetId, part: () => resolve(undefined) })
    })
    this.#hasShown = true
    welcome({ id: targetId, page, browser: this.session, closed: Promise.race([detached, this.ended]) })
  }

  /** Pages open no windows; one that appears all the same closes before anything leaves it. */
  #turnAway(page: Session, targetId: string, url: string): void {
    const isDevTools = url.startsWith("devtools:")
    if (!isDevTools) page.tell("Fetch.enable")
    page.tell("Runtime.runIfWaitingForDebugger")
    if (!isDevTools) this.session.tell("Target.closeTarget", { targetId })
  }

  #part(sessionId: string): void {
    this.#open.get(sessionId)?.part()
    if (this.#open.delete(sessionId)) this.#endUnlessUsed()
  }

  #endUnlessUsed(): void {
    if (this.#open.size + this.#expected.size === 0) void this.stop()
  }

  #awaitEnd(): Promise<Ending> {
    let printed = ""
    this.#process.stderr!.on("data", (text) => {
      if (!this.#hasShown) printed += text
    })
    return new Promise((resolve) => {
      this.#process.on("error", ({ message }) => resolve({ reason: message, exitCode: -1 }))
      this.#process.on("exit", (exitCode, signal) => {
        const why = this.#hasShown ? "" : complaints(printed)
        resolve({ reason: `the browser ended with ${signal ?? `code ${exitCode}`}${why}`, exitCode: exitCode ?? -1 })
      })
    })
  }

  #kill(): void {
    try {
      if (process.platform === "win32") this.#process.kill()
      else process.kill(-this.#process.pid!, "SIGKILL")
    } catch {
      // It ended at this very moment.
    }
  }
}

/** What kept a browser from starting. It also complains about a missing message bus, which it does without. */
function complaints(printed: string): string {
  return [...printed.matchAll(/^\[.*:(?:ERROR|FATAL):(?!dbus).*?\] (.*)$/gm)].map(([, line]) => `: ${line}`).join("")
}
