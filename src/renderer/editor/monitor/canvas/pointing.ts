/*
 * Turns presses, moves, double clicks and the wheel over the picture into gestures, one drag at a
 * time. A press asks the gestures for a drag and holds it in `running`; moves feed it, and a
 * release, a leave, Escape or cleanup ends it through `end`, which also clears the guides and the
 * band. With no drag on, the last known place of the pointer decides the cursor.
 */
import { createEffect, createSignal, on, onCleanup, untrack } from "solid-js"
import { takeEscape } from "../../ui/escape"
import { CLICK_PX } from "../../ui/pointer-drag"
import { wheelZoom } from "../../ui/wheel-zoom"
import type { Drag, Pointer } from "../gestures/drag"
import { hover, pressed, toolInHand } from "../gestures/press"
import type { Typing } from "../typing/typing"
import { chainOf, deeper } from "./picking"
import type { ProgramMonitor } from "./program-monitor"

interface Running {
  drag: Drag
  press: Pointer
  hasMoved: boolean
  stopListening(): void
}

/** Hands what the pointer does on the picture to the gestures. */
export function createPointing(monitor: ProgramMonitor, typing: Typing) {
  const { project, view } = monitor
  const [cursor, setCursor] = createSignal("default")
  let running: Running | undefined
  let last: Pointer | undefined

  function press(event: PointerEvent): void {
    typing.finish()
    // Another button pressed during a drag starts no second one.
    if (running) return
    const at = pointerOf(event)
    const drag = pressed(monitor, at, event.button)
    if (!drag) return
    monitor.setHovered(undefined)
    running = { drag, press: at, hasMoved: false, stopListening: takeEscape(cancel) }
    if (drag.cursor) setCursor(drag.cursor)
  }

  function move(event: PointerEvent): void {
    last = pointerOf(event)
    if (!running) {
      setCursor(hover(monitor, last))
      return
    }
    const { drag, press } = running
    // Stays true once it is true: a drag brought back to within CLICK_PX of its press is still
    // dropped as moved, not as a click.
    running.hasMoved ||= drag.isImmediate || Math.hypot(last.x - press.x, last.y - press.y) >= CLICK_PX
    if (running.hasMoved) drag.move(last)
  }

  function end(finish: (running: Running) => void): void {
    if (!running) return
    const ended = running
    // Emptied before `finish` runs, so that a second end coming in meanwhile finds nothing to drop
    // or cancel.
    running = undefined
    ended.stopListening()
    monitor.setGuides(undefined)
    monitor.setBand(undefined)
    finish(ended)
    setCursor(hover(monitor, last))
  }

  const cancel = () => end(({ drag }) => drag.cancel())
  const drop = (at: Pointer) => end(({ drag, hasMoved }) => drag.drop(hasMoved, at))

  function leave(event: PointerEvent): void {
    last = undefined
    if (running) drop(pointerOf(event))
    else setCursor(hover(monitor, undefined))
  }

  /** Goes one level deeper into a group, and at its end types in a text. */
  function open(event: MouseEvent): void {
    const leaf = toolInHand(monitor) === "move" ? monitor.drawn().at({ x: event.offsetX, y: event.offsetY }) : undefined
    if (!leaf) return
    // `deeper` gives nothing when no element of the chain is selected, or when the leaf itself is.
    // Both select the leaf, and a text then opens for typing.
    const inner = deeper(chainOf(leaf), ({ source }) => project.selection.isSelected(source))
    project.selection.select((inner ?? leaf).source)
    setCursor(hover(monitor, last))
    if (!inner && leaf.tag === "text" && leaf.source) void typing.start(leaf.source)
  }

  function wheel(event: WheelEvent): void {
    event.preventDefault()
    // The page is kept from scrolling even here, but the view must not shift under a drag or a
    // text being written.
    if (typing.writing() || running) return
    if (event.ctrlKey || event.metaKey) view.zoomAt(wheelZoom(event), { x: event.offsetX, y: event.offsetY })
    else view.panBy(-event.deltaX, -event.deltaY)
  }

  createEffect(
    on([project.tools.tool, project.tools.spaceHand], () => {
      if (!running) setCursor(untrack(() => hover(monitor, last)))
    }),
  )
  // Also gives back the Escape listener of a drag that is still on.
  onCleanup(cancel)

  return { cursor, press, move, release: (event: PointerEvent) => drop(pointerOf(event)), leave, open, wheel }
}

const pointerOf = ({ offsetX, offsetY, shiftKey, altKey, metaKey, ctrlKey }: MouseEvent): Pointer => ({
  x: offsetX,
  y: offsetY,
  shift: shiftKey,
  alt: altKey,
  mod: metaKey || ctrlKey,
})
