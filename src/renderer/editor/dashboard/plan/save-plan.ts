import type { Label } from "../../../../shared/plan/labels"
import { type Plan, type PlanPatch, STAGE_LABELS, STAGES } from "../../../../shared/plan/plan"
import { heldVideo, publishInstant, scheduleLabel } from "../../../../shared/publish/schedule"
import { bridge } from "../../../host/bridge"
import type { MenuEntry } from "../../ui/menu/entries"
import { attempt, errText, notify } from "../../ui/toast"
import { toggled } from "./plan-filter"

interface Planned {
  id: string
  available: boolean
  plan?: Plan
}

/** Changes what the patch names; the list is then read anew. Tells whether it was accepted. */
export async function savePlan(project: string, patch: PlanPatch): Promise<boolean> {
  const isSaved = await attempt(() => bridge.invoke("project:set-plan", project, patch), "Could not change the plan")
  if (isSaved && "publishAt" in patch) void moveWaitingVideos(project)
  return isSaved
}

/**
 * What waits on YouTube for the project's date moves with it, or the list would tell another day than the channel. Other
 * videos of the project have dates of their own.
 */
async function moveWaitingVideos(project: string): Promise<void> {
  const records = await bridge.invoke("publish:records", project).catch(() => [])
  for (const video of records.filter((record) => heldVideo([record]))) {
    const goesPublic = (at = "") => `goes public on YouTube on ${scheduleLabel(Date.parse(at))}`
    try {
      const { plan, publishTime } = await bridge.invoke("publish:schedule", project, video.sceneId)
      if (publishInstant(plan.publishAt, publishTime) === Date.parse(video.publishAt!)) continue
      const { publishAt } = await bridge.invoke("publish:reschedule", project, video.postId)
      notify(`"${video.title}" now ${goesPublic(publishAt)}.`)
    } catch (error) {
      notify(`"${video.title}" still ${goesPublic(video.publishAt)}. ${errText(error)}`, "error")
    }
  }
}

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
