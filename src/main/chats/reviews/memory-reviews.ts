/*
 * Lets a forked copy of a quiet Claude Code conversation run once in the background to update
 * memory and skills. Arming sets a timer per chat, and a new turn's end replaces it; when it
 * fires, the chat is checked again and the program is started with the prompt as its input. One
 * abort controller per chat serves both stages: it clears the timer while waiting and stops the
 * program while running. Only a review that succeeds moves the chat's count of reviewed turns.
 */
import { appEnv } from "../../../shared/env"
import { mcpUrl } from "../../endpoint/address"
import type { SessionKeys } from "../../endpoint/session-keys"
import { mcpTokenEnv } from "../../endpoint/token"
import { agentEnv } from "../../harness/agent-env"
import { AgentProcess } from "../../harness/agent-process"
import { inCage, isCageable } from "../../harness/cage/enter"
import { claudeMcpConfig, NO_OTHER_SESSIONS, PROJECT_CONFIG_GUARD } from "../../harness/drivers/claude/launch"
import { claudeSandboxSettings, NO_SANDBOX } from "../../harness/drivers/claude/sandbox"
import { realHome, realPath } from "../../harness/folder-rule/paths"
import { fieldsOf, textOf } from "../../harness/lenient"
import type { HarnessRegistry } from "../../harness/registry"
import { log } from "../../log/log"
import type { Chat, ChatStore } from "../chat-store"
import type { Sessions } from "../sessions"
import { MEMORY_REVIEW_PROMPT } from "./memory-prompt"

/**
 * Turns that must have been added since the last successful review: with 7 turns and 5 reviewed
 * the difference is 2, so nothing is armed.
 */
const AFTER_TURNS = 3
const QUIET_MS = 15 * 60_000
const TIMEOUT_MS = 10 * 60_000
const OUTCOME_MAX = 200

/**
 * Files are only read in the project's folder. The other tools stay listed and are refused, so the conversation begins as
 * before and costs less.
 */
const TOOLS = [
  ...["Read", "Glob", "Grep", "LS"].map((tool) => `${tool}(./**)`),
  ...["memory", "skill", "chat_search"].map((tool) => `mcp__pelmor__${tool}`),
]

interface MemoryReviewsPlace {
  store: ChatStore
  sessions: Pick<Sessions, "cwd">
  harnesses: Pick<HarnessRegistry, "resolve">
  sessionKeys: SessionKeys
}

/**
 * When a chat with Claude Code has gone quiet, a copy of its conversation, which nobody sees, looks for what belongs in
 * memory or in a skill.
 */
export class MemoryReviews {
  /** Those that wait or run, by chat. */
  readonly #reviews = new Map<Chat, AbortController>()

  constructor(private readonly place: MemoryReviewsPlace) {}

