import { type Accessor, createSignal } from "solid-js"
import type { TextLayout } from "../../../../runtime/text/layout"
import { lineEnds, lineOf, placeBeside, type WidthOf } from "./caret"

/** The caret and what is selected, as the hidden field has them that takes the keys. */
export function createTextRange(keys: Accessor<HTMLTextAreaElement>, text: Accessor<string>) {
  const [range, setRange] = createSignal({ from: 0, to: 0, caret: 0 })

  function readRange(): void {
    const { selectionStart: from, selectionEnd: to, selectionDirection } = keys()
    setRange({ from, to, caret: selectionDirection === "backward" ? from : to })
  }

  /** Moves the caret, and with `anchor` selects what lies between. */
  function goTo(at: number, anchor?: number): void {
    const [from, to] = [Math.min(at, anchor ?? at), Math.max(at, anchor ?? at)]
    keys().setSelectionRange(from, to, at < to ? "backward" : "forward")
    readRange()
  }

  return {
    range,
    readRange,
    goTo,
    /** The end of the selection that stays where it is. */
    anchor(): number {
      const { from, to, caret } = range()
      return caret === from ? to : from
    },
    /** Where a key leads. Lines break where the picture breaks them, which the hidden field knows nothing of. */
    beside(key: string, drawn: TextLayout, widthOf: WidthOf): number | undefined {
      const { caret } = range()
      if (key === "ArrowUp") return placeBeside(drawn, text(), caret, -1, widthOf)
      if (key === "ArrowDown") return placeBeside(drawn, text(), caret, 1, widthOf)
      if (key === "Home") return lineEnds(drawn, text(), lineOf(drawn.lines, caret))[0]
      if (key === "End") return lineEnds(drawn, text(), lineOf(drawn.lines, caret))[1]
      return undefined
    },
    selectWord(): void {
      const word = new Intl.Segmenter(undefined, { granularity: "word" }).segment(text()).containing(range().caret)
      if (word) goTo(word.index + word.segment.length, word.index)
    },
  }
}
