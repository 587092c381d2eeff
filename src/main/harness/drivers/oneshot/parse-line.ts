import { type ChatEvent, notice } from "../../../../shared/chat/event"
import { collectResult, summarizeInput, toolTitle, truncateDetail } from "../../../../shared/chat/tool-text"
import { type Item, newItemId, type ToolItem } from "../../../../shared/chat/transcript"
import { compactedNotice } from "../../agent-failures"
import { type Fields, fieldsOf, listOf, recordsOf, textOf } from "../../lenient"
import { claudeTool, toolResult } from "../claude/item-feed"
import { commandLine } from "../codex/items"
import type { OneshotHarness } from "./command-lines"

// One line of what a program prints about its single turn, as the events of a chat.

export interface ParseState {
  /** The session that the program reported. */
  sessionId?: string
  /** Calls that have no result yet. */
  tools: Map<unknown, ToolItem>
  /** What the program said went wrong. */
  error?: string
}

const ERROR_MAX = 2000

export const parseOneshotLine = (harness: OneshotHarness, line: Fields, state: ParseState): ChatEvent[] =>
  PARSERS[harness](line, state)

const PARSERS: Record<OneshotHarness, (line: Fields, state: ParseState) => ChatEvent[]> = {
  claude(line, state) {
    const { type, subtype } = line
    if (type === "system" && subtype === "init") state.sessionId = textOf(line.session_id) ?? state.sessionId
    if (type === "system" && subtype === "compact_boundary") {
      return [notice(compactedNotice("Claude Code", fieldsOf(line.compact_metadata).trigger))]
    }
    if (line.parent_tool_use_id) return []
    const blocks = recordsOf(fieldsOf(line.message).content)
    if (type === "assistant") return blocks.flatMap((block) => claudeBlock(block, state))
    if (type === "user") return blocks.flatMap((block) => claudeResult(block, state))
    return type === "result" ? claudeEnd(line, state) : []
  },

  opencode(line, state) {
    const part = fieldsOf(line.part)
    state.sessionId = textOf(line.sessionID) ?? textOf(line.sessionId) ?? textOf(part.sessionID) ?? state.sessionId
    const text = textOf(part.text)
    if (line.type === "text" && text) return [said("assistant", text, part.id)]
    if (line.type === "reasoning" && text) return [said("reasoning", text, part.id)]
    if (line.type === "tool_use" || line.type === "tool") return [opencodeTool(part)]
    if (line.type === "error") {
      const { data, message } = fieldsOf(line.error)
      state.error = errorText(fieldsOf(data).message ?? message, line)
    }
    return []
  },

  codex(line, state) {
    const item = fieldsOf(line.item)
    const text = textOf(item.text)
    if (line.type === "thread.started") state.sessionId = textOf(line.thread_id) ?? state.sessionId
    if (line.type === "turn.failed" || line.type === "error") {
      state.error = errorText(fieldsOf(line.error).message ?? line.message, line)
    }
    if (line.type !== "item.completed") return []
    if (item.type === "agent_message" && text) return [said("assistant", text, item.id)]
    if (item.type === "reasoning" && text) return [said("reasoning", text, item.id)]
    const isTool = ["mcp_tool_call", "command_execution", "file_change"].includes(String(item.type))
    return isTool ? [codexTool(item)] : []
  },
}

function claudeBlock(block: Fields, state: ParseState): ChatEvent[] {
  if (block.type === "text" && textOf(block.text)) return [said("assistant", String(block.text))]
  if (block.type === "thinking" && textOf(block.thinking)) return [said("reasoning", String(block.thinking))]
  if (block.type !== "tool_use") return []
  const item = claudeTool(block, block.input)
  state.tools.set(item.id, item)
  return [{ type: "item.started", item }]
}

function claudeResult(block: Fields, { tools }: ParseState): ChatEvent[] {
  const tool = block.type === "tool_result" && tools.get(block.tool_use_id)
  if (!tool) return []
  tools.delete(tool.id)
  const status = block.is_error === true ? "failed" : "done"
  return [{ type: "item.completed", item: { ...tool, ...toolResult(block.content), status } }]
}

function claudeEnd({ permission_denials, is_error, errors, result, subtype }: Fields, state: ParseState): ChatEvent[] {
  if (is_error === true) state.error = listOf(errors).join("\n") || textOf(result) || String(subtype)
  return recordsOf(permission_denials).map(({ tool_name, tool_input }) => {
    const summary = summarizeInput(tool_input)
    return notice(`Blocked: ${toolTitle(String(tool_name))}${summary ? ` · ${summary}` : ""}`)
  })
}

function opencodeTool(part: Fields): ChatEvent {
  const { status, input, output, error, attachments } = fieldsOf(part.state)
  const isOver = status === "completed" || status === "error"
  const name = textOf(part.tool) ?? "tool"
  const result = isOver ? { output: truncateDetail(String(output ?? error ?? "")), ...collectResult(attachments) } : {}
  const item: ToolItem = {
    id: textOf(part.callID) ?? textOf(part.id) ?? newItemId("t"),
    ...{ kind: "tool", name, title: toolTitle(name), input, detail: summarizeInput(input), ...result },
    status: status === "error" ? "failed" : isOver ? "done" : "running",
  }
  return { type: isOver ? "item.completed" : "item.started", item }
}

function codexTool(raw: Fields): ChatEvent {
  const name = textOf(raw.tool) ?? String(raw.type)
  const input = raw.arguments ?? (raw.command ? commandLine(raw.command) : raw.changes)
  const output = textOf(raw.aggregated_output) ?? (raw.result ? JSON.stringify(raw.result) : "")
  const item: Item = {
    id: textOf(raw.id) ?? newItemId("t"),
    ...{
      kind: "tool",
      name,
      title: toolTitle(name),
      input,
      detail: summarizeInput(input),
      output: truncateDetail(output),
    },
    status: raw.status === "failed" || raw.status === "declined" ? "failed" : "done",
  }
  return { type: "item.completed", item }
}

function said(kind: "assistant" | "reasoning", text: string, id?: unknown): ChatEvent {
  const item = { id: textOf(id) ?? newItemId(kind === "assistant" ? "a" : "r"), kind, text }
  return { type: "item.completed", item }
}

const errorText = (message: unknown, line: Fields) =>
  (textOf(message) ?? JSON.stringify(line.error ?? line)).slice(0, ERROR_MAX)
