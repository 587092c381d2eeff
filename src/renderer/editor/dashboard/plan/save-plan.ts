import type { Label } from "../../../../shared/plan/labels"
import { type Plan, type PlanPatch, STAGE_LABELS, STAGES } from "../../../../shared/plan/plan"
import { scheduleLabel } from "../../../../shared/publish/schedule"
import { bridge } from "../../../host/bridge"
import type { MenuEntry } from "../../ui/menu/entries"
import { attempt, notify } from "../../ui/toast"
import { toggled } from "./plan-filter"

interface Planned {
  id: string
  available: boolean
  plan?: Plan
}

const REFUSED = "Could not change the plan"

/** Changes what the patch names; the list is then read anew. Tells whether it was accepted. */
export const savePlan = (project: string, patch: Omit<PlanPatch, "publishAt">): Promise<boolean> =>
  attempt(() => bridge.invoke("project:set-plan", project, patch), REFUSED)

/** Moves a project to another date, or one of its videos: what waits on YouTube for it moves along, or nothing does. */
export const moveDate = (project: string, publishAt: string | null, scene?: string): Promise<boolean> =>
  attempt(async () => {
    for (const { title, publishAt: at = "" } of await bridge.invoke("publish:move-date", project, publishAt, scene)) {
      notify(`"${title}" now goes public on YouTube on ${scheduleLabel(Date.parse(at))}.`)
    }
  }, REFUSED)

/** Labels that the workspace doesn't have any more stay with the project. */
export function toggleLabel({ id, plan }: Pick<Planned, "id" | "plan">, name: string): Promise<boolean> {
  return savePlan(id, { labels: toggled(plan?.labels ?? [], name) })
}

/** The part of a project's menu that plans it. */
export function planEntries(
  project: Planned,
  labels: readonly Label[],
  open: { plan: () => void; labels: () => void },
): MenuEntry[] {
  const { id, available, plan } = project
  const disabled = !available
  const stage = (stage: (typeof STAGES)[number] | undefined, label: string): MenuEntry => ({
    label,
    checked: plan?.stage === stage,
    run: () => void savePlan(id, { stage: stage ?? null }),
  })
  return [
    {
      label: "Stage",
      disabled,
      items: [
        ...STAGES.map((name) => stage(name, STAGE_LABELS[name])),
        { separator: true },
        stage(undefined, "No Stage"),
      ],
    },
    {
      label: "Labels",
      disabled,
      items: [
        ...labelEntries(labels, plan?.labels ?? [], (name) => void toggleLabel(project, name)),
        { separator: true },
        { label: "Edit Labels…", run: open.labels },
      ],
    },
    { label: "Edit Plan…", disabled, run: open.plan },
  ]
}

/** A row for each label of a workspace, for a menu that chooses among them. */
export function labelEntries(
  labels: readonly Label[],
  chosen: readonly string[],
  toggle: (name: string) => void,
): MenuEntry[] {
  if (labels.length === 0) return [{ label: "No labels yet", disabled: true }]
  return labels.map(({ name }) => ({ label: name, checked: chosen.includes(name), run: () => toggle(name) }))
}
