import { createSignal } from "solid-js"

interface Toast {
  text: string
  kind: "info" | "error"
}

/** What the editor has to say for a moment, wherever it is. */
export const [toast, setToast] = createSignal<Toast | null>(null)

const SHOWN_MS = { info: 3000, error: 8000 }

let hiding: ReturnType<typeof setTimeout> | undefined

export function notify(text: string, kind: Toast["kind"] = "info"): void {
  setToast({ text, kind })
  clearTimeout(hiding)
  hiding = setTimeout(() => setToast(null), SHOWN_MS[kind])
}

/** What to show of a failure. */
export function errText(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** Does what may fail, and says so if it does, after the words of `failure`; tells whether it worked. */
export async function attempt(work: () => Promise<unknown>, failure?: string): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    notify(failure ? `${failure}: ${errText(error)}` : errText(error), "error")
    return false
  }
}
