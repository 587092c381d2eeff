import { dirname } from "node:path"
import { mcpTokenEnv } from "../../../endpoint/token"
import { agentEnv } from "../../agent-env"
import { isAuthFailure, isResumeFailure } from "../../agent-failures"
import { AgentProcess } from "../../agent-process"
import { inCage, isCageable } from "../../cage/enter"
import { ShellSandbox } from "../../folder-rule/shell-sandbox"
import { fieldsOf } from "../../lenient"
import {
  type Driver,
  ResumeError,
  type Session,
  type SessionOptions,
  type TurnInput,
  type TurnOutcome,
} from "../../session"
import { withInstructionsFile } from "../claude/instructions-file"
import { claudeEnv, claudeMessage } from "../claude/launch"
import { guardedOpencode } from "../opencode/guard"
import { type OneshotHarness, type OneshotTurn, oneshotArgs, opencodeSettings } from "./command-lines"
import { type ParseState, parseOneshotLine } from "./parse-line"

// The fallback: one process for each turn, which can't ask anything and takes no further message.

const SIGN_IN: Record<OneshotHarness, string> = {
  claude: "claude auth login",
  opencode: "opencode auth login",
  codex: "codex login",
}

export const oneshotDriver = (harness: OneshotHarness): Driver => ({
  id: `oneshot:${harness}`,
  open: async (options) => new OneshotSession(harness, options),
})

class OneshotSession implements Session {
  readonly canSteer = false
  readonly nativeSkills = false
  readonly nativeInstructions: boolean
  readonly resumed: boolean

  readonly #harness: OneshotHarness
  readonly #options: SessionOptions
  #sessionId: string | undefined
  #program: AgentProcess | undefined
  #sandbox: ShellSandbox | undefined
  #isBusy = false
  #isInterrupted = false
  #isClosed = false

  constructor(harness: OneshotHarness, options: SessionOptions) {
    this.#harness = harness
    this.#options = options
    this.#sessionId = options.resume
    this.nativeInstructions = harness === "claude"
    this.resumed = options.resume !== undefined
  }

  get alive(): boolean {
    return !this.#isClosed
  }

  async send({ text }: TurnInput, model = this.#options.model): Promise<TurnOutcome> {
    if (this.#isBusy) throw new Error("A turn is already running")
    this.#isBusy = true
    this.#isInterrupted = false
    try {
      const env = await this.#environment()
      const turn = { options: this.#options, sessionId: this.#sessionId, model }
      if (this.#harness !== "claude") return await this.#run(turn, env, text)
      return await withInstructionsFile(this.#options, (instructions) =>
        this.#run({ ...turn, instructions }, env, claudeMessage({ text })),
      )
    } finally {
      this.#program = undefined
      this.#isBusy = false
    }
  }

  async #environment(): Promise<Record<string, string>> {
    const { bin, env: host, mcpUrl, mcpToken, gate } = this.#options
    if (this.#harness === "claude") return claudeEnv(this.#options)
    const env = agentEnv(host, { PELMOR_MCP_URL: mcpUrl, ...mcpTokenEnv(mcpToken) })
    if (this.#harness === "codex") return env
    Object.assign(env, await guardedOpencode(bin, host, opencodeSettings(mcpUrl)))
    if (!(await isCageable({ harness: this.#harness, ...this.#options }))) {
      this.#sandbox ??= await ShellSandbox.open(this.#options, env)
    }
    await this.#sandbox?.update(await gate.roots())
    return { ...env, ...this.#sandbox?.env }
  }

  async #run(turn: OneshotTurn, env: Record<string, string>, input: string): Promise<TurnOutcome> {
    const { bin, cwd, gate } = this.#options
    const cell = { harness: this.#harness, ...this.#options }
    const args = await oneshotArgs[this.#harness](turn, await isCageable(cell))
    const { write, read } = await gate.roots()
    const roots = { write, read: turn.instructions ? [...read, dirname(turn.instructions)] : read }
    const start = await inCage({ bin, args, cwd, env }, cell, roots)
    if (this.#isInterrupted) return { status: "interrupted" }
    const resumed = this.#sessionId
    const state: ParseState = { tools: new Map() }
    const code = await new Promise<number | undefined>((gone) => {
      const line = (said: string) => this.#hear(said, state)
      this.#program = new AgentProcess(start, { line, gone })
      // Not on the command line, where Windows cuts it short.
      this.#program.endInput(input)
    })
    if (this.#isInterrupted) return { status: "interrupted" }
    const { lastWords = "" } = this.#program ?? {}
    const { error } = state
    if (resumed && isResumeFailure(`${lastWords}\n${error ?? ""}`)) {
      this.#sessionId = undefined
      throw new ResumeError(lastWords || error)
    }
    if (code === 0 && !error) return { status: "completed" }
    return { status: "failed", error: this.#explain(error || lastWords || `${this.#harness} exited with ${code}`) }
  }

  #hear(said: string, state: ParseState): void {
    const before = state.sessionId
    for (const event of parseOneshotLine(this.#harness, fieldsOf(JSON.parse(said)), state)) this.#options.emit(event)
    if (!state.sessionId || state.sessionId === before) return
    this.#sessionId = state.sessionId
    this.#options.onSessionId(state.sessionId)
  }

  #explain(message: string): string {
    if (!isAuthFailure(message)) return message
    return `${this.#harness} is signed out. Sign in from a terminal (\`${SIGN_IN[this.#harness]}\`), then send again.`
  }

  async steer(): Promise<void> {
    throw new Error("This agent can't take messages mid-turn")
  }

  async interrupt(): Promise<void> {
    if (!this.#isBusy) return
    this.#isInterrupted = true
    this.#options.box.cancelAll()
    await this.#program?.stop()
  }

  async close(): Promise<void> {
    this.#isClosed = true
    await this.interrupt()
    await this.#sandbox?.dispose()
  }

  killNow(): void {
    this.#program?.killNow()
  }
}
