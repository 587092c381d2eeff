import { summarizeInput, toolTitle } from "../../../../shared/chat/tool-text"
import type { Question } from "../../../../shared/chat/transcript"
import { beginningOf } from "../../../../shared/text/beginning"
import type { FolderGate } from "../../folder-rule/gate"
import { askOutside, isAllowed, outsideRefusal } from "../../folder-rule/outside-card"
import { shown } from "../../folder-rule/paths"
import { refusedReaches } from "../../folder-rule/refused-reaches"
import { type Fields, fieldsOf, recordsOf, textOf } from "../../lenient"
import { permissionChoice, permissionQuestion } from "../../permission-card"
import type { QuestionBox } from "../../question-box"
import { ASK_USER_QUESTION } from "./launch"
import { COMMAND_TOOLS, claudeToolReaches } from "./tool-reaches"

// What Claude Code asks before it goes on: whether a tool may run, what our hooks say, and the agent's own questions.

/** The hooks that it asks us about, by the names that come back. */
export const HOOKS = { question: "pelmor-ask", folder: "pelmor-folder", refusal: "pelmor-refused" } as const

/** How Claude Code's sandbox calls a command's first word to a host that is not open. */
const SANDBOX_NETWORK = "SandboxNetworkAccess"
const HEADER_MAX = 12

const NOT_SHOWN = "The question could not be shown to the user. Use your judgement and carry on."
const SKIPPED = "The user skipped this question. Use your judgement and carry on."
const CANCELLED = "The user stopped the turn before answering."

/** Claude Code lets a tool run when its hook takes longer than a day, so the card is gone by then. */
const ANSWER_WITHIN_MS = 23 * 60 * 60_000

export interface RequestContext {
  box: QuestionBox
  gate: FolderGate
  cwd: string
  /** The whole program lives in a cage, where what a card allows has to be opened first. */
  isCaged: boolean
  /** Claude Code's sandbox holds the commands of this session. */
  sandboxed: boolean
  isBypassing(): boolean
  isInTurn(): boolean
  /** Hands the gate's folders to what holds it. */
  updateSandbox(): Promise<void>
}

export class ClaudeRequests {
  readonly #context: RequestContext
  /** What the person answered "Always allow" for. */
  readonly #allowedTools = new Set<string>()
  readonly #allowedHosts = new Set<string>()

  constructor(context: RequestContext) {
    this.#context = context
  }

  /** Gives the answer; `signal` fires when Claude Code no longer wants one. */
  async answer(request: Fields, signal: AbortSignal): Promise<object> {
    const { subtype, callback_id: hook } = request
    if (subtype === "can_use_tool") return this.#decide(request, signal)
    if (subtype === "elicitation") return { action: "decline" }
    if (subtype !== "hook_callback") throw new Error(`Pelmor does not handle the control request "${subtype}".`)
    const input = fieldsOf(request.input)
    if (hook === HOOKS.folder) return this.#checkFolders(input)
    if (hook === HOOKS.refusal) return this.#explainRefusal(input)
    return this.#showQuestion(input, signal)
  }

  async #decide(request: Fields, signal: AbortSignal): Promise<object> {
    const input = fieldsOf(request.input)
    const tool = String(request.tool_name)
    const toolUseID = request.tool_use_id
    const allow = (more: object = {}) => ({ behavior: "allow", updatedInput: input, toolUseID, ...more })
    const deny = (message: string) => ({ behavior: "deny", message, toolUseID })

    if (tool === ASK_USER_QUESTION) {
      const verdict = await this.#ask(input, signal)
      return "refused" in verdict ? deny(verdict.refused) : allow({ updatedInput: verdict.answered })
    }

    const isNetwork = tool === SANDBOX_NETWORK
    const host = textOf(input.host) ?? "a server"
    const allowed = isNetwork ? this.#allowedHosts : this.#allowedTools
    const subject = isNetwork ? host : tool
    if (this.#context.isBypassing() || allowed.has(subject)) return allow()
    const card = isNetwork
      ? permissionQuestion(`Connect to ${host}`, undefined, `Stop asking about ${host} in this chat.`)
      : toolCard(request, tool, input)
    const choice = permissionChoice(await this.#context.box.ask([card], { type: "permission", signal }))
    if (choice === "once") return allow()
    if (choice === "always") {
      allowed.add(subject)
      return allow(forSession(request.permission_suggestions))
    }
    const [what, refusal] = isNetwork
      ? ["this", `The user did not allow a connection to ${host}. Work without it, or tell the user why you need it.`]
      : [
          "this tool",
          "The user denied this tool. Do not try it again: ask them what they want, or take another approach.",
        ]
    return deny(choice === "cancel" ? `The user stopped the turn, so ${what} did not run.` : refusal)
  }

  /** Claude Code asks its hooks first, so a question is shown also where nothing asks for permission. */
  async #showQuestion(hook: Fields, signal: AbortSignal): Promise<object> {
    if (hook.hook_event_name !== "PreToolUse" || hook.tool_name !== ASK_USER_QUESTION) return {}
    const verdict = await this.#ask(fieldsOf(hook.tool_input), signal)
    if ("refused" in verdict) return denied(verdict.refused)
    return preToolUse({ permissionDecision: "allow", updatedInput: verdict.answered })
  }

