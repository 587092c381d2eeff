// What can be pulled on in a graph: the value of a keyframe, and the curve that leads to the next one.

import type { SceneNode } from "../../../../../runtime/scene/node"
import { clamp, round } from "../../../../../shared/numbers"
import { dragHandle as draggedHandle, handlesOf, keyPoint, movedBy, type Point } from "../../../lanes/keyframes/curves"
import { planEasing, planKeyValue } from "../../../lanes/keyframes/param-edits"
import { bezierOf, bezierText } from "../../../ui/easing/easing-text"
import { dragOrClick } from "../../../ui/pointer-drag"
import type { EffectControls } from "../effect-controls"
import { pickKey } from "../lane/drag-keys"
import type { Row } from "../shown-clip"

/** What the pointer stands for in a graph, in the units of the source. */
export type Plot = (event: MouseEvent) => Point

/** Lifts and lowers a keyframe, which never moves it in time. `show` hears of the value beside the pointer. */
export function dragValue(
  panel: EffectControls,
  { param: { def } }: Row,
  press: PointerEvent,
  key: SceneNode,
  plot: Plot,
  show: (at?: PointerEvent, value?: number) => void,
): void {
  if (press.button !== 0) return
  press.preventDefault()
  pickKey(panel, key, press.shiftKey)
  const { project } = panel
  const clip = panel.shown()?.clip
  if (press.shiftKey || !clip || project.timeline.isLocked(clip)) return
  const { factor = 1, min = -Infinity, max = Infinity } = def
  const before = keyPoint(key).value
  const held = plot(press).value

  dragOrClick(press, () => {
    const gesture = project.edits.beginOn(clip)
    let value = before
    return {
      move(event) {
        const shown = clamp((before + plot(event).value - held) * factor, min, max)
        value = round(shown / factor, 4)
        gesture.change(value === before ? [] : planKeyValue(key, value))
        show(event, value)
      },
      drop() {
        show()
        if (value === before) gesture.cancel()
        else void gesture.commit("Set keyframe value")
      },
      cancel() {
        show()
        gesture.cancel()
      },
    }
  })
}

/** One of the two handles of the curve that leaves a keyframe. */
export interface Handle {
  key: SceneNode
  end: 0 | 1
}

/** Bends the curve from one keyframe to the next. */
export function dragHandle(
  panel: EffectControls,
  { param: { keys } }: Row,
  press: PointerEvent,
  { key, end }: Handle,
  plot: Plot,
): void {
  const clip = panel.shown()?.clip
  const next = keys[keys.indexOf(key) + 1]
  const bezier = bezierOf(key.props.easing)
  if (press.button !== 0 || !clip || !next || !bezier) return
  press.preventDefault()
  const [a, b] = [keyPoint(key), keyPoint(next)]
  const handle = handlesOf(a, b, bezier)[end]
  const held = plot(press)

  dragOrClick(press, () => {
    const gesture = panel.project.edits.beginOn(clip)
    let easing = bezierText(bezier)
    return {
      move(event) {
        easing = bezierText(draggedHandle(a, b, bezier, end, movedBy(handle, held, plot(event))))
        gesture.change(planEasing([key], easing))
      },
      drop() {
        if (easing === bezierText(bezier)) gesture.cancel()
        else void gesture.commit("Edit keyframe easing")
      },
      cancel: gesture.cancel,
    }
  })
}
