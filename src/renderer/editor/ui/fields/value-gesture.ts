import { track } from "../pointer-drag"

/** A value on its way to another one: each step shows, and all of them are one change. */
export interface ValueGesture<Value> {
  set: (value: Value) => void
  done: () => void
  cancel: () => void
}

/** Changes a value in one go, as by a key. */
export function setOnce<Value>(begin: () => ValueGesture<Value>, value: Value): void {
  const gesture = begin()
  gesture.set(value)
  gesture.done()
}

/** The value under the pointer counts from the press on. */
export function slideValue<Value>(
  press: PointerEvent,
  begin: () => ValueGesture<Value>,
  valueAt: (event: PointerEvent) => Value,
): void {
  const gesture = begin()
  gesture.set(valueAt(press))
  track((event) => gesture.set(valueAt(event)), gesture.done, gesture.cancel)
}
