import { invalidInput } from "../failure"
import { beginningOf } from "../text/beginning"

// A workspace names the labels that its projects' plans may carry. Names are compared without regard to case.

export const LABEL_COLORS = ["gray", "red", "orange", "yellow", "green", "teal", "blue", "purple", "pink"] as const
export type LabelColor = (typeof LABEL_COLORS)[number]

/** A chip's text and dot, drawn on a tint of the same hue. */
export const LABEL_HEX: Record<LabelColor, string> = {
  gray: "#a0a0a0",
  red: "#f47067",
  orange: "#f69d50",
  yellow: "#e0c050",
  green: "#6bc46d",
  teal: "#4ec9b0",
  blue: "#6cb6ff",
  purple: "#c49cfa",
  pink: "#f38fc4",
}

export const LABEL_NAME_MAX = 32
const LABELS_MAX = 24

export interface Label {
  name: string
  color: LabelColor
}

/** One entry of a whole new label list; `from` names the label that it renames. */
export interface LabelEntry {
  name: string
  color?: LabelColor
  from?: string | null
}

export interface LabelChange {
  labels: Label[]
  /** From the old name, in lower case, to the new one. */
  renamed: Map<string, string>
  /** In lower case. */
  removed: Set<string>
}

/** Reads a list that a person may have edited: what cannot be used drops out. */
export function readLabels(raw: unknown): Label[] {
  const labels: Label[] = []
  for (const entry of Array.isArray(raw) ? raw : []) {
    const name = beginningOf(oneLine(entry?.name), LABEL_NAME_MAX).trimEnd()
    if (!name || findLabel(labels, name)) continue
    labels.push({ name, color: isColor(entry.color) ? entry.color : "gray" })
  }
  return labels
}

export function findLabel(labels: readonly Label[], name: string): Label | undefined {
  return labels.find((label) => label.name.toLowerCase() === name.toLowerCase())
}

function cleanLabelName(value: unknown): string {
  const name = oneLine(value)
  if (!name) throw invalidInput("A label needs a name; pass one.")
  if (name.length > LABEL_NAME_MAX) {
    throw invalidInput(`"${name}" is ${name.length} characters; keep a label's name to ${LABEL_NAME_MAX}.`)
  }
  return name
}

function checkColor(value: unknown): LabelColor {
  if (isColor(value)) return value
  throw invalidInput(`"${value}" is not a label colour; use one of ${LABEL_COLORS.join(", ")}.`)
}

/** The first colour that no label has yet; gray is left to those who choose it. */
export function nextColor(labels: readonly Label[]): LabelColor {
  const colors = LABEL_COLORS.slice(1)
  const free = colors.find((color) => !labels.some((label) => label.color === color))
  return free ?? colors[labels.length % colors.length]!
}

/** What a whole new label list makes of the old one, for the projects that carry its labels. */
export function planLabels(old: readonly Label[], entries: readonly LabelEntry[]): LabelChange {
  if (!Array.isArray(entries)) throw invalidInput("Pass labels as a list of { name, color }.")
  if (entries.length > LABELS_MAX) {
    throw invalidInput(`That is ${entries.length} labels; a workspace keeps at most ${LABELS_MAX}. Merge some first.`)
  }
  const labels: Label[] = []
  const renamed = new Map<string, string>()
  for (const entry of entries as LabelEntry[]) {
    const name = cleanLabelName(entry?.name)
    if (findLabel(labels, name)) throw invalidInput(`"${name}" is in the list twice; label names must differ.`)
    const before = findLabel(old, String(entry.from ?? name))
    if (entry.from != null && !before) {
      throw invalidInput(
        `There is no label "${entry.from}" to rename; drop from, or pass the name of one this workspace has.`,
      )
    }
    const color = entry.color == null ? (before?.color ?? nextColor([...old, ...labels])) : checkColor(entry.color)
    if (before && before.name !== name) renamed.set(before.name.toLowerCase(), name)
    labels.push({ name, color })
  }
  const gone = old.filter(({ name }) => !findLabel(labels, name) && !renamed.has(name.toLowerCase()))
  return { labels, renamed, removed: new Set(gone.map(({ name }) => name.toLowerCase())) }
}

/** A project's labels after that change. */
export function relabel(names: readonly string[], { renamed, removed }: LabelChange): string[] {
  const kept = names.filter((name) => !removed.has(name.toLowerCase()))
  return [...new Set(kept.map((name) => renamed.get(name.toLowerCase()) ?? name))]
}

function isColor(value: unknown): value is LabelColor {
  return (LABEL_COLORS as readonly unknown[]).includes(value)
}

function oneLine(value: unknown): string {
  return String(value ?? "")
    .replace(/\s+/g, " ")
    .trim()
}
