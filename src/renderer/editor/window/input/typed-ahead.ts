import { catchTyping } from "../../ui/fields/text/early-typing"

export type TypedAhead = ReturnType<typeof typeAhead>

/** The field that takes it now, and what had the focus before. */
let standIn: { field: Element; before: Element } | undefined

/** What has the focus for those who came before the press. */
export function focused(): Element {
  const active = document.activeElement ?? document.body
  return standIn?.field === active ? standIn.before : active
}

/** Has input methods write for a field whose press still waits: without a field they are off, and give plain letters. */
export function typeAhead(hear: (text: string) => void) {
  const before = focused()
  const { field, end } = catchTyping()
  standIn = { field, before }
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
