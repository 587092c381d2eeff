import { inTurn, isSettled } from "../../actions/in-turn"
import { catchUp, track } from "../../ui/pointer-drag"
import type { Timeline } from "../timeline"

/**
 * A press that comes while an edit is still on its way to the picture is meant for what that brings, such as the new half
 * of a clip. It is answered once that is there, with all that the pointer did meanwhile, unless Escape took it back.
 */
export function pressInTurn({ project, lanes }: Timeline, press: () => void): void {
  const answer = () => {
    // The last drag may still hold the clips of the scene before it.
    lanes.releaseLanes()
    press()
  }
  if (isSettled(project.edits)) {
    answer()
    return
  }
  const missed: PointerEvent[] = []
  const miss = (event: PointerEvent) => void missed.push(event)
  let isTakenBack = false
  const endWait = track(miss, miss, () => {
    isTakenBack = true
  })
  void inTurn(() => {
    endWait()
    if (isTakenBack) return
    catchUp(answer, missed)
  })(project)
}
