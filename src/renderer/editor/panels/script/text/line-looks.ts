// Headings and notes are told from what is read, and the beat that plays now is lit.

import { type EditorState, StateEffect, StateField } from "@codemirror/state"
import { Decoration, type DecorationSet, EditorView } from "@codemirror/view"
import { isHeading } from "../../../../../shared/narration/script"

/** The first and the last line, counted from 0. */
export type Lines = readonly [first: number, last: number]

/**
 * A value of null puts the light out.
 */
export const markPlaying = StateEffect.define<Lines | null>()

interface Looks {
  playing: Lines | null
  lines: DecorationSet
}

export const LINE_LOOKS = StateField.define<Looks>({
  create: (state) => looksOf(state, null),
  update(looks, { docChanged, effects, state }) {
    const [marked] = effects.filter((effect) => effect.is(markPlaying))
    // Looks are worked out anew for the whole text, but only after an edit or a new mark. The
    // playing lines are kept as plain numbers, so they don't move with an edit until the next mark
    // comes.
    return docChanged || marked ? looksOf(state, marked ? marked.value : looks.playing) : looks
  },
  provide: (looks) => EditorView.decorations.from(looks, ({ lines }) => lines),
})

function looksOf({ doc }: EditorState, playing: Lines | null): Looks {
  const ranges = []
  for (let number = 1; number <= doc.lines; number++) {
    const { from, text } = doc.line(number)
    const look = [
      ...(isHeading(text) ? ["cm-script-heading"] : /^\s*>/.test(text) ? ["cm-script-note"] : []),
      ...(playing && number > playing[0] && number <= playing[1] + 1 ? ["cm-script-playing"] : []),
    ]
    if (look.length > 0) ranges.push(Decoration.line({ class: look.join(" ") }).range(from))
  }
  // The set is not sorted here, so the ranges must come in the order of the text, as the loop
  // yields them.
  return { playing, lines: Decoration.set(ranges) }
}
