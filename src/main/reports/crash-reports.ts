import { join } from "node:path"
import { Failure } from "../../shared/failure"
import { readJson } from "../files/content/json"
import { ifUnreadable } from "../files/if-missing"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/writing/write-file"
import { log } from "../log/log"
import { appLogTail } from "./app-log"
import type { CrashClient, Event } from "./crash-client"
import { type RedactContext, redact } from "./redact"
import { withKnownNames } from "./report"
import { scrubEvent } from "./scrub"

const SENT_WITHIN_MS = 10_000
const DESCRIPTION_LENGTH = 4000
const LOG_LINES = 200

interface CrashReportsOptions {
  /** The profile folder. */
  userData: string
  version: string
  /** Whether this copy was installed, and not started from its source. */
  isInstalled: boolean
  /** Where reports go; without one none ever do. */
  address?: string
  /** What of a text says whose machine this is. */
  context: () => RedactContext
}

/** Tells the app's makers of a crash, once the person has said yes, and of a problem when they ask for it. */
export class CrashReports {
  #mode: "off" | "crashes" | "feedback" = "off"
  #client: CrashClient | undefined

  constructor(private readonly options: CrashReportsOptions) {}

  async startIfAllowed(): Promise<void> {
    if (!(await this.#answer())) return
    await this.#inTurn(() => this.#start("crashes")).catch((error) => {
      log("warn", `[crash-reports] could not start: ${error.message}`)
    })
  }

  async setCrashReports(isOn: boolean) {
    // One after the other, so that the last answer is the one that holds.
    await this.#inTurn(async () => {
      await writeFileAtomic(this.#file, JSON.stringify({ crashReports: isOn }, null, 1))
      if (isOn) await this.#start("crashes")
      else if (this.#mode !== "off") {
        this.#stop()
        log("info", "[crash-reports] off")
      }
    })
    return this.status()
  }

  async status() {
    return {
      available: this.options.address !== undefined,
      /** Null until the person has answered. */
      crashReports: await this.#answer(),
      running: this.#mode,
    }
  }

  /** A page can't send its failures itself. */
  captureRendererError({ message, stack, source }: { message: string; stack?: string; source: string }): void {
    if (this.#mode !== "crashes") return
    const error = new Error(message)
    error.stack = stack
    this.#client?.capture(error, source)
  }

  /** Sends a report that somebody wrote, whether or not crashes are told of; gives its id. */
  sendProblemReport(description: string, report: string): Promise<string> {
    return serial("problem reports", async () => {
      if (!(await this.#inTurn(() => this.#start("feedback")))) {
        throw new Failure(
          "unavailable",
          "This build of Pelmor has no address to send reports to. Choose Email Report instead.",
        )
      }
      const message = redact(description, this.options.context()).slice(0, DESCRIPTION_LENGTH) || "(no description)"
      const attachment = { filename: "pelmor-report.md", contentType: "text/markdown", data: report }
      const id = await this.#client!.sendFeedback(message, attachment, SENT_WITHIN_MS)
      if (this.#mode === "feedback") this.#stop()
      if (!id) {
        throw new Failure(
          "network",
          "The report could not be sent: check the connection and try again, or choose Email Report instead.",
        )
      }
      log("info", `[report] sent problem report ${id}`)
      return id
    })
  }

  get #file(): string {
    return join(this.options.userData, "diagnostics.json")
  }

  async #answer(): Promise<boolean | null> {
    const read = await readJson<{ crashReports?: unknown } | null>(this.#file, null).catch(ifUnreadable(null))
    return typeof read?.crashReports === "boolean" ? read.crashReports : null
  }

  #inTurn<Answer>(task: () => Promise<Answer>): Promise<Answer> {
    return serial("crash reports", task)
  }

  /** Tells whether it runs. */
  async #start(mode: "crashes" | "feedback"): Promise<boolean> {
    const { address, version, isInstalled } = this.options
    if (!address) return false
    if (this.#mode === mode || this.#mode === "crashes") return true
    if (!this.#client) {
      const { CrashClient } = await import("./crash-client")
      this.#client = new CrashClient({
        ...{ address, version },
        environment: isInstalled ? "production" : "development",
        pass: (event) => this.#pass(event),
      })
    }
    if (mode === "crashes") this.#client.catchCrashes()
    this.#client.turn(true)
    this.#mode = mode
    log("info", mode === "crashes" ? "[crash-reports] on" : "[crash-reports] started to send one problem report")
    return true
  }

  #stop(): void {
    this.#mode = "off"
    this.#client?.turn(false)
  }

  /** Nobody reads what goes with a crash before it is sent, so it names nothing at all. */
  async #pass(event: Event) {
    const isReport = event.type === "feedback"
    if (this.#mode === "off" || (this.#mode === "feedback" && !isReport)) return undefined
    const tail = isReport ? "" : appLogTail(LOG_LINES)
    const known = await withKnownNames(this.options.context(), `${JSON.stringify(event)}\n${tail}`)
    const context = { ...known, strictPaths: true }
    const recentLog = () => ({ filename: "recent.log", data: redact(tail, context) })
    return { event: scrubEvent(event, context), attachments: isReport ? [] : [recentLog()] }
  }
}
