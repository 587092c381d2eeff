import type { Draft } from "../session/draft"

/** Steps through what the person sent before, as a shell does; the draft waits at the newer end. */
export function createRecall(draft: Pick<Draft, "text" | "setText">, history: () => readonly string[]) {
  /** 0 is the message sent last, -1 the draft. */
  let at = -1
  let own = ""
  return {
    isRecalling: () => at >= 0,
    reset(): void {
      at = -1
    },
    /** One older (1) or newer (-1); false when there is none. */
    step(by: 1 | -1): boolean {
      const messages = history()
      const to = Math.max(-1, Math.min(messages.length - 1, at + by))
      if (to === at) return false
      if (at < 0) own = draft.text()
      at = to
      draft.setText(at < 0 ? own : messages.at(-1 - at)!)
      return true
    },
  }
}
