import { isRecord } from "../../../../shared/is-record"
import { beginningOf } from "../../../../shared/text/beginning"
import type { IconName } from "../../ui/icon"

// What the wording of all tools is made of.

export type ToolKind = "read" | "edit" | "search" | "run" | "web" | "look" | "media" | "plan" | "agent" | "other"

export const KIND_ICON: Readonly<Record<ToolKind, IconName>> = {
  read: "file",
  edit: "edit",
  search: "search",
  run: "terminal",
  web: "globe",
  look: "eye",
  media: "media",
  plan: "list",
  agent: "sparkle",
  other: "tool",
}

/** A tool call as people say it: "Edited scenes/intro.tsx". */
export interface ToolWords {
  kind: ToolKind
  verb: string
  /** What it was done to. */
  subject?: string
  /** A file that it read or changed, relative to the project's folder. */
  file?: string
  /** An element or scene that it named. */
  element?: string
  /** It changed the project, or files on disk. */
  writes?: boolean
}

/** What a call was done to, with the element in it as people know it. */
export function subjectOf({ subject, element }: ToolWords, nameOf: (id: string) => string): string | undefined {
  if (!element || (subject !== element && !subject?.startsWith(`${element} `))) return subject
  const rest = subject.slice(element.length)
  // A name may run from right to left, and what follows it is no part of that.
  return rest ? `\u2068${nameOf(element)}\u2069${rest}` : nameOf(element)
}

export type Verbs = readonly [running: string, done: string]

/** The words of a call before it is known whether it still runs. */
export interface Phrase extends Omit<ToolWords, "verb"> {
  verbs: Verbs
}

/** A field of a call's input, if it says anything. */
export function textIn(input: unknown, ...fields: readonly string[]): string | undefined {
  if (!isRecord(input)) return undefined
  for (const field of fields) {
    const value = input[field]
    if (typeof value === "string" && value.trim()) return value.trim()
  }
  return undefined
}

const LINE_MAX = 120

export function oneLine(text: string): string {
  const line = text.replace(/\s+/g, " ").trim()
  return line.length > LINE_MAX ? `${beginningOf(line, LINE_MAX - 1)}…` : line
}

/** A path as the person knows it: from the project's folder, when it lies in there. */
export function projectPath(path: string, dir?: string): string {
  const slashed = path.replaceAll("\\", "/")
  const folder = dir && `${dir.replaceAll("\\", "/").replace(/\/+$/, "")}/`
  return folder && slashed.startsWith(folder) ? slashed.slice(folder.length) : slashed
}
