import type { WorkspaceFacts } from "./workspace-facts"

// How both briefs lay out what they hand on.

/** The skill that the interview about a workspace follows. */
export const SETUP_SKILL = "pelmor-workspace-setup"

export const list = (items: readonly string[]): string =>
  items.length > 0 ? items.map((item) => `- ${item}`).join("\n") : "none"

/** A file's text between marks, so that it reads as a text and not as a part of the brief. */
export const fenced = (file: string, text: string): string => `<${file}>\n${text.trim() || "(empty)"}\n</${file}>`

export const accountLines = (accounts: WorkspaceFacts["accounts"]): string =>
  list(accounts.map(({ platform, url }) => `${platform}: ${url}`))

export const mentioned = (lines: readonly string[]): string[] =>
  lines.length > 0 ? [`What workspace.md and research.md mention, resolved:\n${list(lines)}`] : []
