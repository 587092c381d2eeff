/*
 * Translates Codex's raw items into what the chat shows. codexItem finds a reader by the item's
 * type and completes what it returns. A reader that sets a kind gives a whole item, the others
 * give only the parts of a tool, to which defaults and the running state are added. Types without
 * a reader yield undefined.
 */
import { collectResult, summarizeInput, truncateDetail } from "../../../../shared/chat/tool-text"
import { type Item, newItemId, type ToolItem } from "../../../../shared/chat/transcript"
import { compactedNotice } from "../../agent-failures"
import { OURS } from "../../cage/scripts"
import { type Fields, fieldsOf, listOf, recordsOf, textOf } from "../../lenient"

/** How each kind of Codex's items looks in a chat; the others are not shown. */
const READERS: Record<string, (raw: Fields) => Partial<ToolItem> | Item> = {
  agentMessage: ({ text }) => ({ id: "", kind: "assistant", text: String(text ?? "") }),
  reasoning: ({ summary, content, text }) => ({
    ...{ id: "", kind: "reasoning" },
    text: joined(summary) || joined(content) || String(text ?? ""),
  }),
  contextCompaction: () => ({ id: "", kind: "notice", level: "info", text: compactedNotice("Codex") }),
  commandExecution: (raw) => {
    const input = commandLine(raw.command)
    // Without a numeric exit code only the status decides. Exit code 1 means failed, 0 means done
    // unless the status says otherwise.
    const failed = isRefused(raw) || (typeof raw.exitCode === "number" && raw.exitCode !== 0)
    const detail = summarizeInput(input)
    return { title: "Run", input, detail, output: outputText(raw.aggregatedOutput), status: failed ? "failed" : "done" }
  },
  fileChange: (raw) => ({
    ...{ title: "Edit", input: raw.changes, detail: changedPaths(raw).join(", ") || undefined },
    status: isRefused(raw) ? "failed" : "done",
  }),
  // The tool "search" of the server "docs" gets the name mcp__docs__search and the title "search".
  // An error takes the place of the result as output.
  mcpToolCall: ({ server = "mcp", tool = "tool", arguments: input, result, error, status }) => ({
    ...{ name: `mcp__${server}__${tool}`, title: String(tool), input, detail: summarizeInput(input) },
    ...(error ? { output: outputText(fieldsOf(error).message ?? error) } : toolResult(result)),
    status: error || status === "failed" ? "failed" : "done",
  }),
  webSearch: ({ query }) => ({ title: "Search", detail: query ? String(query) : undefined, status: "done" }),
}

/** An item of Codex's as the chat shows it; a tool that is not completed is running. */
export function codexItem(raw: Fields, isCompleted: boolean): Item | undefined {
  const name = String(raw.type)
  // Only own keys count, or a type such as "toString" would find an inherited function.
  const read = Object.hasOwn(READERS, name) ? READERS[name]!(raw) : undefined
  if (!read) return undefined
  const id = raw.id ? String(raw.id) : newItemId("x")
  if ("kind" in read) return { ...(read as Item), id }
  // The order matters: a reader's name, title and status replace the defaults, and the id comes
  // last so that nothing replaces it.
  const tool = { kind: "tool", name, title: name, status: "done", ...read, id } as ToolItem
  return isCompleted ? tool : { ...tool, status: "running" }
}

/** A file that is moved has two. */
export const changedPaths = ({ changes }: Fields) =>
  recordsOf(changes).flatMap(({ path, kind }) => [path, fieldsOf(kind).move_path].flatMap((name) => textOf(name) ?? []))

export function commandLine(command: unknown): string {
  const line = Array.isArray(command) ? command.join(" ") : String(command ?? "")
  // The shell that a cage has in the place of the real one.
  return line.replace(`${OURS}/`, "")
}

const isRefused = ({ status }: Fields) => status === "failed" || status === "declined"

/**
 * Text is taken as it is. From a list only the parts with text are kept, one on each line.
 */
const joined = (parts: unknown) => textOf(parts) ?? listOf(parts).filter(textOf).join("\n")

/** The app's tools answer with pictures, too. */
function toolResult(result: unknown): Pick<ToolItem, "output" | "images"> {
  const { content } = fieldsOf(result)
  return Array.isArray(content) ? collectResult(content) : { output: outputText(result) }
}

function outputText(value: unknown): string | undefined {
  // Only these count as no output; 0 and false are still shown, as JSON.
  if (value === undefined || value === null || value === "") return undefined
  return truncateDetail(typeof value === "string" ? value : JSON.stringify(value))
}