  async #ask(input: Fields, signal: AbortSignal): Promise<{ answered: object } | { refused: string }> {
    const questions = recordsOf(input.questions)
    if (questions.length === 0 || !this.#context.isInTurn()) return { refused: NOT_SHOWN }
    const response = await this.#context.box.ask(questions.map(chatQuestion), { signal })
    if (response === "cancel") return { refused: CANCELLED }
    if (response === "skip") return { refused: SKIPPED }
    const chosen = Object.entries(response.answers).filter(([, labels]) => labels.length > 0)
    const answers = Object.fromEntries(chosen.map(([question, labels]) => [question, labels.join(", ")]))
    return { answered: { questions: input.questions, answers } }
  }

  /** Outside the allowed folders the person decides in every mode; inside them Claude Code goes on as it would. */
  async #checkFolders(hook: Fields): Promise<object> {
    if (hook.hook_event_name !== "PreToolUse") return {}
    const { box, gate, isCaged, sandboxed, updateSandbox } = this.#context
    const tool = textOf(hook.tool_name) ?? ""
    const input = fieldsOf(hook.tool_input)
    const isCommand = COMMAND_TOOLS.includes(tool)
    // A card of the app's own tools may have opened something since the last tool.
    await updateSandbox()
    const reaches = await gate.outside(claudeToolReaches(tool, input), this.#folderOf(hook))
    if (reaches.length === 0) return {}
    const command = isCommand ? textOf(input.command) : undefined
    const signal = AbortSignal.timeout(ANSWER_WITHIN_MS)
    const onceForTurn = isCaged || (isCommand && sandboxed)
    const choice = await askOutside({ box, gate, reaches, command, onceForTurn, signal })
    if (!isAllowed(choice)) return denied(outsideRefusal(choice))
    await updateSandbox()
    return preToolUse({ permissionDecision: "allow" })
  }

  /** A path that a command put together as it ran was stopped by the sandbox, and is asked about afterwards. */
  async #explainRefusal(hook: Fields): Promise<object> {
    if (hook.hook_event_name !== "PostToolUseFailure") return {}
    const { box, gate, updateSandbox } = this.#context
    const reaches = await refusedReaches(gate, textOf(hook.error) ?? "", this.#folderOf(hook))
    if (reaches.length === 0) return {}
    const command = textOf(fieldsOf(hook.tool_input).command)
    const choice = await askOutside({ box, gate, reaches, command, refused: true, onceForTurn: true })
    if (!isAllowed(choice)) return afterFailure(outsideRefusal(choice))
    await updateSandbox()
    const where = reaches.map(({ real }) => shown(real)).join(", ")
    const scope = choice === "chat" ? "chat" : "turn"
    return afterFailure(
      `That command was stopped by the sandbox from reaching ${where}. The user has now allowed it for this ${scope}: run the command again.`,
    )
  }

  #folderOf(hook: Fields): string {
    return textOf(hook.cwd) ?? this.#context.cwd
  }
}

/** The command itself always shows, not only what the agent says of it. */
function toolCard(request: Fields, tool: string, input: Fields): Question {
  const name = textOf(request.display_name) ?? toolTitle(tool)
  const detail = textOf(input.command) ?? textOf(request.description) ?? summarizeInput(input)
  return permissionQuestion(textOf(request.title) ?? `${name} wants to run`, detail)
}

/** Its own rule for "always" would go into the project's settings, which are not read here. */
function forSession(suggestions: unknown): object {
  if (!Array.isArray(suggestions)) return {}
  return { updatedPermissions: recordsOf(suggestions).map((rule) => ({ ...rule, destination: "session" })) }
}

function chatQuestion({ question, header, options, multiSelect }: Fields): Question {
  const asked = String(question ?? "")
  return {
    id: asked,
    ...(header ? { header: beginningOf(String(header), HEADER_MAX) } : {}),
    question: asked,
    options: recordsOf(options).map(({ label, description }) => ({
      label: String(label ?? ""),
      ...(description ? { description: String(description) } : {}),
    })),
    multiSelect: multiSelect === true,
    allowOther: true,
  }
}

const preToolUse = (decision: object) => ({ hookSpecificOutput: { hookEventName: "PreToolUse", ...decision } })
const denied = (reason: string) => preToolUse({ permissionDecision: "deny", permissionDecisionReason: reason })
const afterFailure = (context: string) => ({
  hookSpecificOutput: { hookEventName: "PostToolUseFailure", additionalContext: context },
})
