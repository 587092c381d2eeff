import { serial } from "../files/serial"
import { log } from "../log/log"
import type { OutsideWriter } from "../projects/source/user-edits"
import type { SaveRequest } from "./versions"

// An agent outside the app has no turns that the app can see, and writes the source with tools of its own. Its calls
// mark a run instead: a version is saved before the first and once no more have come for a while. What is written
// meanwhile from outside counts as the agent's. Nothing on disk says who wrote a file, so the run is the best evidence.

const EXTERNAL_RUN_IDLE_MS = 120_000

/** An agent may still write what it read when it last called, also while another one is at work. */
const AT_WORK_MS = 600_000

/** Whom a run belongs to. */
export type RunKey = OutsideWriter["key"]

export interface ExternalRunsTools {
  checkpoint(project: string, request: SaveRequest): Promise<unknown>
  idleMs?: number
  /** Whether files changed from outside, with no agent at work, since the last version. */
  outsideSinceVersion?(project: string): Promise<boolean> | boolean
}

interface Run extends OutsideWriter {
  /** How many calls are running: a long one never ends its run. */
  calls: number
  /** The version before the run is saved. */
  open: boolean
  idle?: NodeJS.Timeout
}

export class ExternalRuns {
  readonly #runs = new Map<string, Run>()
  /** When each agent last called, by project. */
  readonly #callers = new Map<string, Map<RunKey, { agent: string; at: number }>>()

  constructor(readonly tools: ExternalRunsTools) {}

  /** A call on a project starts. Done once the version before the run is saved; each needs its `finish`. */
  async begin(project: string, key: RunKey, agent: string, mayWrite = true): Promise<void> {
    if (mayWrite) this.#noteCall(project, key, agent)
    let run = this.#runs.get(project)
    if (run && run.key !== key) {
      void this.#close(project, run)
      run = undefined
    }
    if (!run) {
      run = { key, agent, calls: 0, open: false }
      this.#runs.set(project, run)
      void this.#open(project, run)
    }
    run.calls++
    clearTimeout(run.idle)
    await inOrder(project, () => {})
  }

  finish(project: string, key: RunKey): void {
    const caller = this.#callers.get(project)?.get(key)
    if (caller) caller.at = Date.now()
    const run = this.#runs.get(project)
    if (run?.key !== key) return
    run.calls = Math.max(0, run.calls - 1)
    if (run.calls > 0) return
    clearTimeout(run.idle)
    run.idle = setTimeout(() => void this.#close(project, run), this.tools.idleMs ?? EXTERNAL_RUN_IDLE_MS).unref()
  }

  /** The agent that is taken to write a project now. */
  writer(project: string): OutsideWriter | undefined {
    const run = this.#runs.get(project)
    return run?.open ? { key: run.key, agent: run.agent } : undefined
  }

  /** All agents that have called of late, since the one that called last need not be the one that writes. */
  writers(project: string): OutsideWriter[] {
    const callers = [...(this.#callers.get(project) ?? [])]
    return callers.filter(([, { at }]) => Date.now() - at < AT_WORK_MS).map(([key, { agent }]) => ({ key, agent }))
  }

  async end(project: string, { quick }: { quick?: boolean } = {}): Promise<void> {
    const run = this.#runs.get(project)
    if (run) await this.#close(project, run, quick)
  }

  /** The agent's session has closed. */
  async endSession(session: object): Promise<void> {
    for (const callers of this.#callers.values()) callers.delete(session)
    const ended = [...this.#runs].filter(([, { key }]) => key === session)
    await Promise.all(ended.map(([project]) => this.end(project)))
  }

  async endAll(options: { quick?: boolean } = {}): Promise<void> {
    await Promise.all([...this.#runs.keys()].map((project) => this.end(project, options)))
  }

  #noteCall(project: string, key: RunKey, agent: string): void {
    const callers = this.#callers.get(project) ?? new Map()
    this.#callers.set(project, callers.set(key, { agent, at: Date.now() }))
  }

  #open(project: string, run: Run): Promise<void> {
    return inOrder(project, async () => {
      const agent = midSentence(run.agent)
      // Such a version may hold what the agent itself wrote before it called, so it names nobody.
      const isUnclear = await this.#outsideSinceVersion(project)
      await this.#save(
        project,
        isUnclear
          ? { title: `Before ${agent}'s next call`, kind: "auto" }
          : { title: `Your edits before ${agent} worked on it`, kind: "auto", author: "You" },
      )
      run.open = true
    })
  }

  #close(project: string, run: Run, quick?: boolean): Promise<void> {
    if (this.#runs.get(project) === run) this.#runs.delete(project)
    clearTimeout(run.idle)
    // The title says when, not who: a person may have edited by hand meanwhile.
    const title = `Changes while ${midSentence(run.agent)} worked on it`
    const request: SaveRequest = { title, kind: "agent", author: run.agent, settled: true, ...(quick && { quick }) }
    return inOrder(project, () => this.#save(project, request))
  }

  async #outsideSinceVersion(project: string): Promise<boolean> {
    try {
      return (await this.tools.outsideSinceVersion?.(project)) ?? false
    } catch {
      return true
    }
  }

  /** No failure to save holds up or fails an agent's call. */
  async #save(project: string, request: SaveRequest): Promise<void> {
    try {
      await this.tools.checkpoint(project, request)
    } catch (error) {
      log("warn", `[versions] "${request.title}": ${(error as Error).message}`)
    }
  }
}

/** A run's end is saved before the next one's start. */
const inOrder = (project: string, step: () => Promise<void> | void) => serial(`${project}#runs`, step)

/**
 * The `pelmor` command opens a session for each call, so all its calls for one agent are one run. Any other session is
 * an agent's own.
 */
export function runKey(session: object, client: string, agent = ""): RunKey {
  return client === "cli" ? `cli:${agent}` : session
}

const AGENTS: Record<string, string> = {
  "claude-code": "Claude Code",
  claude: "Claude Code",
  opencode: "OpenCode",
  "codex-mcp-client": "Codex",
  codex: "Codex",
  cursor: "Cursor",
  "cursor-vscode": "Cursor",
  "gemini-cli-mcp-client": "Gemini CLI",
  gemini: "Gemini CLI",
  "pelmor-cli": "pelmor call",
}

const NAMELESS = "An agent"

/** What people know an agent by, from the name that its program gives. */
export function agentLabel(name = ""): string {
  if (!name || name.toLowerCase() === "external") return NAMELESS
  return Object.hasOwn(AGENTS, name.toLowerCase()) ? AGENTS[name.toLowerCase()]! : name
}

function midSentence(agent: string): string {
  return agent === NAMELESS ? "an agent" : agent
}
