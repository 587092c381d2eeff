import { createSignal, onCleanup } from "solid-js"

/** A second press within it stops the agent. */
const ARMED_MS = 3000

/** The key that stops the agent. It takes two presses: one may have been meant for something else. */
export function createStopKey(stop: () => unknown) {
  const [isArmed, setArmed] = createSignal(false)
  let disarming: ReturnType<typeof setTimeout> | undefined
  onCleanup(() => clearTimeout(disarming))
  return {
    /** It was pressed once. */
    isArmed,
    press(): void {
      clearTimeout(disarming)
      const isSecond = isArmed()
      setArmed(!isSecond)
      if (isSecond) void stop()
      else disarming = setTimeout(() => setArmed(false), ARMED_MS)
    },
  }
}
