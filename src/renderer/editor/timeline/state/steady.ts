import { type Accessor, createComputed, createSignal, untrack } from "solid-js"

/**
 * As a memo, for what hundreds of clips read and what is worked out anew with every frame: they aren't even looked at
 * while it stays the same.
 */
export function createSteady<Value>(read: () => Value, equals?: (a: Value, b: Value) => boolean): Accessor<Value> {
  const [value, setValue] = createSignal(untrack(read), equals && { equals })
  createComputed(() => setValue(read))
  return value
}
