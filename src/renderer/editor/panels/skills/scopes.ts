import type { BrokenSkill, SkillEntry } from "../../../../main/skills/catalog"

export type { BrokenSkill }

// Skills lie in five places, and these are their names. The app's own are for agents alone.

export type Scope = SkillEntry["scope"]

/** Where a skill can be that a person makes. */
export const OWN_SCOPES = ["workspace", "global", "project"] as const
export type OwnScope = (typeof OWN_SCOPES)[number]

export type SkillRow = Omit<SkillEntry, "dir" | "bundled">

const TITLES = { project: "This Project", workspace: "This Workspace", global: "Shared", library: "Library" }
const SHOWN = Object.keys(TITLES) as (keyof typeof TITLES)[]

interface Group {
  scope: Scope
  title: string
  rows: SkillRow[]
}

/** The workspace is called by its own name. */
export const scopeTitle = (scope: Exclude<Scope, "builtin">, workspace = "") =>
  (scope === "workspace" && workspace.trim()) || TITLES[scope]

/** The skills that people see, the nearest first. */
export function groups(rows: readonly SkillRow[], workspace?: string): Group[] {
  return SHOWN.map((scope) => ({
    scope,
    title: scopeTitle(scope, workspace),
    rows: rows.filter((row) => row.scope === scope),
  }))
}

/** Whom a skill is for, in a sentence. */
export function scopePhrase(scope: Scope, workspace = ""): string {
  return {
    project: "this project only",
    workspace: `${workspace.trim() || "this workspace"} only`,
    global: "every workspace",
    library: "installed from the library",
    builtin: "built into Pelmor",
  }[scope]
}

/** Which skill of the same name one hides. A project that somebody sent may have brought it. */
export function hiddenBy({ shadows }: Pick<SkillRow, "shadows">, workspace?: string): string | undefined {
  if (!shadows) return undefined
  return `Counts in place of ${shadows === "builtin" ? "Pelmor's own" : `the one in ${scopeTitle(shadows, workspace)}`}`
}

/** What the app replaces is not for people to write in. */
export const isReadOnly = (scope: Scope) => scope === "builtin" || scope === "library"
