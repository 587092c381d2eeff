import type { ChatEvent } from "../../../../shared/chat/event"
import { summarizeInput } from "../../../../shared/chat/tool-text"
import { type Answers, newItemId, type Question } from "../../../../shared/chat/transcript"
import type { FolderGate, OutsideReach } from "../../folder-rule/gate"
import { askOutside, isAllowed, outsideRefusal } from "../../folder-rule/outside-card"
import { shown } from "../../folder-rule/paths"
import { refusedReaches } from "../../folder-rule/refused-reaches"
import { unknownMethod } from "../../json-rpc"
import { type Fields, fieldsOf, recordsOf, textOf } from "../../lenient"
import { PERMISSION_ID } from "../../permission-card"
import type { QuestionBox } from "../../question-box"
import { acpCommand, acpReaches } from "./tool-calls"

// What an agent program asks during a turn: whether a tool may run, and Cursor's questions and plans.

const CANCELLED = { outcome: { outcome: "cancelled" } }
const ALLOWING = ["allow_once", "allow_always"]
const REJECTING = ["reject_once", "reject_always"]
/** Work on files; where it names only what the chat may reach, nobody needs to be asked. */
const FILE_KINDS = ["read", "search", "edit"]
const NO_CHOICES = "Ask the user in a message, or provide choice options for this question."

export interface RequestContext {
  box: QuestionBox
  gate: FolderGate
  cwd: string
  autoApprove: boolean
  /** The whole program lives in a cage, where what a card allows has to be opened first. */
  isCaged: boolean
  /** A sandbox holds the commands of this session. */
  sandboxed: boolean
  emit(event: ChatEvent): void
  isInTurn(): boolean
  /** What was told of a tool call before: a request about it may leave out its paths, or give another kind. */
  knownOf(callId: unknown): Fields
  /** Ends the text that streams. */
  closeText(): void
  updateSandbox(): Promise<void>
}

export class AcpRequests {
  /** Something was refused in this turn, and the agent has said nothing since. */
  wasRefused = false
  readonly #context: RequestContext
  #queue: Promise<unknown> = Promise.resolve()
  /** The real paths that the person allowed each tool call: a program may ask more than once about the same call. */
  readonly #allowed = new Map<unknown, Set<string>>()
  /** Refused commands that were asked about in this turn. */
  readonly #refused = new Set<string>()
  #refusals: Promise<string | undefined>[] = []

  constructor(context: RequestContext) {
    this.#context = context
  }

  beginTurn(): void {
    this.wasRefused = false
    this.#allowed.clear()
    this.#refused.clear()
    this.#refusals = []
  }

  /** One after another, so that what a card opens counts for the next request. */
  answer(method: string, params: Fields): Promise<object> {
    const answer = this.#queue.then(() => this.#answer(method, params))
    this.#queue = answer.catch(() => {})
    return answer
  }

  async #answer(method: string, params: Fields): Promise<object> {
    if (!this.#context.isInTurn()) return CANCELLED
    if (method === "session/request_permission")
      return this.#permit(fieldsOf(params.toolCall), recordsOf(params.options))
    if (method === "cursor/ask_question") return this.#ask(recordsOf(params.questions))
    if (method === "cursor/create_plan") return this.#showPlan(String(params.plan ?? ""))
    throw unknownMethod(`Unsupported request: ${method}`)
  }

  async #permit(call: Fields, options: Fields[]): Promise<object> {
    const { box, gate, cwd, autoApprove, isCaged, sandboxed, knownOf, updateSandbox } = this.#context
    const known = knownOf(call.toolCallId)
    const kind = known.kind ?? call.kind
    const reaches = [...acpReaches({ ...call, kind }), ...acpReaches({ ...known, kind })]
    const command = acpCommand(call)?.line
    const before = this.#allowed.get(call.toolCallId)
    const outside = (await gate.outside(reaches, cwd)).filter(({ real }) => !before?.has(real))

