import { summarizeInput } from "../../../../shared/chat/tool-text"
import type { Question } from "../../../../shared/chat/transcript"
import { beginningOf } from "../../../../shared/text/beginning"
import type { FolderGate, Reach } from "../../folder-rule/gate"
import {
  type AskOutside,
  askOutside,
  isAllowed,
  type OutsideChoice,
  outsideRefusal,
} from "../../folder-rule/outside-card"
import { shellReaches } from "../../folder-rule/shell-reaches"
import { unknownMethod } from "../../json-rpc"
import { type Fields, fieldsOf, listOf, recordsOf, textOf } from "../../lenient"
import { permissionChoice, permissionQuestion } from "../../permission-card"
import type { QuestionBox } from "../../question-box"
import { commandLine } from "./items"

// What Codex asks while it works: to run a command or change files, to reach more folders, and its questions.

const HEADER_MAX = 12

export interface RequestContext {
  box: QuestionBox
  gate: FolderGate
  cwd: string
  autoApprove: boolean
  /** The whole program lives in a cage, where what a card allows has to be opened first. */
  isCaged: boolean
  /** Opens there what the gate has open. */
  followGate(): Promise<void>
  /** What a file change is about: Codex's request for it names no paths. */
  pathsOf(itemId: unknown): string[]
  log(message: string): void
}

export class CodexRequests {
  readonly #context: RequestContext

  constructor(context: RequestContext) {
    this.#context = context
  }

  async answer(method: string, params: Fields): Promise<object> {
    switch (method) {
      case "item/commandExecution/requestApproval":
        return { decision: (await this.#mayRun(params)) ? "accept" : "decline" }
      case "item/fileChange/requestApproval":
        return { decision: (await this.#mayChange(params)) ? "accept" : "decline" }
      case "item/permissions/requestApproval":
        return this.#openFolders(params)
      case "item/tool/requestUserInput":
        return this.#ask(params)
      case "mcpServer/elicitation/request":
        return this.#mayCall(params)
      default:
        throw unknownMethod(`Unsupported request ${method}`)
    }
  }

  /**
   * Codex runs by itself what its sandbox lets through, so it asks for what needs to leave the sandbox. Outside of a cage such
   * a command can do anything: a folder that the person opened doesn't answer for it.
   */
  async #mayRun(params: Fields): Promise<boolean> {
    const { cwd, autoApprove, isCaged, gate } = this.#context
    const command = commandLine(params.command)
    const reaches = await gate.outside(shellReaches(command), textOf(params.cwd) ?? cwd)
    if (reaches.length === 0 && isCaged && autoApprove) return true
    if (reaches.length === 0 && !autoApprove) return this.#allows(`Run: ${command}`, params)
    return isAllowed(await this.#askOutside({ reaches, command }))
  }

  async #askOutside(ask: Pick<AskOutside, "reaches" | "command" | "writes">): Promise<OutsideChoice> {
    const { box, gate, isCaged, followGate } = this.#context
    const choice = await askOutside({ box, gate, ...ask, onceForTurn: isCaged })
    if (isAllowed(choice)) await followGate()
    return choice
  }

  async #mayChange(params: Fields): Promise<boolean> {
    const { gate, cwd, autoApprove, pathsOf } = this.#context
    const grantRoot = textOf(params.grantRoot)
    const paths = [...pathsOf(params.itemId), ...(grantRoot ? [grantRoot] : [])]
    const writes = paths.map((path): Reach => ({ path, access: "write" }))
    const folder = textOf(params.cwd) ?? cwd
    const reaches = await gate.outside(writes, folder)
    if (reaches.length > 0 || (autoApprove && writes.length === 0)) {
      return isAllowed(await this.#askOutside({ reaches, writes: true }))
    }
    const isOpened = (await gate.outside(writes, folder, false)).length > 0
    return isOpened || autoApprove || this.#allows("Change files", params)
  }

  async #allows(title: string, params: Fields): Promise<boolean> {
    const card = permissionQuestion(title, textOf(params.reason) ?? summarizeInput(params), "")
    return permissionChoice(await this.#context.box.ask([card], { type: "permission" })) === "once"
  }

  async #openFolders(params: Fields): Promise<object> {
    const { gate, cwd, log } = this.#context
    const { fileSystem } = fieldsOf(params.permissions)
    const permissions = fileSystem ? { fileSystem } : {}
    const reaches = await gate.outside(folderReaches(fieldsOf(fileSystem)), textOf(params.cwd) ?? cwd)
    if (reaches.length === 0) return { permissions, scope: "turn" }
    const choice = await this.#askOutside({ reaches })
    if (isAllowed(choice)) return { permissions, scope: choice === "chat" ? "session" : "turn" }
    log(`[codex] ${outsideRefusal(choice)}`)
    return { permissions: {} }
  }

  /** Another server of the person's asks before one of its tools runs. */
  async #mayCall({ serverName, message }: Fields): Promise<object> {
    const title = `${textOf(serverName) ?? "A server"} wants to run a tool`
    const isAllowed = this.#context.autoApprove || (await this.#allows(title, { reason: message }))
    return isAllowed ? { action: "accept", content: {} } : { action: "decline", content: null }
  }

  async #ask({ questions }: Fields): Promise<object> {
    const asked = recordsOf(questions).map(cardQuestion)
    const response = asked.length > 0 ? await this.#context.box.ask(asked) : "skip"
    const chosen = typeof response === "string" ? {} : response.answers
    return { answers: Object.fromEntries(asked.map(({ id }) => [id, { answers: chosen[id] ?? [] }])) }
  }
}

function folderReaches({ read, write, entries }: Fields): Reach[] {
  const named = (list: unknown, access: Reach["access"]) =>
    listOf(list).map((path): Reach => ({ path: String(path), access }))
  const listed = recordsOf(entries).flatMap(({ path, access }): Reach[] => {
    const { type, path: folder } = fieldsOf(path)
    if (type !== "path" || access === "deny") return []
    return [{ path: String(folder), access: access === "write" ? "write" : "read" }]
  })
  return [...named(read, "read"), ...named(write, "write"), ...listed]
}

function cardQuestion({ id, header, question, options, isOther }: Fields, index: number): Question {
  return {
    id: String(id ?? index),
    header: beginningOf(String(header ?? ""), HEADER_MAX),
    question: String(question ?? ""),
    options: recordsOf(options).map(({ label, description }) => ({
      label: String(label ?? ""),
      description: String(description ?? ""),
    })),
    allowOther: isOther !== false,
  }
}
