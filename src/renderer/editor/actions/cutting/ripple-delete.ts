import { counted } from "../../../../shared/numbers"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { planCloseGap, planCloseGaps } from "../../cuts/time/gaps"
import { planRippleDelete } from "../../cuts/time/ripple-delete"
import { isSwitchedOn } from "../../lanes/state/lane-state"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"
import { selectedClips } from "../selection/selected"
import { writeCuts } from "../write-cuts"
import { pickedOf } from "./picked"

/** Deletes the selected clips with the time that they cover, or closes the gap that is picked. */
export async function rippleDelete(project: EditorProject): Promise<void> {
  const timeline = project.timeline.view()
  if (!timeline) return
  if (pickedOf(project).gap()) return closeGap(project)
  const ctx = timeline.model()
  const clips = selectedClips(project.selection, ctx)
  if (clips.length === 0) {
    notify("Select a clip or a gap to ripple delete.")
    return
  }
  if (clips.some(({ locked }) => locked)) notify(LOCK_HINT, "error")
  const plan = planRippleDelete(ctx, clips)
  if (plan.error === undefined) project.selection.select(null)
  await writeCuts(project, plan, `Ripple delete ${counted(clips.length, "clip")}`)
}

/** Closes the gap that is picked; without one every stretch of time that no lane has a clip in. */
export async function closeGap(project: EditorProject): Promise<void> {
  const timeline = project.timeline.view()
  if (!timeline) return
  const picked = pickedOf(project)
  const gap = picked.gap()
  picked.setGap(null)
  const ctx = timeline.model()
  if (gap) {
    const isLocked = isSwitchedOn(project.view.tracks(), gap.lane, "locked")
    await writeCuts(project, planCloseGap(ctx, gap.lane, gap, isLocked), "Close gap")
  } else {
    await writeCuts(project, planCloseGaps(ctx), "Close gaps")
  }
}
