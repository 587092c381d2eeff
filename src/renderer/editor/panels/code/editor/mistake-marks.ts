/*
 * Hangs a tooltip on the lines that have a mistake. A markMistakes effect replaces the whole set
 * of marks; a transaction without one only shifts the old marks along with its changes.
 */
import { StateEffect, StateField } from "@codemirror/state"
import { Decoration, type DecorationSet, EditorView } from "@codemirror/view"
import type { Mistake } from "./mistakes"

export const markMistakes = StateEffect.define<readonly Mistake[]>()

/** They stay with their lines while somebody types. */
export const MISTAKES = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(marks, { changes, effects, state: { doc } }) {
    const [marked] = effects.filter((effect) => effect.is(markMistakes))
    if (!marked) return marks.map(changes)
    // doc.line throws for a number outside the document, which may be shorter now than the text
    // that was built.
    const there = marked.value.filter(({ line }) => line >= 1 && line <= doc.lines)
    return Decoration.set(
      there.map(({ line, text }) =>
        Decoration.line({ class: "cm-mistake", attributes: { "data-tip": text } }).range(doc.line(line).from),
      ),
      true,
    )
  },
  provide: (marks) => EditorView.decorations.from(marks),
})
