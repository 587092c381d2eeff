import { EventEmitter } from "node:events"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import { sentenceOf } from "../../shared/text/plain-words"
import { ifUnreadable } from "../files/if-missing"
import { writeFileAtomic } from "../files/writing/write-file"
import { log } from "../log/log"

const FIRST_CHECK_MS = 30_000
const CHECK_EVERY_MS = 6 * 60 * 60_000

export type UpdateStatus =
  | { kind: "disabled"; reason: string }
  /** `upToDate` after a check that somebody asked for found nothing. */
  | { kind: "idle"; checkedAt?: number; upToDate?: boolean }
  | { kind: "checking" }
  /** "install": the app does it all; "download": the person installs it from their browser. */
  | { kind: "available"; version: string; how: "install" | "download" }
  | { kind: "downloading"; version: string; percent: number }
  /** A restart brings it. */
  | { kind: "ready"; version: string }
  | { kind: "error"; message: string }

export interface UpdateState {
  /** The version that runs. */
  current: string
  /** Whether the app looks for updates by itself. */
  auto: boolean
  status: UpdateStatus
}

export interface Installer {
  /** Gives the version of a newer release, if there is one. */
  check(): Promise<string | undefined>
  /** Ends once all of it is there. */
  download(progress: (percent: number) => void): Promise<void>
  /** Installs it and restarts the app. */
  install(): Promise<void>
  /** Starts to install it while the app ends, and waits for nothing. */
  installAtEnd(): void
}

/** How this copy of the app gets newer ones. */
export type UpdateWay =
  | { disabled: string }
  | { installer: Installer }
  | { manual: () => Promise<{ version: string; url: string } | undefined> }

interface UpdatesOptions {
  /** The profile folder. */
  userData: string
  current: string
  way: UpdateWay
  /** Opens a page in the person's browser. */
  open: (address: string) => Promise<void>
  /** That of the app's makers, who offer it for download there. */
  site?: string
  /** Quits the app and starts it again. */
  restart: () => void
}

/** Finds newer releases and brings them, one step at a time. Nothing here ever waits on the screen. */
export class Updates extends EventEmitter<{ changed: [state: UpdateState] }> {
  #auto: boolean
  #status: UpdateStatus
  /** Where the person gets the release that was found. */
  #url: string | undefined
  /** Another version lies in the place of this one already. */
  #isReplaced = false
  #isInstalling = false
  #timers: NodeJS.Timeout[] = []

  constructor(private readonly options: UpdatesOptions) {
    super()
    const { way, userData } = options
    this.#auto = readAuto(join(userData, "updates.json"))
    this.#status = "disabled" in way ? { kind: "disabled", reason: way.disabled } : { kind: "idle" }
  }

  state(): UpdateState {
    return { current: this.options.current, auto: this.#auto, status: this.#status }
  }

  start(): void {
    if (this.#status.kind === "disabled") return
    const check = () => {
      if (this.#auto) void this.check(false)
    }
    this.#timers = [setTimeout(check, FIRST_CHECK_MS).unref(), setInterval(check, CHECK_EVERY_MS).unref()]
  }

  stop(): void {
    for (const timer of this.#timers) clearTimeout(timer)
  }

  async setAuto(isOn: boolean): Promise<UpdateState> {
    this.#auto = isOn
    await writeFileAtomic(join(this.options.userData, "updates.json"), JSON.stringify({ auto: isOn }, null, 1))
    this.emit("changed", this.state())
    return this.state()
  }

  /** `isAsked` by a person, who then hears of every outcome. */
  async check(isAsked = true): Promise<UpdateState> {
    const { way } = this.options
    if ("disabled" in way || ["checking", "downloading", "ready"].includes(this.#status.kind)) return this.state()
    this.#set({ kind: "checking" })
    try {
      const found = await this.#look()
      this.#set(found ?? { kind: "idle", checkedAt: Date.now(), upToDate: isAsked })
    } catch (error) {
      log("warn", `[updates] check failed: ${(error as Error).message}`)
      const message = "Could not check for updates. Check your connection and try again."
      this.#set(isAsked ? { kind: "error", message } : { kind: "idle" })
    }
    return this.state()
  }

  download(): UpdateState {
    const { way, open } = this.options
    if (this.#status.kind !== "available") return this.state()
    if ("installer" in way) void this.#download(way.installer, this.#status.version)
    else if (this.#url) void open(this.#url).catch((error) => log("warn", `[updates] ${error.message}`))
    return this.state()
  }

  async install(): Promise<boolean> {
    const { way, site, restart } = this.options
    if (this.#status.kind !== "ready" || this.#isInstalling) return false
    log("info", `[updates] restarting into ${this.#status.version}`)
    this.#isInstalling = true
    try {
      if (this.#isReplaced) restart()
      else if ("installer" in way) await way.installer.install()
      return true
    } catch (error) {
      const message = sentenceOf(error)
      log("error", `[updates] install failed: ${message}`)
      const advice = site ? ` You can also download it from ${site}/download and install it yourself.` : ""
      this.#set({ kind: "error", message: `The update could not be installed. ${message}${advice}` })
      return false
    } finally {
      this.#isInstalling = false
    }
  }

  /** The app ends because the person closed it: what they downloaded and started no copy for is installed now. */
  end(): void {
    const { way } = this.options
    if (this.#status.kind !== "ready" || this.#isReplaced || this.#isInstalling || !("installer" in way)) return
    log("info", `[updates] installing ${this.#status.version} at the end`)
    way.installer.installAtEnd()
  }

  dismiss(): UpdateState {
    const { kind } = this.#status
    if (kind === "error" || (this.#status.kind === "idle" && this.#status.upToDate)) {
      this.#set({ kind: "idle", checkedAt: Date.now() })
    }
    return this.state()
  }

  /** Another program has put this version in the place of the one that runs: only a restart is left to do. */
  replaced(version: string): void {
    this.#isReplaced = true
    this.#tell({ kind: "ready", version })
  }

  async #look(): Promise<UpdateStatus | undefined> {
    const { way } = this.options
    if ("installer" in way) {
      const version = await way.installer.check()
      return version === undefined ? undefined : { kind: "available", version, how: "install" }
    }
    const found = "manual" in way ? await way.manual() : undefined
    this.#url = found?.url
    return found && { kind: "available", version: found.version, how: "download" }
  }

  async #download(installer: Installer, version: string): Promise<void> {
    const told = (percent: number) => {
      const whole = Math.min(100, Math.max(0, Math.round(percent)))
      const { status } = this.state()
      // A percent is worth telling once.
      if (status.kind === "downloading" && status.percent === whole) return
      this.#set({ kind: "downloading", version, percent: whole })
    }
    told(0)
    try {
      await installer.download(told)
      this.#set({ kind: "ready", version })
    } catch (error) {
      log("warn", `[updates] download failed: ${(error as Error).message}`)
      const message = "The update could not be downloaded. Try again later."
      this.#set({ kind: "error", message })
    }
  }

  /** Once another version is in place, what else was under way no longer matters. */
  #set(status: UpdateStatus): void {
    if (!this.#isReplaced) this.#tell(status)
  }

  #tell(status: UpdateStatus): void {
    this.#status = status
    this.emit("changed", this.state())
  }
}

/** Only a stored no counts as one. */
function readAuto(file: string): boolean {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, "utf8"))
    return !(isRecord(stored) && stored.auto === false)
  } catch (error) {
    return ifUnreadable(true)(error)
  }
}