  /** The quiet time begins anew with the end of each turn. */
  arm(chat: Chat): void {
    const { harness, sessionHarness, sessionId, turns = 0, reviewedTurns = 0 } = chat.meta
    const isReviewable = harness === "claude" && sessionHarness === "claude" && sessionId
    if (appEnv("REVIEW") === "0" || !isReviewable || turns - reviewedTurns < AFTER_TURNS) return
    // Drops the earlier timer, or stops a copy still running, before a new wait begins.
    this.cancel(chat)
    if (chat.pass) return
    const review = new AbortController()
    this.#reviews.set(chat, review)
    // An unset, zero or non-numeric REVIEW_MS falls back to the quiet time. Unref keeps the timer
    // from holding the process open.
    const timer = setTimeout(() => void this.#run(chat, review), Number(appEnv("REVIEW_MS")) || QUIET_MS).unref()
    review.signal.addEventListener("abort", () => clearTimeout(timer))
  }

  cancel(chat: Chat): void {
    this.#reviews.get(chat)?.abort()
    this.#reviews.delete(chat)
  }

  async #run(chat: Chat, review: AbortController): Promise<void> {
    const { store } = this.place
    // The count is taken before the review, so turns added while it runs still count as not
    // reviewed.
    const { id, turns } = chat.meta
    // The chat may have been taken or dropped during the wait, so its state is looked at again.
    if (chat.turn || chat.pass || !store.holds(chat)) return
    try {
      log("info", `[agent] review of chat ${id} started`, "agent")
      const outcome = await this.#review(chat, review.signal)
      // Skipped when the review throws; the count then stays, and the end of the next turn can arm
      // it again.
      void store.saveQuietly(chat, { reviewedTurns: turns })
      // The prompt asks for a closing line that says what was saved, so the last line is enough
      // for the log.
      const last = outcome.trim().split("\n").at(-1)!.slice(0, OUTCOME_MAX)
      log("info", `[agent] review of chat ${id}: ${last}`, "agent")
    } catch (error) {
      log("warn", `[agent] review of chat ${id} failed: ${(error as Error).message}`, "agent")
    } finally {
      // A newer review may have taken this place in the map, and its entry must stay cancelable.
      if (this.#reviews.get(chat) === review) this.#reviews.delete(chat)
    }
  }

  /** Gives what the review said last. */
  async #review(chat: Chat, signal: AbortSignal): Promise<string> {
    const { harnesses, sessions, sessionKeys } = this.place
    const { id, sessionId } = chat.meta
    const [{ bin, env, cageDir }, cwd] = await Promise.all([harnesses.resolve("claude"), sessions.cwd(chat)])
    // Canceled during the lookups, it ends before a session key is opened.
    signal.throwIfAborted()
    const [folder, cell] = [await realPath(cwd), { harness: "claude", env, cageDir } as const]
    // Where the cage can be used, the program gets no sandbox settings of its own; elsewhere they
    // allow reading the folder and writing nowhere.
    const settings = (await isCageable(cell))
      ? NO_SANDBOX
      : claudeSandboxSettings({ write: [], read: [folder] }, await realHome())
    const args = memoryReviewArgs(sessionId!, mcpUrl(), settings)
    const key = sessionKeys.open({ chatId: id, review: true, folders: [cwd] })
    const own = { ...mcpTokenEnv(key.token), CLAUDE_CODE_AUTO_CONNECT_IDE: "0" }
    let result: { text: string; isError: boolean } | undefined
    const line = (said: string) => {
      // Each line is JSON, and only one of type result counts. An error without text is told by
      // its subtype.
      const { type, is_error, result: text, subtype } = fieldsOf(JSON.parse(said))
      const isError = is_error === true
      if (type === "result") result = { text: textOf(text) ?? (isError ? String(subtype) : ""), isError }
    }
    const start = await inCage({ bin, args, cwd, env: agentEnv(env, own) }, cell, { write: [], read: [folder] })
    let program!: AgentProcess
    // The executor runs at once, so program is set before the stop function can use it.
    const gone = new Promise<number | undefined>((gone) => {
      program = new AgentProcess(start, { line, gone })
    })
    const stop = () => void program.stop()
    // Stopping the program makes it exit, which resolves gone, so time-outs and cancels share the
    // cleanup below.
    const limit = setTimeout(stop, TIMEOUT_MS)
    signal.addEventListener("abort", stop)
    program.endInput(MEMORY_REVIEW_PROMPT)
    const code = await gone
    key.end()
    clearTimeout(limit)
    signal.removeEventListener("abort", stop)
    // A clean exit alone is not enough: there must also be a result that is not an error.
    if (code === 0 && result && !result.isError) return result.text
    // The reason is the result's text if it has any, then the program's last line, then the exit
    // code.
    const why = result && (result.isError ? `error: ${result.text}` : result.text)
    throw new Error(why || program.lastWords.split("\n").at(-1) || `review exited ${code}`)
  }
}

/**
 * Resuming with a fork leaves the chat's own session as it was, and the fork itself is not saved.
 */
export function memoryReviewArgs(sessionId: string, url: string, settings: object): string[] {
  return [
    ...["-p", "--resume", sessionId, "--fork-session", "--no-session-persistence"],
    ...["--mcp-config", claudeMcpConfig(url), "--permission-mode", "dontAsk"],
    ...["--allowedTools", TOOLS.join(","), "--output-format", "json"],
    // For commands that run without being asked about.
    ...["--settings", JSON.stringify(settings)],
    ...[...PROJECT_CONFIG_GUARD, ...NO_OTHER_SESSIONS],
  ]
}
