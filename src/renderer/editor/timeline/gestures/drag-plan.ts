import { writeCuts } from "../../actions/write-cuts"
import type { Plan } from "../../cuts/plan/plan"
import { type Drag, dragOrClick } from "../../ui/pointer-drag"
import type { Timeline } from "../timeline"
import { editsInSight } from "./in-sight"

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
  timeline.marks.setHover(null)
  dragOrClick(press, () => beginPlan(timeline, press, drag), drag.click, "x")
}

function beginPlan(timeline: Timeline, press: PointerEvent, drag: PlanDrag): Drag {
  const { project } = timeline
  const gesture = project.edits.begin()
  const inSight = editsInSight(timeline)
  const hold = timeline.lanes.holdLanes()
  let plan: Plan | undefined

  function clear(): void {
    timeline.marks.setSnapLine(null)
    timeline.marks.setReadout(null)
    drag.end?.()
  }

  function takeBack(): void {
    gesture.cancel()
    hold.release()
    drag.done?.()
  }

  return {
    move(event) {
      plan = drag.plan((event.clientX - press.clientX) / timeline.viewport.zoom(), event)
      // What follows a trim can come in from beyond the edge of the view.
      timeline.lanes.setReach(Math.abs(plan.delta))
      gesture.change(inSight(plan.edits, plan.delta))
      timeline.marks.setReadout({
        x: event.clientX,
        y: event.clientY,
        lines: drag.describe(plan),
        error: plan.error,
      })
    },
    async drop() {
      clear()
      const isWorth = plan && (plan.error || plan.edits.length > 0 || plan.cuts?.length)
      if (!plan || !isWorth) {
        takeBack()
        return
      }
      await hold.releaseWith(gesture.endWith(writeCuts(project, plan, drag.label)))
      drag.done?.()
    },
    cancel() {
      clear()
      takeBack()
    },
  }
}
