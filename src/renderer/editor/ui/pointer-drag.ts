import { takeEscape } from "./escape"

let held = 0
let drags = 0

/** Whether the pointer is being followed. */
export const isPointerHeld = (): boolean => held > 0
/** Whether something is dragged that can still be taken back. */
export const isDragging = (): boolean => drags > 0

/**
 * Follows the pointer on the whole window from a press until its release. With `cancel`, Escape ends it there; so does
 * a system that takes the pointer away. Without, that counts as the release. Gives what ends it without either.
 */
export function track(
  move: (event: PointerEvent) => void,
  release: (event: PointerEvent) => void,
  cancel?: () => void,
): () => void {
  const following = new AbortController()
  const { signal } = following
  const end = () => {
    if (signal.aborted) return
    following.abort()
    giveBack?.()
    held--
    if (cancel) drags--
  }
  const stop = () => {
    end()
    cancel!()
  }
  const drop = (event: PointerEvent) => {
    end()
    release(event)
  }
  const giveBack = cancel && takeEscape(stop)
  held++
  if (cancel) drags++
  addEventListener("pointermove", move, { signal })
  addEventListener("pointerup", drop, { signal })
  addEventListener("pointercancel", cancel ? stop : drop, { signal })
  return end
}

/** Whatever the pointer passes on the way, it keeps its shape, and nothing else lights up. */
export function keepPointer({ currentTarget, pointerId }: PointerEvent & { currentTarget: Element }): void {
  currentTarget.setPointerCapture(pointerId)
}

/** This far a hand shakes while it clicks. */
export const CLICK_PX = 3

let lastPress: MouseEvent | undefined
/** Whether a key was pressed since the last press, and before it. */
let keys = { since: false, before: false }

function notePress(press: MouseEvent): void {
  lastPress = press
  keys = { since: false, before: keys.since }
}

function noteKey({ key }: KeyboardEvent): void {
  if (!["Shift", "Control", "Alt", "Meta"].includes(key)) keys.since = true
}

/**
 * A click and a quick drag count as a double click for the page. It would reset or rename what was dragged. So do two
 * clicks with a key between them: who deletes clip after clip where they close up has another one under the pointer.
 */
function stopFalseDoubleClick(event: MouseEvent): void {
  if (!lastPress) return
  const way = Math.hypot(event.clientX - lastPress.clientX, event.clientY - lastPress.clientY)
  if (way >= CLICK_PX || keys.before) event.stopImmediatePropagation()
}

globalThis.addEventListener?.("pointerdown", notePress, { capture: true })
globalThis.addEventListener?.("keydown", noteKey, { capture: true })
globalThis.addEventListener?.("dblclick", stopFalseDoubleClick, { capture: true })

/** What follows the pointer once a press has become a drag. */
export interface Drag {
  move: (event: PointerEvent) => void
  drop: () => void
  cancel: () => void
}

/** For what can be dragged and clicked: a shaky click is no drag. `axis` "x" looks at the way sideways alone. */
export function dragOrClick(
  press: PointerEvent,
  begin: () => Drag,
  click: (release: PointerEvent) => void = () => {},
  axis: "x" | "any" = "any",
): void {
  let drag: Drag | undefined
  track(
    (event) => {
      const [dx, dy] = [event.clientX - press.clientX, axis === "x" ? 0 : event.clientY - press.clientY]
      if (!drag && Math.hypot(dx, dy) < CLICK_PX) return
      drag ??= begin()
      drag.move(event)
    },
    (event) => (drag ? drag.drop() : click(event)),
    () => drag?.cancel(),
  )
}
