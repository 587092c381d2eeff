import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { keyTime, type MovedKey, planKeyLanding } from "../../lanes/keyframes/key-edits"
import { type KeyRoom, keysMoved } from "../../lanes/keyframes/param-edits"
import type { EditorProject } from "../../project/editor-project"
import { type Drag, dragOrClick } from "../../ui/pointer-drag"

interface KeyDrag {
  clip: SceneNode
  /** All that move together, once the press has become a drag. */
  keys(): readonly SceneNode[]
  /** What a pixel sideways is on the clock of the clip's keyframes. */
  secondsPerPx(): number
  room?: KeyRoom
  /** What the drag gives the keyframes besides another time. */
  valueAt?(event: PointerEvent): unknown
  /** Runs when the drag begins; gives what runs at its end. */
  hold?(): () => void
  click?(): void
}

/** Moves keyframes of a clip in time, wherever they show. */
export function dragKeys({ edits, picture }: EditorProject, press: PointerEvent, drag: KeyDrag): void {
  const { valueAt } = drag
  const begin = (): Drag => {
    const held = drag.keys().map((key) => ({ key, from: keyTime(key) }))
    const secondsPerPx = drag.secondsPerPx()
    const gesture = edits.beginOn(drag.clip)
    const letGo = drag.hold?.()
    let moved: readonly MovedKey[] = []
    return {
      move(event) {
        const by = (event.clientX - press.clientX) * secondsPerPx
        const value = valueAt?.(event)
        moved = keysMoved(held, by, picture.fps(), drag.room).map((key) => ({ ...key, value }))
        gesture.change(planKeyLanding(moved, picture.fps()))
      },
      drop() {
        letGo?.()
        const isElsewhere = moved.some(({ time }, i) => round(time) !== round(held[i]!.from))
        if (valueAt || isElsewhere) void gesture.commit(held.length > 1 ? "Move keyframes" : "Move keyframe")
        else gesture.cancel()
      },
      cancel() {
        letGo?.()
        gesture.cancel()
      },
    }
  }
  dragOrClick(press, begin, drag.click, valueAt ? "any" : "x")
}
