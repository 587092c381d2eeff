// The gutter beside the script: which beats still have to be read, and how long each one is. Marks stay with their words
// while somebody types.

import { RangeSet, StateEffect, StateField } from "@codemirror/state"
import { type EditorView, GutterMarker, gutter } from "@codemirror/view"

/** Lines are counted from 0 in the text. */
export interface MarkedBeat {
  line: number
  endLine: number
  state: "voiced" | "changed" | "new"
  seconds: number
  estimated: boolean
  /** Where it lies in the narration, if it does. */
  start?: number
}

class BeatMark extends GutterMarker {
  constructor(
    private readonly beat: MarkedBeat,
    private readonly isFirst: boolean,
  ) {
    super()
  }

  override eq({ beat, isFirst }: BeatMark): boolean {
    const { state, seconds, start } = this.beat
    return this.isFirst === isFirst && beat.state === state && beat.seconds === seconds && beat.start === start
  }

  override toDOM(): HTMLElement {
    const { state, seconds, estimated, start } = this.beat
    const mark = document.createElement("div")
    mark.className = "cm-beat"
    mark.dataset.state = state
    if (!this.isFirst) return mark
    mark.textContent = `${estimated ? "~" : ""}${seconds.toFixed(1)}s`
    mark.dataset.tip = TIPS[state === "voiced" && start !== undefined ? "placed" : state]
    if (start !== undefined) mark.dataset.placed = ""
    return mark
  }
}

const TIPS = {
  placed: "Voiced. Click to go to it.",
  voiced: "Voiced",
  changed: "Changed since it was voiced",
  new: "Not voiced yet",
}

export const markBeats = StateEffect.define<readonly MarkedBeat[]>()

const MARKS = StateField.define<RangeSet<BeatMark>>({
  create: () => RangeSet.empty,
  update(marks, { changes, effects, state: { doc } }) {
    const [marked] = effects.filter((effect) => effect.is(markBeats))
    if (!marked) return marks.map(changes)
    const ranges = marked.value.flatMap((beat) => {
      const lines = Array.from({ length: beat.endLine - beat.line + 1 }, (_, i) => beat.line + i)
      return lines
        .filter((line) => line < doc.lines)
        .map((line) => new BeatMark(beat, line === beat.line).range(doc.line(line + 1).from))
    })
    return RangeSet.of(ranges, true)
  },
})

/** `open` hears of the line, counted from 0, whose mark was clicked. */
export const beatGutter = (open: (line: number) => void) => [
  MARKS,
  gutter({
    class: "cm-beats",
    markers: (view) => view.state.field(MARKS),
    initialSpacer: () => new BeatMark({ line: 0, endLine: 0, state: "new", seconds: 88.8, estimated: true }, true),
    domEventHandlers: {
      mousedown(view: EditorView, { from }) {
        open(view.state.doc.lineAt(from).number - 1)
        return true
      },
    },
  }),
]
