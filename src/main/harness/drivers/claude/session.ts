/*
 * Runs a chat session over one lasting Claude Code process that trades JSON lines with the app.
 * Each line it prints goes through #hear, which tells apart answers to our own calls, requests
 * that Claude Code makes, and content for the feed of the current turn. At most one turn is
 * current, held in #turn, and it decides where content goes and what a result may end. start has
 * to finish before send, since it launches the process and waits for the answer to initialize.
 * Before a message goes out, the limits of the cage or sandbox are brought up to date.
 */
import { randomUUID } from "node:crypto"
import { dirname } from "node:path"
import { notice } from "../../../../shared/chat/event"
import { summarizeInput, toolTitle } from "../../../../shared/chat/tool-text"
import { within } from "../../../../shared/within"
import { secretNames } from "../../agent-env"
import { compactedNotice, isAuthFailure, isResumeFailure } from "../../agent-failures"
import { AgentProcess, type AgentStart, tooOld } from "../../agent-process"
import { inCage, isCageable } from "../../cage/enter"
import { realHome } from "../../folder-rule/paths"
import { type Fields, fieldsOf, listOf, recordsOf } from "../../lenient"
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
import { withInstructionsFile } from "./instructions-file"
import { ItemFeed } from "./item-feed"
import { ASK_USER_QUESTION, claudeArgs, claudeEnv, claudeMessage, isBypassRefused } from "./launch"
import { ClaudeRequests, HOOKS } from "./requests"
import { claudeSandboxSettings, hasClaudeSandbox, NO_SANDBOX } from "./sandbox"
import { COMMAND_TOOLS, FOLDER_TOOLS } from "./tool-reaches"

// One process of Claude Code for the whole session, with a JSON object on each line: because it stays, a running turn can
// take further messages.

const STARTUP_TIMEOUT_MS = 60_000
const INTERRUPT_GRACE_MS = 3000
const SANDBOX_UPDATE_MS = 10_000
/** A question waits for the person, who may be away for the night. */
const HOOK_TIMEOUT_S = 86_400

const EXITED = "Claude Code exited unexpectedly. Send again to restart it."
const SIGN_IN = "Claude Code needs you to sign in. Run `claude auth login` in a terminal, then send again."
const BYPASS_DROPPED =
  "Claude Code refused to skip permission prompts on this machine, so this chat will ask before running tools."
const RETRYING = "Claude Code gets no answer from its service and keeps trying. This can take some minutes."
const NO_TURN = "No turn is running that can take a message."

export const claudeDriver: Driver = {
  id: "claude-stream",
  // A start that fails rejects here, so the caller holds a session only once Claude Code has
  // answered initialize.
  async open(options) {
    const session = new ClaudeSession(options, await isCageable({ harness: "claude", ...options }))
    await session.start()
    return session
  },
}

/** Claude Code said once that it doesn't skip permission prompts here; it won't be asked again. */
let bypassRefused = false

class ClaudeTurn extends Turn {
  /** The messages of this turn that have no result yet. */
  readonly unanswered = new Set<string>()
  /** Done when its first message may go out, which no further one overtakes. */
  ready: Promise<void> = Promise.resolve()
  /**
   * What the latest failed result said. It is kept while other messages still wait for theirs, and
   * #onGone prefers it to the last words of the process.
   */
  error: string | undefined

  /** Claude Code began its own, as when a command in the background has ended. */
  constructor(
    readonly items: ItemFeed,
    readonly isOwn: boolean,
  ) {
    super()
  }
}

/**
 * The two ends of a promise that #call made. #settleCall uses one of them, or #onGone rejects it
 * when the process exits.
 */
interface Call {
  succeed(answer: unknown): void
  fail(error: Error): void
}

class ClaudeSession implements Session {
  readonly canSteer = true
  readonly nativeInstructions = true
  readonly nativeSkills: boolean
  readonly resumed: boolean

