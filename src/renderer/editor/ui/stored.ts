import { type Accessor, createSignal } from "solid-js"

/** A choice that this machine remembers. What can't be read or isn't allowed any more is the fallback again. */
export function createStored<Value>(
  key: string,
  fallback: Value,
  isAllowed: (value: unknown) => value is Value,
): [read: Accessor<Value>, write: (value: Value) => void] {
  const [read, write] = createSignal(stored(key, fallback, isAllowed))
  return [
    read,
    (value) => {
      write(() => value)
      try {
        localStorage.setItem(key, JSON.stringify(value))
      } catch {}
    },
  ]
}

function stored<Value>(key: string, fallback: Value, isAllowed: (value: unknown) => value is Value): Value {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(key) ?? "null")
    return isAllowed(value) ? value : fallback
  } catch {
    return fallback
  }
}
