import { inTurn, isSettled } from "../../actions/in-turn"
import type { EditorProject } from "../../project/editor-project"

/**
 * A press that comes while an edit is still on its way to the picture is meant for what that brings, such as the new half
 * of a clip. It is answered once that is there, with all that the pointer did meanwhile.
 */
export function pressInTurn(project: EditorProject, answer: () => void): void {
  if (isSettled(project)) {
    answer()
    return
  }
  const missed: PointerEvent[] = []
  const waiting = new AbortController()
  for (const type of ["pointermove", "pointerup"] as const) {
    addEventListener(type, (event) => missed.push(event), { signal: waiting.signal })
  }
  void inTurn(() => {
    waiting.abort()
    answer()
    for (const event of missed) dispatchEvent(new PointerEvent(event.type, event))
  })(project)
}
