import { dirname } from "node:path"
import { collectResult, summarizeInput, truncateDetail } from "../../../../shared/chat/tool-text"
import type { ToolItem, ToolStatus, ToolWork } from "../../../../shared/chat/transcript"
import type { Reach } from "../../folder-rule/gate"
import { shellReaches } from "../../folder-rule/shell-reaches"
import { type Fields, fieldsOf, listOf, recordsOf, textOf } from "../../lenient"

// Tool calls as the Agent Client Protocol tells them: what a chat shows of them, what they run and what they reach.

const PATH_FIELDS = [
  ...["path", "file_path", "filePath", "filepath", "absolute_path", "dir_path", "directory", "notebook_path"],
]
const PATH_LISTS = ["paths", "absolute_paths", "filePaths"]

/** A call's item after an update, which may tell only what is new. */
export function acpToolItem(update: Fields, old?: ToolItem): ToolItem {
  const result = collectResult(recordsOf(update.content).map(contentPart))
  const title = textOf(update.title) ?? old?.title ?? textOf(update.kind) ?? "tool"
  const [, own] = OWN_TOOL.exec(title) ?? OWN_TOOL.exec(String(update.toolCallId)) ?? []
  const work = WORKS.find((work) => work === update.kind) ?? old?.work
  const input = update.rawInput ?? old?.input ?? toldInput(update)
  const output = result.output ?? rawOutput(update.rawOutput) ?? old?.output
  const images = result.images ?? old?.images
  return {
    id: old?.id ?? String(update.toolCallId),
    kind: "tool",
    name: own ? `mcp__pelmor__${own}` : title,
    title,
    ...(work && { work }),
    input,
    detail: summarizeInput(input),
    ...(output && { output }),
    ...(images && { images }),
    status: STATUSES[String(update.status)] ?? old?.status ?? "running",
  }
}

const WORKS: readonly ToolWork[] = ["read", "edit", "search", "execute", "fetch"]

/** OpenCode names one of the app's tools in its title, Gemini CLI in its id. */
const OWN_TOOL = /^(?:mcp_)?pelmor_(.+?)(?:__|$)/

/** Gemini CLI keeps the input to itself, but says what it is about. */
function toldInput(call: Fields): object | undefined {
  const [{ path } = {}] = recordsOf(call.locations)
  const command = acpCommand(call)?.line
  if (command || path) return command ? { command } : { path }
  // "capture(projectId: demo, id: main)"
  const [, list] = /^\w+\((.+)\)$/s.exec(textOf(call.title) ?? "") ?? []
  const fields = list?.matchAll(/(\w+): (.+?)(?=, \w+: |$)/gs)
  return fields && Object.fromEntries(Array.from(fields, ([, name, value]) => [name, value]))
}

const STATUSES: Record<string, ToolStatus> = { completed: "done", failed: "failed" }

function contentPart({ type, path, newText, content }: Fields): Fields {
  if (type === "diff") return { type: "text", text: `${path}\n${newText}` }
  const part = fieldsOf(content)
  return part.type === "image" ? part : { type: "text", text: part.text }
}

function rawOutput(raw: unknown): string | undefined {
  if (raw === undefined || raw === null) return undefined
  return truncateDetail(typeof raw === "string" ? raw : JSON.stringify(raw)) || undefined
}

/** What a request to run a command would run, and where. */
export function acpCommand({ rawInput, kind, title }: Fields): { line: string; dir?: string } | undefined {
  const { command, cmd } = fieldsOf(rawInput)
  const given = Array.isArray(command) ? command.join(" ") : textOf(command ?? cmd)
  if (given) return { line: given }
  const named = textOf(title)?.trim()
  if (kind !== "execute" || !named) return undefined
  const parts = /^(.*?) \[(?:in (?<dir>[^\]]+)|current working directory [^\]]+)\](?: \(.*\))?$/s.exec(named)
  return { line: parts?.[1] ?? named, dir: parts?.groups?.dir }
}

/** Gemini CLI asks so about a file that a message links to. */
const LINKED_FILE = /^Allow access to absolute path: (.+)$/s

/** What a tool call reaches. */
export function acpReaches(call: Fields): Reach[] {
  const access = /edit|delete|move|write/.test(String(call.kind)) ? "write" : "read"
  const input = fieldsOf(call.rawInput)
  const paths = [
    ...recordsOf(call.locations).map(({ path }) => path),
    ...PATH_FIELDS.map((field) => input[field]),
    ...PATH_LISTS.flatMap((field) => listOf(input[field])),
    LINKED_FILE.exec(textOf(call.title) ?? "")?.[1],
  ].flatMap((path) => textOf(path) ?? [])
  const { line = "", dir } = acpCommand(call) ?? {}
  const inCommand = shellReaches(line)
  // A file is often named together with the folder that holds it.
  const all = [...paths, ...inCommand.map(({ path }) => path)]
  const named = paths.filter((path) => !all.some((other) => other !== path && dirname(other) === path))
  return [
    ...named.map((path): Reach => ({ path, access })),
    ...inCommand,
    ...(dir ? [{ path: dir, access: "read" } as const] : []),
  ]
}
