import { Failure } from "../../shared/failure"
import type { AppWindow, Calls, Page, Windows } from "../../shell/shell"
import { log } from "../log/log"
import { forwardConsole } from "./console"

const READY_WITHIN_MS = 30_000
/** Its browser holds more than 200 MB, and is there again in a second. */
const STAYS_MS = 60_000

/**
 * The hidden window that renders frames. It is made for the first call that needs it, and again after it is gone:
 * a call never meets a page that has no listeners yet. It closes when nobody has needed it for a while.
 */
export class WorkerWindow {
  #window: AppWindow | undefined
  #ready: Promise<Page> | undefined
  #uses = 0
  #staysUntil = 0
  #rest: NodeJS.Timeout | undefined

  constructor(
    private readonly windows: Windows,
    private readonly calls: Calls,
    private readonly address: string,
  ) {}

  get page(): Page | undefined {
    return this.#window?.page
  }

  /** The worker's page, once it has announced itself. */
  contents(): Promise<Page> {
    return this.during(async (page) => page)
  }

  /** The window stays open while the page is used, and some time after. */
  async during<Answer>(use: (page: Page) => Promise<Answer>, staysMs = STAYS_MS): Promise<Answer> {
    clearTimeout(this.#rest)
    this.#uses++
    try {
      if (!this.#ready || !this.#window || this.#window.isClosed) this.#ready = this.#open()
      return await use(await this.#ready)
    } finally {
      this.#uses--
      this.#staysUntil = Math.max(this.#staysUntil, performance.now() + staysMs)
      if (this.#uses === 0) this.#rest = setTimeout(() => this.#close(), this.#staysUntil - performance.now()).unref()
    }
  }

  #close(): void {
    const window = this.#window
    this.#window = undefined
    this.#ready = undefined
    window?.close()
  }

  #open(): Promise<Page> {
    const window = this.windows.open({
      address: this.address,
      title: "Pelmor",
      width: 800,
      height: 600,
      hidden: true,
    })
    this.#window = window
    forwardConsole(window.page, "worker")
    const forget = () => {
      if (this.#window !== window) return
      this.#window = undefined
      this.#ready = undefined
    }
    window.page.on("closed", forget)
    window.page.on("crashed", ({ reason }) => {
      log("error", `[worker] render process gone: ${reason}`)
      forget()
      setImmediate(() => window.close())
    })
    return this.#announced(window, forget)
  }

  #announced(window: AppWindow, forget: () => void): Promise<Page> {
    const { page } = window
    const ready = new Promise<Page>((resolve, reject) => {
      const late = setTimeout(() => {
        forget()
        window.close()
        fail()
      }, READY_WITHIN_MS)
      const settle = () => {
        clearTimeout(late)
        stopListening()
        stopWaiting()
      }
      const fail = () => {
        settle()
        reject(new Failure("unavailable", "The app did not become ready in time"))
      }
      const stopWaiting = page.on("closed", fail)
      const stopListening = this.calls.listen("worker:ready", (caller) => {
        if (caller.page !== page) return
        settle()
        this.#awaitReload(window, forget)
        resolve(page)
      })
    })
    ready.catch(() => {})
    return ready
  }

  /** A reloaded page has lost its listeners: the next call waits until it announces itself anew. */
  #awaitReload(window: AppWindow, forget: () => void): void {
    const stop = window.page.on("navigating", () => {
      stop()
      if (this.#window === window) this.#ready = this.#announced(window, forget)
    })
  }
}
