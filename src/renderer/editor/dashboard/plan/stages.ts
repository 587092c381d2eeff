import { STAGE_LABELS, STAGES, type Stage } from "../../../../shared/plan/plan"
import type { SelectOption } from "../../ui/menu/select"

/** Grey for an idea, warmer while the video is made, and green once it is out. */
export const STAGE_HEX: Record<Stage, string> = {
  idea: "#9d9d9d",
  researched: "#6cb6ff",
  scripted: "#539bf5",
  recorded: "#c49cfa",
  editing: "#f69d50",
  review: "#e0c050",
  ready: "#4ec9b0",
  scheduled: "#39c5cf",
  published: "#6bc46d",
}

export const STAGE_OPTIONS: readonly SelectOption<Stage>[] = STAGES.map((value) => ({
  value,
  label: STAGE_LABELS[value],
}))
