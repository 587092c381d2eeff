import { createSignal } from "solid-js"
import { sentenceOf } from "../../../shared/text/plain-words"

interface Toast {
  text: string
  kind: "info" | "error"
  /** Where it leads. It stays until somebody has gone there or closed it. */
  way?: Way
}

interface Way {
  label: string
  go: () => void
  /** Where it leads anywhere, and the sentence shows: a film's own is not for others. */
  isHere?(): boolean
}

/** What the editor has to say for a moment, wherever it is. */
export const [toast, setToast] = createSignal<Toast | null>(null)

const SHOWN_MS = { info: 3000, error: 8000 }

let hiding: ReturnType<typeof setTimeout> | undefined
/** Comes back after whatever else is said meanwhile. */
let staying: Toast | null = null

export function notify(text: string, kind: Toast["kind"] = "info"): void {
  setToast({ text, kind })
  clearTimeout(hiding)
  hiding = setTimeout(() => setToast(staying), SHOWN_MS[kind])
}

/** Says what nobody may miss, and leads to it. */
export function notifyUntilSeen(text: string, way: Way): void {
  staying = { text, kind: "info", way }
  clearTimeout(hiding)
  setToast(staying)
}

export function closeToast(): void {
  staying = null
  setToast(null)
}

/** What to show of a failure. */
export function errText(error: unknown): string {
  return sentenceOf(error)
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
