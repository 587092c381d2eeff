import { readFile } from "node:fs/promises"
import { Failure } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { CLI_AGENTS, type CliAgent } from "../../shared/terminal/agents"
import type { Page } from "../../shell/shell"
import { jsonText } from "../files/content/json"
import { ifUnreadable } from "../files/if-missing"
import { writeFileAtomic } from "../files/writing/write-file"
import { log } from "../log/log"
import { hostEnv, which } from "../programs/host-env"
import { BACKLOG_CHARS, trimBacklog } from "./backlog"
import { realProbe } from "./real-probe"
import { detectShells, type ShellInfo, type ShellProbe, shellAt } from "./shells"

/** The part of a window's page that a terminal needs. */
export type TermWindow = Pick<Page, "send" | "isGone" | "on">

/** A process that believes it runs in a terminal. */
export interface Pty {
  onData(hear: (text: string) => void): void
  onExit(hear: (exit: { exitCode: number }) => void): void
  write(text: string): void
  resize(cols: number, rows: number): void
  kill(): void
}

export type SpawnPty = (
  file: string,
  args: string[],
  options: { name: string; cols: number; rows: number; cwd: string; env: Record<string, string> },
) => Pty

interface Term {
  pty: Pty
  /** The window that shows it: only that one types into it and hears its output. */
  owner: TermWindow
  /** The editor that opened it, which it never outlives. */
  home: TermWindow
  /** Output that the owner has not been sent. */
  pending: string
  /** How much of what it was sent it has not drawn yet. */
  undrawn: number
  timer?: NodeJS.Timeout
  backlog: string
  cols: number
  rows: number
  /** Each stops listening to a window, which would keep the terminal for as long as it is open. */
  stops: (() => void)[]
}

/** What a window draws that takes a terminal over. */
export interface Replay {
  printed: string
  cols: number
  rows: number
}

export interface ShellChoice {
  shells: ShellInfo[]
  current: ShellInfo
  /** The current one was picked by its file, and isn't among those that were found. */
  custom: boolean
}

export interface AgentOnPath extends CliAgent {
  installed: boolean
}

/** Output is gathered for so long: a flood becomes a few large messages. */
const FLUSH_MS = 8
/**
 * With more than this still to draw, a window is sent nothing. What waits is cut to its end, as the backlog is: a program
 * that prints faster than anyone reads runs on at full speed, and the window shows what it printed last.
 */
const MAX_UNDRAWN = 2 ** 18

export interface TerminalsOptions {
  /** Where the choice of a shell is kept. */
  choiceFile: string
  probe?: ShellProbe
  spawn?: SpawnPty
}

/** Every shell of the in-app terminal. It knows folders and windows, and no projects. */
export class Terminals {
  readonly #terms = new Map<number, Term>()
  readonly #options: TerminalsOptions
  readonly #probe: ShellProbe
  #lastId = 0
  #hasEnded = false
  #detected: Promise<ShellInfo[]> | undefined
  #isDetecting = false

  constructor(options: TerminalsOptions) {
    this.#options = options
    this.#probe = options.probe ?? realProbe()
  }

