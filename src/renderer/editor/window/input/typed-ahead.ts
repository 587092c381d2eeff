import { catchTyping } from "../../ui/fields/early-typing"

export type TypedAhead = ReturnType<typeof typeAhead>

/** Has input methods write for a field whose press still waits: without a field they are off, and give plain letters. */
export function typeAhead(hear: (text: string) => void) {
  const { field, end } = catchTyping()
  let finish: (() => void) | undefined
  let composing: Promise<void> | undefined
  const hand = () => {
    if (field.value) hear(field.value)
    field.value = ""
  }
  field.addEventListener("compositionstart", () => {
    composing = new Promise((resolve) => {
      finish = resolve
    })
  })
  field.addEventListener("compositionend", () => {
    hand()
    finish?.()
  })
  field.addEventListener("input", (event) => (event as InputEvent).isComposing || hand())
  return {
    /** Whether a key does no more than write there, as one of an input method does, or to paste. */
    writes(event: Event): boolean {
      if (event.target !== field || !(event instanceof KeyboardEvent)) return false
      const { key, isComposing, ctrlKey, metaKey } = event
      return isComposing || key === "Process" || key === "Dead" || ((ctrlKey || metaKey) && key === "v")
    },
    /** Whoever is in the middle of a word writes it to its end. */
    wholeWord: async (): Promise<void> => composing,
    end() {
      field.blur()
      end()
    },
  }
}
