import { writeCuts } from "../../actions/write-cuts"
import type { Plan } from "../../cuts/plan/plan"
import { track } from "../../ui/pointer-drag"
import type { LaneHold } from "../state/scene-lanes"
import type { Timeline } from "../timeline"
import { editsInSight } from "./in-sight"

/** Smaller moves are still a click. */
const SLACK_PX = 3

export interface PlanDrag {
  /** Names the step of history. */
  label: string
  /** What it comes to with the pointer so many seconds away from the press. */
  plan(seconds: number, event: PointerEvent): Plan
  /** The lines beside the pointer. */
  describe(plan: Plan): string[]
  /** The press did not move. */
  click?(event: PointerEvent): void
  /** The pointer was let go. */
  end?(): void
  /** What it came to is on show, or was taken back. */
  done?(): void
}

/** A drag that a planner decides: each step shows its plan in place of the one before, and the last one is written. */
export function dragPlan(timeline: Timeline, press: PointerEvent, drag: PlanDrag): void {
  const { project } = timeline
  const gesture = project.begin()
  const inSight = editsInSight(timeline)
  let hold: LaneHold | undefined
  let plan: Plan | undefined
  timeline.setHover(null)

  function clear(): void {
    timeline.setSnapLine(null)
    timeline.setReadout(null)
    drag.end?.()
  }

  function cancel(): void {
    gesture.cancel()
    hold?.release()
    drag.done?.()
  }

  async function drop(event: PointerEvent): Promise<void> {
    clear()
    if (!plan) drag.click?.(event)
    const isWorth = plan && (plan.error || plan.edits.length > 0 || plan.cuts?.length)
    if (!plan || !isWorth) {
      cancel()
      return
    }
    await hold?.releaseWith(gesture.endWith(writeCuts(project, plan, drag.label)))
    drag.done?.()
  }

  track(
    (event) => {
      const dx = event.clientX - press.clientX
      if (!plan && Math.abs(dx) < SLACK_PX) return
      hold ??= timeline.holdLanes()
      plan = drag.plan(dx / timeline.zoom(), event)
      // What follows a trim can come in from beyond the edge of the view.
      timeline.setReach(Math.abs(plan.delta))
      gesture.change(inSight(plan.edits, plan.delta))
      timeline.setReadout({
        x: event.clientX,
        y: event.clientY,
        lines: drag.describe(plan),
        error: plan.error,
      })
    },
    (event) => void drop(event),
    () => {
      clear()
      cancel()
    },
  )
}
