import { notice } from "../../../../shared/chat/event"
import { mcpTokenEnv } from "../../../endpoint/token"
import { agentEnv } from "../../agent-env"
import { isAuthFailure } from "../../agent-failures"
import { type AgentProcess, startRpc } from "../../agent-process"
import { inCage, isCageable } from "../../cage/enter"
import type { JsonRpcPeer } from "../../json-rpc"
import { type Fields, fieldsOf, textOf } from "../../lenient"
import type { QuestionBox } from "../../question-box"
import {
  type Driver,
  ResumeError,
  type Session,
  type SessionOptions,
  type TurnInput,
  type TurnOutcome,
} from "../../session"
import { Turn } from "../../turn"
import { changedPaths, codexItem } from "./items"
import { codexArgs, codexDistrust, codexMcpServer, greet } from "./launch"
import { keepClosedNames } from "./leftovers"
import { type CodexModels, labelOf, modelSwapNote, readCodexModels } from "./models"
import { codexFolderProfile } from "./profile"
import { CodexRequests } from "./requests"

const INITIALIZE_TIMEOUT_MS = 30_000
const THREAD_TIMEOUT_MS = 60_000
const INTERRUPT_GRACE_MS = 5000
const CLEAN_TIMEOUT_MS = 1000
const APPROVAL_POLICY = "on-request"

const SIGNED_OUT = "Codex is signed out. Run `codex login` in a terminal, then send again."
const EXITED = "Codex exited"
const TURN_BUSY = "A turn is already running"
const NO_TURN = "No turn is running"

export const codexDriver: Driver = {
  id: "codex-app-server",
  async open(options) {
    const session = new CodexSession(options, await isCageable({ harness: "codex", ...options }))
    await session.start()
    return session
  },
}

class CodexTurn extends Turn {
  /** Codex's id of it, once Codex has taken it; none when it did not. */
  accepted: Promise<string | undefined> = Promise.resolve(undefined)
  /** Texts that stream already. */
  readonly open = new Set<string>()
  readonly shownErrors = new Set<string>()

  /** Without a model, the choice is left to Codex's configuration. */
  constructor(
    readonly input: TurnInput,
    readonly model: string | undefined,
  ) {
    super()
  }
}

class CodexSession implements Session {
  readonly canSteer = true
  readonly nativeInstructions = true
  readonly nativeSkills = false

  readonly #options: SessionOptions
  readonly #isCaged: boolean
  readonly #box: QuestionBox
  readonly #requests: CodexRequests
  /** What each change of files is about. */
  readonly #changes = new Map<unknown, string[]>()
  #program!: AgentProcess
  #peer!: JsonRpcPeer
  /** The folders that Codex's sandbox has open, as it was told them. */
  #profile = ""
  /** Done when nothing of the program that ended last stands in the project. */
  #tidied: Promise<void> = Promise.resolve()
  #threadId: string | undefined
  #resumed = false
  #isClosed = false
  #turn: CodexTurn | undefined
  #lookup: CodexModels | undefined
  /** Runs where the chat names no model and the configured one can't run. */
  #fallbackModel: string | undefined

