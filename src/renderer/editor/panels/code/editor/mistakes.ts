// The lines that keep the project from building.

import { StateEffect, StateField } from "@codemirror/state"
import { Decoration, type DecorationSet, EditorView } from "@codemirror/view"

export interface Mistake {
  /** Counted from 1. */
  line: number
  text: string
}

/** The bundler says "index.tsx:12:4: There is no ./cut", and the parser "index.tsx: Unexpected token (12:4)". */
const SAID = [/^:(?<line>\d+):\d+: (?<text>.*)/, /^: (?<text>.*) \((?<line>\d+):\d+\)$/]

/** Those of one file among what the build says. */
export function mistakesIn(file: string, error: string | null): Mistake[] {
  const ofFile = (error ?? "").split("\n").filter((said) => said.startsWith(`${file}:`))
  return ofFile.flatMap((said) => {
    const about = said.slice(file.length)
    const { line, text = "" } = SAID.map((form) => form.exec(about)?.groups).find(Boolean) ?? {}
    return line ? [{ line: Number(line), text }] : []
  })
}

export const markMistakes = StateEffect.define<readonly Mistake[]>()

/** They stay with their lines while somebody types. */
export const MISTAKES = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(marks, { changes, effects, state: { doc } }) {
    const [marked] = effects.filter((effect) => effect.is(markMistakes))
    if (!marked) return marks.map(changes)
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
