import { type Accessor, createSignal } from "solid-js"

/** Makes a read that never fails: the page shows what went wrong in the place of the value. */
export function caught<Asked, Value>(
  read: (asked: Asked) => Promise<Value>,
): { fetcher: (asked: Asked) => Promise<Value | undefined>; error: Accessor<Error | null> } {
  const [error, setError] = createSignal<Error | null>(null)
  return {
    error,
    async fetcher(asked) {
      try {
        const value = await read(asked)
        setError(null)
        return value
      } catch (failure) {
        setError(failure instanceof Error ? failure : new Error("The read failed"))
        return undefined
      }
    },
  }
}
