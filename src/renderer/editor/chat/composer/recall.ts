import type { Draft } from "../session/draft"

/** Steps through what the person sent before, as a shell does; what they were writing waits at the newer end. */
export function createRecall(draft: Pick<Draft, "text" | "setText">, history: () => readonly string[]) {
  /** 0 is the message sent last, -1 the draft. */
  let at = -1
  let aside = ""
  return {
    isRecalling: () => at >= 0,
    /** The person changes what they recalled. */
    keep(): void {
      at = -1
    },
    /** What waited while something older was sent. */
    end(): string {
      const waited = aside
      at = -1
      aside = ""
      return waited
    },
    /** One older (1) or newer (-1); false when there is none. */
    step(by: 1 | -1): boolean {
      const messages = history()
      const to = Math.max(-1, Math.min(messages.length - 1, at + by))
      if (to === at) return false
      if (at < 0) aside = draft.text()
      at = to
      draft.setText(at < 0 ? aside : messages.at(-1 - at)!)
      if (at < 0) aside = ""
      return true
    },
  }
}
