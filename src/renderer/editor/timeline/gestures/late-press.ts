import { inTurn, isSettled } from "../../actions/in-turn"
import type { EditorProject } from "../../project/editor-project"
import { track } from "../../ui/pointer-drag"

/**
 * A press that comes while an edit is still on its way to the picture is meant for what that brings, such as the new half
 * of a clip. It is answered once that is there, with all that the pointer did meanwhile, unless Escape took it back.
 */
export function pressInTurn(project: EditorProject, answer: () => void): void {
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
    answer()
    for (const event of missed) dispatchEvent(new PointerEvent(event.type, event))
  })(project)
}