  readonly #options: SessionOptions
  readonly #isCaged: boolean
  /** Its own sandbox holds its commands. */
  readonly #sandboxed: boolean
  readonly #box: QuestionBox
  readonly #requests: ClaudeRequests
  /** What Claude Code asked and waits for. */
  readonly #asked = new Map<unknown, AbortController>()
  /**
   * Our requests by id. An entry outlasts its time limit and goes only with an answer or the exit
   * of the process.
   */
  readonly #calls = new Map<unknown, Call>()
  #lastCall = 0
  /**
   * Set by #launch, so nothing that reads it may run before start. A second start replaces it.
   */
  #process!: AgentProcess
  /**
   * Chosen here for a new chat, then replaced by the id that Claude Code names in its init
   * message. #say puts it into each message.
   */
  #sessionId: string
  #model: string | undefined
  #isBypassing: boolean
  #isClosed = false
  #turn: ClaudeTurn | undefined
  /** The sandbox settings that Claude Code has, as text. */
  #sandboxSent = ""

  constructor(options: SessionOptions, isCaged: boolean) {
    this.#options = options
    this.#isCaged = isCaged
    // A cage and Claude Code's own sandbox are never used together. With neither, no settings are
    // sent and the hook for failed commands is left out.
    this.#sandboxed = !isCaged && hasClaudeSandbox()
    this.nativeSkills = options.pluginDir !== undefined
    this.resumed = options.resume !== undefined
    this.#sessionId = options.resume ?? randomUUID()
    this.#model = options.model
    // bypassRefused belongs to the module, so a refusal in one session spares the later ones a
    // start that fails.
    this.#isBypassing = options.autoApprove && !bypassRefused
    this.#box = options.box
    this.#requests = new ClaudeRequests({
      box: this.#box,
      gate: options.gate,
      cwd: options.cwd,
      isCaged,
      sandboxed: this.#sandboxed,
      // Functions rather than values, because both answers change after the constructor has run.
      isBypassing: () => this.#isBypassing,
      isInTurn: () => this.#turn !== undefined,
      updateSandbox: () => this.#updateSandbox(),
    })
  }

  get alive(): boolean {
    return !this.#isClosed && !this.#process.isGone
  }

  async reachesAll(): Promise<boolean> {
    // The gate's folders are passed on first, so that the process answers for the limits of now.
    await this.#updateSandbox()
    return this.#process.reachesAll
  }

  /**
   * Launches the process and waits for its answer to initialize. #recover may call it a second
   * time, so the sandbox settings and #isBypassing are read anew on each run.
   */
  async start(): Promise<void> {
    const sandbox = this.#sandboxed ? await this.#sandboxSettings() : undefined
    // The launch carries these settings, so they count as sent, and the first #sendSandbox stays
    // quiet unless they have changed.
    this.#sandboxSent = sandbox ? JSON.stringify(sandbox) : ""
    await withInstructionsFile(this.#options, async (instructions) => {
      const process = this.#launch(await this.#startOf(instructions, sandbox))
      try {
        const late = `Claude Code did not start within ${STARTUP_TIMEOUT_MS / 1000} s.`
        // If the process exits before it answers, #onGone rejects this call at once, without
        // waiting for the time limit, and #recover looks for the real reason.
        await this.#call(
          { subtype: "initialize", hooks: hooks(this.#isCaged || this.#sandboxed) },
          STARTUP_TIMEOUT_MS,
          late,
        )
      } catch (error) {
        // One that is merely late still runs, and a second start would put another process beside
        // it.
        process.killNow()
        await this.#recover(process, error as Error)
      }
    })
  }

  /**
   * Turns a failed start into the most telling error, or starts once more without the bypass. That
   * can't go round in circles: #isBypassing is false by then, so a second refusal falls through to
   * the errors below.
   */
  async #recover({ errors, lastWords, isTooOld }: AgentProcess, error: Error): Promise<void> {
    if (this.resumed && isResumeFailure(errors)) throw new ResumeError(lastWords)
    if (this.#isBypassing && isBypassRefused(errors)) {
      bypassRefused = true
      this.#isBypassing = false
      this.#options.emit(notice(BYPASS_DROPPED))
      return this.start()
    }
    if (isAuthFailure(errors)) throw new Error(SIGN_IN)
    if (isTooOld) throw new Error(tooOld("Claude Code"))
    throw lastWords ? new Error(lastWords) : error
  }

  async #startOf(instructions: string, sandbox: object | undefined): Promise<AgentStart> {
    const { bin, cwd, gate } = this.#options
    const launch = {
      ...{ instructions, sessionId: this.#sessionId, resume: this.resumed, bypass: this.#isBypassing },
      // It fails in a cage, and the person's own settings may have it on.
      sandbox: this.#isCaged ? NO_SANDBOX : sandbox,
    }
    const start = { bin, args: claudeArgs(this.#options, launch), cwd, env: claudeEnv(this.#options) }
    const { write, read } = await gate.roots()
    // The instructions are handed over as a path, so a cage has to let their folder be read.
    const roots = { write, read: [...read, dirname(instructions)] }
    return inCage(start, { harness: "claude", ...this.#options }, roots)
  }

  #launch(start: AgentStart): AgentProcess {
    const process = new AgentProcess(start, {
      // One that was replaced has nothing more to say.
      line: (line) => process === this.#process && this.#hear(fieldsOf(JSON.parse(line))),
      gone: () => process === this.#process && this.#onGone(),
    })
    this.#process = process
    return process
  }

  /**
   * Calls without a time limit, such as set_model, would wait forever once the process is gone,
   * and send with them. So they are rejected first, then the open turn ends as failed.
   */
  #onGone(): void {
    for (const { fail } of this.#calls.values()) fail(new Error(EXITED))
    this.#calls.clear()
    this.#box.cancelAll()
    const { errors, lastWords } = this.#process
    const why = isAuthFailure(errors) ? SIGN_IN : lastWords || EXITED
    this.#endTurn({ status: "failed", error: this.#turn?.error ?? why })
  }

  /**
   * Only streamed and finished assistant messages go through #feed, which may begin a turn. Tool
   * results and a result outside a turn are dropped.
   */
  #hear(message: Fields): void {
    const { type } = message
    // Control and system messages are handled before the check for subagents, so a request is
    // answered whoever caused it.
    if (type === "control_response") this.#settleCall(fieldsOf(message.response))
    // Not awaited: the answer may wait for the person for hours, and further lines have to be
    // heard meanwhile.
    if (type === "control_request") void this.#answer(message)
    if (type === "control_cancel_request") this.#asked.get(message.request_id)?.abort()
    if (type === "system") this.#hearSystem(message)
    // What a subagent says to itself is not part of the chat.
    if (message.parent_tool_use_id) return
    const { content } = fieldsOf(message.message)
    if (type === "stream_event") this.#feed().stream(message.event)
    if (type === "assistant" && !message.error) this.#feed().finishedMessage(content)
    if (type === "user") this.#turn?.items.toolResults(content)
    if (type === "result") this.#hearResult(message)
  }

  /**
   * The session id is taken at any time, the notices show only while a turn runs.
   */
  #hearSystem({ subtype, ...message }: Fields): void {
    if (subtype === "init" && typeof message.session_id === "string") {
      this.#sessionId = message.session_id
      this.#options.onSessionId(message.session_id)
    }
    if (subtype === "compact_boundary" && this.#turn) {
      this.#options.emit(notice(compactedNotice("Claude Code", fieldsOf(message.compact_metadata).trigger)))
    }
    // A first try may fail for a moment; the second tells that there is something to wait for.
    if (subtype === "api_retry" && message.attempt === 2 && this.#turn) this.#options.emit(notice(RETRYING))
  }

  /** The feed of the turn that runs. What is said outside one begins one. */
  #feed(): ItemFeed {
    if (!this.#turn) this.#options.onOwnTurn?.(this.#beginTurn({ isOwn: true }).outcome)
    return this.#turn!.items
  }

  /**
   * The new turn takes over the feed of the one it joins, so an item that is half streamed goes on
   * in the same feed.
   */
  #beginTurn({ isOwn }: Pick<ClaudeTurn, "isOwn">): ClaudeTurn {
    // A message that comes while Claude Code works on its own joins that work.
    const joined = this.#turn
    const turn = new ClaudeTurn(joined?.items ?? new ItemFeed(this.#options.emit), isOwn)
    this.#turn = turn
    // Ended directly and not by #endTurn, which would clear #turn, cancel open questions and end
    // the gate's turn while the work goes on.
    joined?.end({ status: "completed" })
    return turn
  }

  /**
   * Throws while a turn that was sent is running, as those take further messages through steer.
   * The promise lasts until the turn has ended.
   */
  async send(input: TurnInput, model?: string): Promise<TurnOutcome> {
    if (this.#turn && !this.#turn.isOwn) throw new Error("A turn is already running.")
    if (!this.alive) throw new Error(EXITED)
    const turn = this.#beginTurn({ isOwn: false })
    // What came with the message may be attached from anywhere.
    turn.ready = Promise.all([this.#chooseModel(model), this.#updateSandbox()]).then(() => {})
    // ready is set before this wait, so a steer that comes meanwhile waits for the same promise
    // and its message goes second.
    await turn.ready
    // The turn may have ended during the wait, as when the process exited. Then nothing is written
    // and the outcome tells why.
    if (turn === this.#turn) this.#say(turn, input)
    return turn.outcome
  }

  /**
   * A switch that fails is only logged, and the message goes out all the same.
   */
  async #chooseModel(model: string | undefined): Promise<void> {
    if (!model || model === this.#model) return
    await this.#call({ subtype: "set_model", model }).catch(({ message }) => {
      this.#options.log(`[claude] could not switch to ${model}: ${message}`)
    })
    this.#model = model
  }

  async steer(input: TurnInput): Promise<void> {
    // Taken before the waits and compared after them: if this turn has ended and another has
    // begun, the message must not land in that one.
    const turn = this.#turn
    await turn?.ready
    await this.#updateSandbox()
    if (!turn || turn !== this.#turn || turn.isStopping || !this.alive) throw new Error(NO_TURN)
    this.#say(turn, input)
  }

  #say(turn: ClaudeTurn, input: TurnInput): void {
    const uuid = randomUUID()
    // Noted before the message is written, so that the turn stays open until a result accounts for
    // this id.
    turn.unanswered.add(uuid)
    if (this.alive) this.#process.writeLine(claudeMessage(input, { session_id: this.#sessionId, uuid }))
  }

  /** A turn ends only when each message sent in it has its answer. */
  #hearResult(result: Fields): void {
    const turn = this.#turn
    if (!turn) return
    const { user_message_uuids: answered, origin } = result
    // Older ones name none, and answer all with each. What has an origin they began themselves.
    if (!answered && !origin) turn.unanswered.clear()
    for (const uuid of listOf(answered)) turn.unanswered.delete(String(uuid))
    for (const { tool_name: tool, tool_input: input } of recordsOf(result.permission_denials)) {
      const summary = summarizeInput(input)
      const what = toolTitle(String(tool)) + (summary ? `: ${summary}` : ".")
      this.#options.emit(notice(`Claude Code did not get permission for ${what}`))
    }
    // A result can have the subtype success and still be marked as an error, so both are checked.
    const failed = result.subtype !== "success" || result.is_error === true
    if (failed) {
      const why = failureText(result)
      turn.error = isAuthFailure(why) ? SIGN_IN : why
    }
    // With messages A and B in a turn, a result that names A leaves B, and the turn goes on; the
    // one that names B ends it. While stopping, a failure ends it at once, since queued messages
    // were cancelled and get no result. A turn of Claude Code's own has an empty set, so its first
    // result ends it.
    if (turn.unanswered.size > 0 && !(failed && turn.isStopping)) return
    this.#endTurn(failed ? { status: "failed", error: turn.error } : { status: "completed" })
  }

  #endTurn(outcome: TurnOutcome): void {
    const turn = this.#turn
    if (!turn) return
    // Cleared before the rest, so a second call, as when the process exits after a result, finds
    // no turn and does nothing.
    this.#turn = undefined
    this.#box.cancelAll()
    if (this.#options.gate.endTurn()) void this.#updateSandbox()
    // Only a failure turns into interrupted. A turn that still completed after it was told to stop
    // counts as completed.
    turn.end(turn.isStopping && outcome.status === "failed" ? { status: "interrupted" } : outcome)
  }

  async interrupt(): Promise<void> {
    const turn = this.#turn
    if (!turn) return
    // Else a message that it has not read yet would start it again.
    const ask = () => this.#call({ subtype: "interrupt", cancel_queued: true }).catch(() => {})
    await turn.stop(this.#box, ask, INTERRUPT_GRACE_MS)
    // If the same turn is still current after the grace time, the process is stopped, and its exit
    // ends the turn through #onGone. Another turn that has begun since is left alone.
    if (this.#turn === turn) await this.#process.stop()
  }

  async close(): Promise<void> {
    // Comes first, because from here on #write sends nothing and #updateSandbox returns at once.
    // Marked as stopping, the turn ends as interrupted when the process exits.
    this.#isClosed = true
    if (this.#turn) this.#turn.isStopping = true
    this.#box.cancelAll()
    this.#process.endInput()
    await this.#process.stop()
  }

  killNow(): void {
    this.#process.killNow()
  }

  /**
   * An error becomes an answer too, or Claude Code would wait in vain. A request that it has
   * withdrawn gets none.
   */
  async #answer({ request_id: id, request }: Fields): Promise<void> {
    const withdrawn = new AbortController()
    this.#asked.set(id, withdrawn)
    let answer: object
    try {
      const response = await this.#requests.answer(fieldsOf(request), withdrawn.signal)
      answer = { subtype: "success", response }
    } catch (error) {
      answer = { subtype: "error", error: (error as Error).message }
    }
    this.#asked.delete(id)
    if (!withdrawn.signal.aborted) this.#write({ type: "control_response", response: { request_id: id, ...answer } })
  }

  /**
   * The promise is registered before the request is written, so no answer can come too early. Ids
   * only count up, so a late answer can't settle a later call. Without a time limit it waits for
   * an answer or for the exit.
   */
  #call(request: object, timeoutMs?: number, late = "no answer"): Promise<unknown> {
    const id = `pelmor-${++this.#lastCall}`
    const answer = new Promise((succeed, fail) => this.#calls.set(id, { succeed, fail }))
    this.#write({ type: "control_request", request_id: id, request })
    if (!timeoutMs) return answer
    return within(timeoutMs, answer, () => {
      throw new Error(late)
    })
  }

  #settleCall({ request_id: id, subtype, error, response }: Fields): void {
    // An id that isn't in the map settles nothing.
    const call = this.#calls.get(id)
    this.#calls.delete(id)
    if (subtype === "error") call?.fail(new Error(String(error)))
    else call?.succeed(response)
  }

  #write(message: object): void {
    if (this.alive) this.#process.writeLine(JSON.stringify(message))
  }

  async #sandboxSettings() {
    const secrets = secretNames(claudeEnv(this.#options))
    return claudeSandboxSettings(await this.#options.gate.roots(), await realHome(), secrets)
  }

  /** What the chat may reach by now holds from the next command on. */
  async #updateSandbox(): Promise<void> {
    // A cage is told the folders through its process, the sandbox gets settings in a message.
    // Errors end in the log, so callers may leave the promise unawaited.
    if (!this.alive) return
    try {
      if (this.#isCaged) await this.#process.follow(await this.#options.gate.roots())
      else if (this.#sandboxed) await this.#sendSandbox()
    } catch (error) {
      this.#options.log(`[claude] could not update the sandbox: ${(error as Error).message}`)
    }
  }

  async #sendSandbox(): Promise<void> {
    const settings = await this.#sandboxSettings()
    const text = JSON.stringify(settings)
    if (text === this.#sandboxSent) return
    await this.#call({ subtype: "apply_flag_settings", settings }, SANDBOX_UPDATE_MS)
    // Noted only after Claude Code has accepted them, so settings that failed are sent again at
    // the next update.
    this.#sandboxSent = text
  }
}

/**
 * Tells Claude Code which tool calls to ask us about, and for how long it may wait. Failed
 * commands are reported only where a cage or sandbox holds them. For COMMAND_TOOLS the matcher
 * reads ^(Bash|Monitor|PowerShell)$.
 */
function hooks(areCommandsHeld: boolean) {
  const hook = (matcher: string, id: string, timeout: number) => ({ matcher, hookCallbackIds: [id], timeout })
  // Anchored: the name of a server's tool may begin like a file tool's.
  const oneOf = (tools: readonly string[]) => `^(${tools.join("|")})$`
  return {
    PreToolUse: [
      hook(ASK_USER_QUESTION, HOOKS.question, HOOK_TIMEOUT_S),
      hook(oneOf(FOLDER_TOOLS), HOOKS.folder, HOOK_TIMEOUT_S),
    ],
    ...(areCommandsHeld && { PostToolUseFailure: [hook(oneOf(COMMAND_TOOLS), HOOKS.refusal, HOOK_TIMEOUT_S)] }),
  }
}

/**
 * Takes the result's own text, then the listed errors, then the bare subtype:
 * error_during_execution reads "error during execution".
 */
function failureText({ subtype, result, errors, error }: Fields): string {
  const said = subtype === "success" ? String(result ?? "") : ""
  const listed = listOf(errors).join("\n")
  return said || listed || String(subtype ?? error).replaceAll("_", " ")
}