  /** Starts the person's shell in a folder; gives the terminal's number. */
  async open(owner: TermWindow, folder: string, cols: unknown, rows: unknown, home = owner): Promise<number> {
    const refuseAtEnd = () => {
      if (this.#hasEnded) throw new Failure("unavailable", "Pelmor is quitting, so no new terminal starts")
    }
    refuseAtEnd()
    // Loaded with the first terminal, so nobody else pays for it.
    const spawn = this.#options.spawn ?? (await import("@lydell/node-pty")).spawn
    const { current, shells } = await this.shells()
    const env = await this.#envFor(current, shells)
    refuseAtEnd()
    const id = ++this.#lastId
    const size = { cols: atLeast(2, cols), rows: atLeast(1, rows) }
    const pty = spawn(current.path, current.args, { name: "xterm-256color", ...size, cwd: folder, env })
    const term: Term = { pty, owner, home, pending: "", undrawn: 0, backlog: "", ...size, stops: [] }
    this.#terms.set(id, term)
    log("info", `[terminal] ${id} opened (${current.path}) in ${folder}`)
    pty.onData((text) => {
      term.pending = newest(term.pending + text)
      term.backlog = newest(term.backlog + text)
      term.timer ??= setTimeout(() => this.#flush(id, term), FLUSH_MS)
    })
    pty.onExit(({ exitCode }) => {
      term.undrawn = 0
      this.#flush(id, term)
      if (this.#terms.get(id) !== term) return
      this.#forget(id, term)
      for (const page of new Set([term.owner, home])) if (!page.isGone) page.send("terminal:exit", id, exitCode)
      log("info", `[terminal] ${id} exited (${exitCode})`)
    })
    term.stops.push(home.on("closed", () => this.close(id)))
    this.#endWith(owner, id, term)
    return id
  }

  /** Has another window show a terminal; its process runs on. */
  give(id: number, target: TermWindow): boolean {
    const term = this.#terms.get(id)
    if (!term) return false
    if (term.owner === target) return true
    this.#hold(term)
    term.owner = target
    this.#endWith(target, id, term)
    return true
  }

  attach(page: TermWindow, id: number): Replay | undefined {
    const term = this.#shownBy(page, id)
    if (!term) return undefined
    this.#hold(term)
    term.backlog = trimBacklog(term.backlog)
    return { printed: term.backlog, cols: term.cols, rows: term.rows }
  }

  shownIn(page: TermWindow): number[] {
    return [...this.#terms].filter(([, { owner }]) => owner === page).map(([id]) => id)
  }

  /** Hears from a window that it has drawn so much of what it was sent. */
  drawn(page: TermWindow, id: number, chars: unknown): void {
    const term = this.#shownBy(page, id)
    if (!term) return
    term.undrawn = Math.max(0, term.undrawn - atLeast(0, chars))
    if (term.pending) term.timer ??= setTimeout(() => this.#flush(id, term), FLUSH_MS)
  }

  write(page: TermWindow, id: number, text: string): void {
    this.#shownBy(page, id)?.pty.write(text)
  }

  resize(page: TermWindow, id: number, cols: unknown, rows: unknown): void {
    const term = this.#shownBy(page, id)
    if (!term) return
    term.cols = atLeast(2, cols)
    term.rows = atLeast(1, rows)
    unlessEnded(() => term.pty.resize(term.cols, term.rows))
  }

  /** Ends a terminal; a window may end only what it shows or has opened. */
  close(id: number, page?: TermWindow): void {
    const term = this.#terms.get(id)
    if (!term || (page && page !== term.owner && page !== term.home)) return
    this.#forget(id, term)
    this.#hold(term)
    unlessEnded(() => term.pty.kill())
  }

  closeAll(): void {
    // First of all: a window that closes now must not start another.
    this.#hasEnded = true
    for (const id of [...this.#terms.keys()]) this.close(id)
  }

  async shells(fresh = false): Promise<ShellChoice> {
    const shells = await this.#detect(fresh)
    const { platform, exists } = this.#probe
    const saved = await this.#savedPath()
    if (saved && exists(saved)) {
      const plain = (path: string) => (platform === "win32" ? path.toLowerCase() : path)
      const known = shells.find(({ path }) => plain(path) === plain(saved))
      return { shells, current: known ?? shellAt(saved, platform), custom: !known }
    }
    const fallback = () => shellAt(platform === "win32" ? "powershell.exe" : "/bin/sh", platform)
    return { shells, current: shells[0] ?? fallback(), custom: false }
  }

  /** Runs another shell from now on; without a path the machine's default. */
  async setShell(path: string | undefined): Promise<ShellChoice> {
    if (path && !this.#probe.exists(path)) throw new Failure("not-found", `There is no shell at ${path}.`)
    await writeFileAtomic(this.#options.choiceFile, jsonText(path ? { shell: path } : {}))
    return this.shells()
  }

  async agents(): Promise<AgentOnPath[]> {
    const host = await hostEnv()
    return Promise.all(
      CLI_AGENTS.map(async (agent) => ({ ...agent, installed: (await which(agent.command, host)) !== undefined })),
    )
  }

  #shownBy(page: TermWindow, id: number): Term | undefined {
    const term = this.#terms.get(id)
    return term?.owner === page ? term : undefined
  }

  /** A window that goes without handing its terminal back takes it along. */
  #endWith(page: TermWindow, id: number, term: Term): void {
    if (page === term.home) return
    const stop = page.on("closed", () => {
      if (term.owner === page) this.close(id)
    })
    term.stops.push(stop)
  }

  #forget(id: number, { stops }: Term): void {
    this.#terms.delete(id)
    for (const stop of stops) stop()
  }

  /** What waits is in the backlog too, for whoever shows the terminal next. */
  #hold(term: Term): void {
    clearTimeout(term.timer)
    term.timer = undefined
    term.pending = ""
    term.undrawn = 0
  }

  #flush(id: number, term: Term): void {
    const { pending, owner } = term
    clearTimeout(term.timer)
    term.timer = undefined
    if (!pending || term.undrawn > MAX_UNDRAWN || this.#terms.get(id) !== term || owner.isGone) return
    term.pending = ""
    term.undrawn += pending.length
    owner.send("terminal:data", id, pending)
  }

  async #envFor({ path, kind }: ShellInfo, shells: readonly ShellInfo[]): Promise<Record<string, string>> {
    const env: Record<string, string> = {
      ...(await hostEnv()).env,
      TERM: "xterm-256color",
      COLORTERM: "truecolor",
      TERM_PROGRAM: "Pelmor",
    }
    if (this.#probe.platform !== "win32") {
      env.LANG ||= "en_US.UTF-8"
      // What agents and `exec "$SHELL"` run next is the shell that was chosen.
      if (kind === "posix" || kind === "other") env.SHELL = path
      return env
    }
    // Agents look for a bash there, whatever shell they are started from.
    const bash = shells.find(({ id }) => id === "git-bash")?.path
    if (bash) for (const name of ["SHELL", "CLAUDE_CODE_GIT_BASH_PATH"]) env[name] ??= bash
    // Otherwise a login shell goes home.
    if (kind === "posix") env.CHERE_INVOKING = "1"
    return env
  }

  #detect(fresh: boolean): Promise<ShellInfo[]> {
    if (this.#detected && (!fresh || this.#isDetecting)) return this.#detected
    this.#isDetecting = true
    this.#detected = detectShells(this.#probe)
      .catch((error) => {
        log("warn", `[terminal] shell detection failed: ${error}`)
        return []
      })
      .finally(() => {
        this.#isDetecting = false
      })
    return this.#detected
  }

  async #savedPath(): Promise<string | undefined> {
    try {
      const saved: unknown = JSON.parse(await readFile(this.#options.choiceFile, "utf8"))
      return isRecord(saved) && typeof saved.shell === "string" ? saved.shell : undefined
    } catch (error) {
      return ifUnreadable(undefined)(error)
    }
  }
}

/** Each cut copies the whole text, so there is one only now and then. */
const newest = (text: string) => (text.length > 2 * BACKLOG_CHARS ? trimBacklog(text) : text)

function atLeast(least: number, given: unknown): number {
  return Math.max(least, Math.trunc(Number(given)) || 0)
}

/** The process may have ended a moment ago. */
function unlessEnded(act: () => void): void {
  try {
    act()
  } catch {}
}
