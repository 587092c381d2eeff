// The one place of the panel that knows the text editor's component. It is loaded with the first script.

import { defaultKeymap, history, historyKeymap } from "@codemirror/commands"
import { EditorState, Transaction } from "@codemirror/state"
import { drawSelection, EditorView, keymap, placeholder } from "@codemirror/view"
import { difference } from "../../../ui/fields/text/text-difference"
import { LOOKS } from "../../../ui/fields/text/text-editor-looks"
import { beatGutter, type MarkedBeat, markBeats } from "./beat-marks"
import { LINE_LOOKS, type Lines, markPlaying } from "./line-looks"

const PLACEHOLDER =
  "Write what the narrator says. Each paragraph is one beat; a line starting with > is a note for the edit and is not read."

/** Stands before the looks of code, and so above them. */
const PROSE = EditorView.theme({
  ".cm-scroller": { fontFamily: "inherit", lineHeight: "20px" },
  ".cm-content": { padding: "8px 8px 8px 4px" },
  ".cm-placeholder": { color: "var(--text-quiet)" },
  ".cm-gutters": { paddingLeft: "0" },
  ".cm-beat": {
    height: "100%",
    minHeight: "20px",
    padding: "0 4px 0 5px",
    borderLeft: "3px solid transparent",
    color: "var(--text-quiet)",
    fontSize: "var(--type-small)",
    fontVariantNumeric: "tabular-nums",
    textAlign: "right",
  },
  ".cm-beat[data-state=new]": { borderLeftColor: "var(--good)" },
  ".cm-beat[data-state=changed]": { borderLeftColor: "var(--warn)" },
  ".cm-beat[data-placed]": { cursor: "pointer" },
  ".cm-beat[data-placed]:hover": { color: "var(--text-strong)" },
  ".cm-script-heading": { color: "var(--text-strong)", fontWeight: "600" },
  ".cm-script-note": { color: "var(--text-quiet)", fontStyle: "italic" },
  ".cm-script-playing": { backgroundColor: "var(--accent-tint)" },
})

interface Hears {
  type(text: string): void
  save(): void
  /** The mark of a beat was clicked, at this line from 0 on. */
  open(line: number): void
}

/** The script as a page that one writes on. */
export class ScriptText {
  readonly #view: EditorView

  constructor(text: string, { type, save, open }: Hears) {
    const saveKey = {
      key: "Mod-s",
      run() {
        save()
        return true
      },
    }
    this.#view = new EditorView({
      state: EditorState.create({
        doc: text,
        extensions: [
          ...[history(), drawSelection(), keymap.of([saveKey, ...defaultKeymap, ...historyKeymap])],
          ...[EditorView.lineWrapping, PROSE, LOOKS, LINE_LOOKS, beatGutter(open), placeholder(PLACEHOLDER)],
          EditorView.contentAttributes.of({ spellcheck: "true", "aria-label": "Narration script" }),
          EditorView.updateListener.of(({ docChanged }) => docChanged && type(this.text())),
        ],
      }),
    })
  }

  get dom(): HTMLElement {
    return this.#view.dom
  }

  focus(): void {
    this.#view.focus()
  }

  text(): string {
    return this.#view.state.doc.toString()
  }

  /** Somebody else wrote this; what stays of the text keeps its marks and the cursor. */
  load(text: string): void {
    const before = this.text()
    if (text === before) return
    this.#view.dispatch({ changes: difference(before, text), annotations: Transaction.addToHistory.of(false) })
  }

  mark(beats: readonly MarkedBeat[]): void {
    this.#view.dispatch({ effects: markBeats.of(beats) })
  }

  light(lines: Lines | null): void {
    this.#view.dispatch({ effects: markPlaying.of(lines) })
  }

  destroy(): void {
    this.#view.destroy()
  }
}
