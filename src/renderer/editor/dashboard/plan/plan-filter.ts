import type { Label } from "../../../../shared/plan/labels"
import type { Plan, Stage } from "../../../../shared/plan/plan"

/** What a list of projects is narrowed to. Any one of the stages and any one of the labels will do; empty lets all through. */
export interface PlanFilter {
  stages: readonly Stage[]
  labels: readonly string[]
}

export const NO_FILTER: PlanFilter = { stages: [], labels: [] }

export const isFiltering = ({ stages, labels }: PlanFilter) => stages.length + labels.length > 0

export function filterByPlan<Row extends { plan?: Plan }>(rows: readonly Row[], { stages, labels }: PlanFilter): Row[] {
  return rows.filter(({ plan }) => {
    const isInStage = stages.length === 0 || (plan?.stage !== undefined && stages.includes(plan.stage))
    return isInStage && (labels.length === 0 || labels.some((label) => plan?.labels?.includes(label)))
  })
}

/** The filter without labels that the workspace doesn't have any more; the same object where it has them all. */
export function pruneFilter(filter: PlanFilter, known: readonly Label[]): PlanFilter {
  const labels = filter.labels.filter((name) => known.some((label) => label.name === name))
  return labels.length === filter.labels.length ? filter : { ...filter, labels }
}

/** What the button of a filter reads. */
export function filterSummary(noun: "Stage" | "Label", chosen: readonly string[]): string {
  if (chosen.length < 2) return chosen[0] ?? noun
  return `${chosen.length} ${noun.toLowerCase()}s`
}

export function toggled<Value>(chosen: readonly Value[], value: Value): Value[] {
  return chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value]
}