  constructor(options: SessionOptions, isCaged: boolean) {
    this.#options = options
    this.#isCaged = isCaged
    this.#threadId = options.resume
    this.#box = options.box
    this.#requests = new CodexRequests({
      box: this.#box,
      gate: options.gate,
      cwd: options.cwd,
      autoApprove: options.autoApprove,
      isCaged,
      followGate: () => this.#openFolders(),
      pathsOf: (itemId) => this.#changes.get(itemId) ?? [],
      log: options.log,
    })
  }

  get alive(): boolean {
    return !this.#isClosed && !this.#peer.closed
  }

  get resumed(): boolean {
    return this.#resumed
  }

  async start(): Promise<void> {
    try {
      await this.#launch(await codexFolderProfile(this.#options, this.#isCaged))
    } catch (error) {
      await this.close()
      if (error instanceof ResumeError) throw error
      throw new Error(describe(error, EXITED))
    }
  }

  async #launch(profile: string[]): Promise<void> {
    const { bin, cwd, gate, mcpUrl, mcpToken, model, log } = this.#options
    this.#profile = profile.join("\n")
    const args = codexArgs(await codexMcpServer(this.#options), profile, await codexDistrust(cwd))
    const env = agentEnv(this.#options.env, { PELMOR_MCP_URL: mcpUrl, ...mcpTokenEnv(mcpToken) })
    const start = { bin, args, cwd, env }
    const cell = { harness: "codex", ...this.#options } as const
    const begun = await inCage(start, cell, await gate.roots())
    const leave = keepClosedNames(cwd)
    const { program, peer } = startRpc(begun)
    this.#tidied = program.ended.then(leave)
    this.#program = program
    this.#peer = peer
    peer.onNotification = (method, params) => this.#hear(method, fieldsOf(params))
    peer.onRequest = (method, params) => this.#requests.answer(method, fieldsOf(params))
    peer.onClose = () => this.#onGone()
    await greet(peer, INITIALIZE_TIMEOUT_MS)
    if (!model && !this.#lookup) {
      this.#lookup = await readCodexModels(peer)
      const { unavailable, accountDefault } = this.#lookup
      if (unavailable && accountDefault) {
        this.#fallbackModel = accountDefault
        log(`codex: config model ${unavailable} is not available to this account; using ${accountDefault}`)
      }
    }
    await this.#openThread()
  }

  async #openThread(): Promise<void> {
    const { cwd, model = this.#fallbackModel, instructions, skillCatalog, onSessionId } = this.#options
    const hasCatalog = instructions.endsWith(skillCatalog)
    const developerInstructions = [instructions, hasCatalog ? "" : skillCatalog].filter(Boolean).join("\n\n")
    const params = { cwd, model, approvalPolicy: APPROVAL_POLICY, developerInstructions }
    const stored = this.#threadId
    if (stored) {
      const resuming = this.#peer.request("thread/resume", { threadId: stored, ...params }, THREAD_TIMEOUT_MS)
      const answer = await resuming.catch((error) => {
        throw new ResumeError(error.message)
      })
      this.#resumed = true
      this.#threadId = threadIdOf(answer) ?? stored
    } else {
      this.#threadId = threadIdOf(await this.#peer.request("thread/start", params, THREAD_TIMEOUT_MS))
      if (!this.#threadId) throw new Error("Codex did not return a thread id")
    }
    onSessionId(this.#threadId)
  }

  async send(input: TurnInput, model = this.#options.model): Promise<TurnOutcome> {
    if (this.#turn) throw new Error(TURN_BUSY)
    if (!this.alive) throw new Error(EXITED)
    const turn = new CodexTurn(input, model)
    this.#turn = turn
    const starting = this.#followGate().then(() => {
      if (!turn.isStopping) return this.#begin(turn)
      this.#endTurn({ status: "interrupted" })
    })
    turn.accepted = starting.catch(() => undefined)
    try {
      await starting
    } catch (error) {
      if (this.#turn !== turn) return turn.outcome
      this.#turn = undefined
      throw error
    }
    return turn.outcome
  }

  /** A sandbox takes its folders when Codex starts: what the person has opened or closed since needs a new start. */
  async #followGate(): Promise<void> {
    const profile = await codexFolderProfile(this.#options, this.#isCaged)
    await this.#openFolders()
    if (profile.join("\n") === this.#profile && this.#program.reachesAll) return
    // Codex lets only one process write a thread.
    this.#peer.onClose = () => {}
    await this.#program.stop()
    await this.#launch(profile)
  }

  /** In its cage, where Codex's own sandbox needs them too. */
  async #openFolders(): Promise<void> {
    const roots = await this.#options.gate.roots()
    await this.#program.follow(roots).catch(({ message }) => this.#options.log(`[codex] ${message}`))
  }

  /** Gives Codex's id of the turn once it has taken it. */
  async #begin({ input, model = this.#fallbackModel }: CodexTurn): Promise<string | undefined> {
    const params = { threadId: this.#threadId, input: textInput(input), model, approvalPolicy: APPROVAL_POLICY }
    return turnIdOf(await this.#peer.request("turn/start", params))
  }

  async steer(input: TurnInput): Promise<void> {
    const turn = this.#turn
    const expectedTurnId = await turn?.accepted
    if (!expectedTurnId || turn !== this.#turn || turn?.isStopping) throw new Error(NO_TURN)
    await this.#peer.request("turn/steer", { threadId: this.#threadId, expectedTurnId, input: textInput(input) })
  }

  async interrupt(): Promise<void> {
    const turn = this.#turn
    if (!turn) return
    // Codex stops only what it has taken. What it takes later would run on with nobody listening.
    const ask = () => void turn.accepted.then((id) => id && this.#stopTurn(id))
    await turn.stop(this.#box, ask, INTERRUPT_GRACE_MS)
    if (this.#turn === turn) this.#endTurn({ status: "interrupted" })
    // A command that takes long runs on beside the turns.
    const params = { threadId: this.#threadId }
    await this.#peer.request("thread/backgroundTerminals/clean", params, CLEAN_TIMEOUT_MS).catch(() => {})
  }

  #stopTurn(turnId: string): void {
    this.#peer.request("turn/interrupt", { threadId: this.#threadId, turnId }).catch(() => {})
  }

  async close(): Promise<void> {
    await this.interrupt()
    this.#isClosed = true
    this.#program.endInput()
    await this.#program.stop()
    await this.#tidied
  }

  killNow(): void {
    this.#program.killNow()
  }

  #onGone(): void {
    this.#endTurn({ status: "failed", error: this.#program.lastWords || EXITED })
  }

  #endTurn(outcome: TurnOutcome): void {
    const turn = this.#turn
    if (!turn) return
    this.#turn = undefined
    this.#box.cancelAll()
    if (this.#options.gate.endTurn()) void this.#openFolders()
    turn.end(turn.isStopping ? { status: "interrupted" } : outcome)
  }

  #hear(method: string, params: Fields): void {
    const turn = this.#turn
    if (!turn) return
    if (method === "item/agentMessage/delta") this.#grow(turn, "assistant", params)
    if (method === "item/reasoning/textDelta") this.#grow(turn, "reasoning", params)
    if (method === "item/reasoning/summaryTextDelta") this.#grow(turn, "reasoning", params)
    if (method === "item/started") this.#showItem(turn, fieldsOf(params.item), false)
    if (method === "item/completed") this.#showItem(turn, fieldsOf(params.item), true)
    if (method === "turn/completed") this.#onCompleted(turn, fieldsOf(params.turn))
    if (method === "error") this.#showError(turn, params)
  }

  /** Text may stream before Codex has announced it. */
  #grow(turn: CodexTurn, kind: "assistant" | "reasoning", { itemId, delta }: Fields): void {
    const [id, text] = [textOf(itemId), textOf(delta)]
    if (!id || !text) return
    if (!turn.open.has(id)) this.#options.emit({ type: "item.started", item: { id, kind, text: "" } })
    turn.open.add(id)
    this.#options.emit({ type: "item.delta", itemId: id, text })
  }

  #showItem(turn: CodexTurn, raw: Fields, isCompleted: boolean): void {
    if (raw.type === "fileChange" && isCompleted) this.#changes.delete(raw.id)
    else if (raw.type === "fileChange") this.#changes.set(raw.id, changedPaths(raw))
    const item = codexItem(raw, isCompleted)
    if (!item) return
    if (isCompleted) turn.open.delete(item.id)
    else turn.open.add(item.id)
    this.#options.emit({ type: isCompleted ? "item.completed" : "item.started", item })
  }

  #onCompleted(turn: CodexTurn, { status, error }: Fields): void {
    if (status === "interrupted") this.#endTurn({ status: "interrupted" })
    else if (status !== "failed") this.#endTurn({ status: "completed" })
    else if (this.#isSwappable(turn, error)) this.#runOnDefault(turn)
    else this.#endTurn({ status: "failed", error: describe(error, "Codex turn failed") })
  }

  #showError(turn: CodexTurn, { error, willRetry }: Fields): void {
    if (willRetry === true || this.#isSwappable(turn, error)) return
    const text = describe(error, "Codex reported an error")
    if (turn.shownErrors.has(text)) return
    turn.shownErrors.add(text)
    this.#options.emit(notice(text, "error"))
  }

  /** Only what Codex's own configuration named is replaced, once: never the person's choice, nor another provider's model. */
  #isSwappable({ model }: CodexTurn, error: unknown): boolean {
    if (fieldsOf(error).codexErrorInfo !== "modelNotFound" || model || this.#fallbackModel) return false
    const { openai, configured, accountDefault } = this.#lookup ?? {}
    return Boolean(openai && configured && accountDefault && configured !== accountDefault)
  }

  #runOnDefault(turn: CodexTurn): void {
    const lookup = this.#lookup!
    const { configured = "", accountDefault = "" } = lookup
    this.#fallbackModel = accountDefault
    this.#options.log(`codex: config model ${configured} was not found; running the turn again on ${accountDefault}`)
    this.#options.emit(notice(modelSwapNote(configured, labelOf(lookup, accountDefault))))
    turn.open.clear()
    turn.accepted = this.#begin(turn).catch((error) => {
      this.#endTurn({ status: "failed", error: describe(error, "Codex turn failed") })
      return undefined
    })
  }
}

function describe(error: unknown, fallback: string): string {
  const text = textOf(error) ?? textOf((error as Error | undefined)?.message) ?? fallback
  return fieldsOf(error).codexErrorInfo === "unauthorized" || isAuthFailure(text) ? SIGNED_OUT : text
}

const textInput = ({ text }: TurnInput) => [{ type: "text", text }]

function threadIdOf(answer: unknown): string | undefined {
  const { thread, threadId, id } = fieldsOf(answer)
  return textOf(fieldsOf(thread).id) ?? textOf(threadId) ?? textOf(id)
}

function turnIdOf(answer: unknown): string | undefined {
  const { turn, turnId } = fieldsOf(answer)
  return textOf(fieldsOf(turn).id) ?? textOf(turnId)
}