    if (outside.length > 0) {
      const onceForTurn = isCaged || (sandboxed && command !== undefined)
      const choice = await askOutside({ box, gate, reaches: outside, command, onceForTurn })
      if (choice === "cancel") return CANCELLED
      if (!isAllowed(choice)) {
        if (choice === "never") this.#explainNever(outside)
        return this.#refuse(options)
      }
      this.#allowed.set(call.toolCallId, new Set([...(before ?? []), ...outside.map(({ real }) => real)]))
      await updateSandbox()
      return pick(options, ALLOWING)
    }
    // A card of the app's own tools may have opened something since the last tool.
    await updateSandbox()
    // A search without a folder is one of the project.
    const isFileWork = command === undefined && (reaches.length > 0 || kind === "search")
    if (before || autoApprove || isOwnTool(call) || (isFileWork && FILE_KINDS.includes(String(kind)))) {
      return pick(options, ALLOWING)
    }
    return this.#showCard(call, options, command)
  }

  async #showCard(call: Fields, options: Fields[], command: string | undefined): Promise<object> {
    // Without a sandbox a command that always runs would no longer be looked at.
    const isFree = command === undefined || this.#context.isCaged || this.#context.sandboxed
    const offered = options.filter(({ kind }) => isFree || kind !== "allow_always")
    const detail = command ?? summarizeInput(call.rawInput)
    const title = command ? "A command" : (textOf(call.title) ?? textOf(call.kind) ?? "A tool")
    const card: Question = {
      id: PERMISSION_ID,
      header: "Permission",
      question: [`${title} wants to run`, ...(detail ? [detail] : [])].join("\n"),
      options: offered.map((option) => ({ label: labelOf(option) })),
      allowOther: false,
    }
    const response = await this.#context.box.ask([card], { type: "permission" })
    if (response === "cancel") return CANCELLED
    const label = response === "skip" ? undefined : response.answers[PERMISSION_ID]?.[0]
    const chosen = offered.find((option) => labelOf(option) === label)
    if (!chosen || String(chosen.kind).startsWith("reject")) return this.#refuse(chosen ? [chosen] : options)
    this.#allowed.set(call.toolCallId, new Set())
    return select(chosen)
  }

  #refuse(options: Fields[]): object {
    this.wasRefused = true
    return pick(options, REJECTING)
  }

  /** A command's output may tell that the sandbox stopped it; what the agent then hears comes with its next prompt. */
  checkOutput(output: string, command: string | undefined): void {
    this.#refusals.push(this.#explainRefusal(output, command).catch(() => undefined))
  }

  /** An answer to these programs has no room for a reason. Told once for each place, or a stubborn agent goes on for ever. */
  #explainNever(reaches: readonly OutsideReach[]): void {
    const news = reaches.filter(({ real }) => !this.#refused.has(real))
    for (const { real } of news) this.#refused.add(real)
    if (news.length > 0) this.#refusals.push(Promise.resolve(outsideRefusal("never")))
  }

  /** What to tell the agent once the person has answered. */
  async settleRefusals(): Promise<string | undefined> {
    const messages = await Promise.all(this.#refusals.splice(0))
    return messages.filter(Boolean).join("\n") || undefined
  }

  async #explainRefusal(output: string, command: string | undefined): Promise<string | undefined> {
    const { box, gate, cwd, isInTurn, updateSandbox } = this.#context
    const found = await refusedReaches(gate, output, cwd)
    const reaches = found.filter(({ real }) => !this.#refused.has(real))
    for (const { real } of reaches) this.#refused.add(real)
    if (reaches.length === 0 || !isInTurn()) return undefined
    const choice = await askOutside({ box, gate, reaches, command, refused: true, onceForTurn: true })
    if (choice === "never") return outsideRefusal(choice)
    if (!isAllowed(choice)) return undefined
    await updateSandbox()
    const what = command ? `\`${command}\`` : "a command"
    const where = reaches.map(({ real }) => shown(real)).join(", ")
    const scope = choice === "chat" ? "for this chat" : "for this turn"
    return `The sandbox stopped ${what} from reaching ${where}. The user has now allowed it ${scope}: run the command again if you still need it.`
  }

  async #ask(questions: Fields[]): Promise<object> {
    const isAskable = questions.every(({ id, options }) => textOf(id) && recordsOf(options).length > 0)
    if (questions.length === 0 || !isAskable) return { outcome: { outcome: "skipped", reason: NO_CHOICES } }
    const cards = questions.map(
      ({ id, prompt, options, allowMultiple }): Question => ({
        id: String(id),
        header: "Question",
        question: String(prompt ?? ""),
        options: recordsOf(options).map(({ label }) => ({ label: String(label) })),
        multiSelect: allowMultiple === true,
        allowOther: false,
      }),
    )
    const response = await this.#context.box.ask(cards)
    if (response === "cancel") return CANCELLED
    if (response === "skip") return { outcome: { outcome: "skipped" } }
    return {
      outcome: { outcome: "answered", answers: questions.map((question) => chosenIds(question, response.answers)) },
    }
  }

  async #showPlan(text: string): Promise<object> {
    const { box, closeText, emit } = this.#context
    closeText()
    emit({ type: "item.completed", item: { id: newItemId("a"), kind: "assistant", text } })
    const options = [{ label: "Proceed" }, { label: "Revise" }]
    const card: Question = {
      id: "plan",
      header: "Plan",
      question: "Proceed with this plan?",
      options,
      allowOther: false,
    }
    const response = await box.ask([card])
    if (response === "cancel") return CANCELLED
    if (response !== "skip" && response.answers.plan?.[0] === "Proceed") return { outcome: { outcome: "accepted" } }
    return { outcome: { outcome: "rejected", reason: "The user did not approve this plan." } }
  }
}

/** Gemini CLI asks even about the app's own tools. */
function isOwnTool({ _meta: meta }: Fields): boolean {
  return fieldsOf(fieldsOf(fieldsOf(meta)["gemini-cli"]).mcp).server_name === "pelmor"
}

/** The first option of the first kind that is offered. */
function pick(options: Fields[], kinds: readonly string[]): object {
  const found = kinds.map((kind) => options.find((option) => option.kind === kind)).find(Boolean)
  return found ? select(found) : CANCELLED
}

const select = ({ optionId }: Fields) => ({ outcome: { outcome: "selected", optionId } })

const labelOf = ({ name, kind }: Fields) => textOf(name) ?? String(kind)

function chosenIds({ id, options }: Fields, answers: Answers) {
  const labels = answers[String(id)] ?? []
  const chosen = recordsOf(options).filter(({ label }) => labels.includes(String(label)))
  return { questionId: id, selectedOptionIds: chosen.map((option) => option.id) }
}
