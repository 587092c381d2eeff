import { isAuthFailure, isResumeFailure } from "../../../../shared/chat/agent-failures"
import type { RequestResponse } from "../../../../shared/chat/transcript"
import { AgentProcess } from "../../agent-process"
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
import { agentEnv } from "../codex/launch"
import { type OneshotHarness, oneshotArgs, opencodeInlineConfig } from "./command-lines"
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
      const args = await oneshotArgs[this.#harness]({ options: this.#options, sessionId: this.#sessionId, model })
      return this.#isInterrupted ? { status: "interrupted" } : await this.#run(args, env, text)
    } finally {
      this.#program = undefined
      this.#isBusy = false
    }
  }

  async #environment(): Promise<Record<string, string>> {
    const env = agentEnv(this.#options)
    if (this.#harness !== "opencode") return env
    this.#sandbox ??= await ShellSandbox.open(this.#options)
    await this.#sandbox?.update(await this.#options.gate.roots())
    const own = {
      // A project's own configuration brings plug-ins, which run code.
      OPENCODE_DISABLE_PROJECT_CONFIG: "1",
      OPENCODE_CONFIG_CONTENT: opencodeInlineConfig(this.#options.mcpUrl),
    }
    return { ...env, ...own, ...this.#sandbox?.env }
  }

  async #run(args: string[], env: Record<string, string>, text: string): Promise<TurnOutcome> {
    const { bin, cwd } = this.#options
    const resumed = this.#sessionId
    const state: ParseState = { tools: new Map() }
    const code = await new Promise<number | undefined>((gone) => {
      const line = (said: string) => this.#hear(said, state)
      this.#program = new AgentProcess({ bin, args, cwd, env }, { line, gone })
      // Not on the command line, where Windows cuts it short.
      this.#program.endInput(text)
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

  /** Only the app's own tools ask here. */
  respond(requestId: string, response: RequestResponse): boolean {
    return this.#options.box.settle(requestId, response)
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
