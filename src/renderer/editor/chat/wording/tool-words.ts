import type { ToolItem, ToolWork } from "../../../../shared/chat/transcript"
import { counted } from "../../../../shared/numbers"
import { captureWords, ownWords } from "./own-tools"
import { programWords } from "./program-tools"
import { oneLine, type Phrase, projectPath, type ToolKind, type ToolWords } from "./words"

// Agent programs name their tools each in its own way; people read them all in one.

const known = new WeakMap<ToolItem, { dir?: string; words: ToolWords }>()

/** A call as people say it, with paths as they are within the open project. */
export function describeTool(item: ToolItem, dir?: string): ToolWords {
  const last = known.get(item)
  if (last && last.dir === dir) return last.words
  const { verbs, ...phrase } = phraseOf(item, dir)
  const words = { verb: verbs[item.status === "running" ? 0 : 1], ...phrase }
  // Calls never change, and a long chat is grouped anew with each word that comes.
  known.set(item, { dir, words })
  return words
}

function phraseOf(item: ToolItem, dir?: string): Phrase {
  const { name, input, detail, status } = item
  const [, server, tool] = /^mcp__(.+?)__([\s\S]+)$/.exec(name) ?? []
  if (!server || !tool) return workWords(item, dir) ?? programWords(item, dir) ?? titleWords(item, dir)
  const own =
    server === "pelmor"
      ? (tool === "capture" && captureWords(input, status === "done")) || ownWords(tool, input)
      : undefined
  if (own) return own
  const called = tool.replaceAll("_", " ")
  // A project's id says nothing to people, who know which one is open.
  const subject = detail && detail !== projectIdOf(input) ? oneLine(detail) : undefined
  return { verbs: [`Calling ${called}`, `Called ${called}`], kind: "other", subject }
}

const projectIdOf = (input: unknown) => (input as { projectId?: unknown } | null | undefined)?.projectId

/** The tools that do the same for another program. */
const SAME_WORK: Readonly<Record<ToolWork, string>> = {
  read: "Read",
  edit: "Edit",
  search: "Grep",
  execute: "Bash",
  fetch: "WebFetch",
}

/** A title alone may be a bare path or a command. */
function workWords(item: ToolItem, dir?: string): Phrase | undefined {
  const words = item.work && programWords({ ...item, name: SAME_WORK[item.work] }, dir)
  return words && { ...words, subject: words.subject ?? (item.input ? undefined : oneLine(item.title)) }
}

const WRITES = /^(edit|write|patch|create|delete|move|rename)\b/i
const KINDS: readonly [RegExp, ToolKind][] = [
  [/^(read|view|open)\b/i, "read"],
  [/^(run|exec|bash|shell|terminal)\b/i, "run"],
  [/^(search|grep|find|glob)\b/i, "search"],
]
const COMMAND_LINE = /\s--?\w|["'`|$<>;]/

/** Some programs send a title of their own making. */
function titleWords({ title: given, name, detail }: ToolItem, dir?: string): Phrase {
  const title = (given || name || "Tool").replace(/\s+/g, " ").trim()
  const writes = WRITES.test(title)
  const kind = writes ? "edit" : (KINDS.find(([words]) => words.test(title))?.[1] ?? "other")
  const verb = COMMAND_LINE.test(title) ? title : title.charAt(0).toUpperCase() + title.slice(1)
  const subject = detail && projectPath(detail, dir)
  return {
    verbs: [verb, verb],
    kind,
    subject: subject && !title.includes(subject) ? oneLine(subject) : undefined,
    ...(writes && { writes }),
  }
}

const COUNTED = {
  read: ["read", "file"],
  edit: ["edited", "file"],
  search: ["searched", "time"],
  run: ["ran", "command"],
  web: ["used the web", "time"],
  look: ["checked the project", "time"],
  other: ["used", "tool"],
} as const
type Counted = keyof typeof COUNTED

/** A run of calls in one line: "Read 2 files, searched 1 time". */
export function summarizeCalls(items: readonly ToolItem[], dir?: string): string {
  const counts = new Map<Counted, number>()
  for (const item of items) {
    const { kind } = describeTool(item, dir)
    const known = Object.hasOwn(COUNTED, kind) ? (kind as Counted) : "other"
    counts.set(known, (counts.get(known) ?? 0) + 1)
  }
  const parts = Array.from(counts, ([kind, count]) => {
    const [verb, unit] = COUNTED[kind]
    return `${verb} ${counted(count, unit)}`
  })
  const failed = items.filter(({ status }) => status === "failed").length
  const line = [...parts, ...(failed > 0 ? [`${failed} failed`] : [])].join(", ")
  return line.charAt(0).toUpperCase() + line.slice(1)
}
