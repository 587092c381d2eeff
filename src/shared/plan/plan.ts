import { invalidInput } from "../failure"
import { isRecord } from "../is-record"
import { findLabel, type Label } from "./labels"
import { validPublishAt } from "./publish-date"

// Where a project is on its way to being posted. The plan lives in the project's package.json, where people and agents
// write it by hand too: reading leaves out what it does not understand, changing refuses it with a sentence.

export const STAGES = [
  "idea",
  "researched",
  "scripted",
  "recorded",
  "editing",
  "review",
  "ready",
  "scheduled",
  "published",
] as const
export type Stage = (typeof STAGES)[number]

export const STAGE_LABELS: Record<Stage, string> = {
  idea: "Idea",
  researched: "Researched",
  scripted: "Scripted",
  recorded: "Recorded",
  editing: "Editing",
  review: "In review",
  ready: "Ready",
  scheduled: "Scheduled",
  published: "Published",
}

export interface Plan {
  stage?: Stage
  publishAt?: string
  labels?: string[]
}

/** The order in which a plan is written, whoever writes it. */
export const PLAN_KEYS = ["stage", "publishAt", "labels"] as const

/** A field left out stays; null, or an empty text for the first two, clears it. */
export type PlanPatch = { [Key in keyof Plan]?: Plan[Key] | "" | null }

export function readPlan(raw: unknown): Plan | undefined {
  if (!isRecord(raw)) return undefined
  const plan: Plan = {}
  if (isStage(raw.stage)) plan.stage = raw.stage
  if (validPublishAt(raw.publishAt)) plan.publishAt = raw.publishAt
  const names = Array.isArray(raw.labels) ? raw.labels.filter((name) => typeof name === "string") : []
  const labels = [...new Set(names.map((name) => name.trim()).filter(Boolean))]
  if (labels.length > 0) plan.labels = labels
  return Object.keys(plan).length > 0 ? plan : undefined
}

export function applyPlanPatch(plan: Plan | undefined, patch: PlanPatch, labels: readonly Label[]): Plan {
  if (!isRecord(patch)) throw invalidInput("Pass plan as an object with stage, publishAt or labels.")
  const unknown = Object.keys(patch).filter((key) => !(PLAN_KEYS as readonly string[]).includes(key))
  if (unknown.length > 0) {
    const named = unknown.map((key) => `"${key}"`).join(", ")
    throw invalidInput(`A plan has stage, publishAt and labels; ${named} is not one of them.`)
  }
  const next: Plan = {
    stage: patch.stage === undefined ? plan?.stage : checkStage(patch.stage),
    publishAt: patch.publishAt === undefined ? plan?.publishAt : checkPublishAt(patch.publishAt),
    labels: patch.labels === undefined ? plan?.labels : checkLabels(patch.labels, labels, plan?.labels ?? []),
  }
  for (const key of PLAN_KEYS) if (next[key] === undefined) delete next[key]
  return next
}

function checkStage(value: unknown): Stage | undefined {
  if (value === null || value === "") return undefined
  if (isStage(value)) return value
  throw invalidInput(`"${value}" is not a stage; use one of ${STAGES.join(", ")}.`)
}

function checkPublishAt(value: unknown): string | undefined {
  if (value === null || value === "") return undefined
  if (validPublishAt(value)) return value
  throw invalidInput(
    `"${value}" is not a publish date; pass a date such as 2026-11-12, or a date and time with its offset such as 2026-11-12T18:00:00+05:30.`,
  )
}

/** A label that the project carries already may stay, though its workspace has none of that name. */
function checkLabels(value: unknown, labels: readonly Label[], carried: readonly string[]): string[] | undefined {
  if (value === null) return undefined
  if (!Array.isArray(value)) throw invalidInput("Pass labels as a list of label names.")
  const names = value.map((entry) => {
    const given = String(entry ?? "").trim()
    const name = findLabel(labels, given)?.name ?? carried.find((own) => own.toLowerCase() === given.toLowerCase())
    if (name) return name
    throw invalidInput(
      labels.length > 0
        ? `This workspace has no label "${given}"; use one of ${labels.map((label) => label.name).join(", ")}, or add it to the workspace first.`
        : `This workspace has no labels yet; add "${given}" to the workspace first.`,
    )
  })
  return names.length > 0 ? [...new Set(names)] : undefined
}

function isStage(value: unknown): value is Stage {
  return (STAGES as readonly unknown[]).includes(value)
}
