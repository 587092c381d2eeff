// The one place that knows the code editor's component. It is loaded with the first text that is opened.

import { indentWithTab } from "@codemirror/commands"
import { css } from "@codemirror/lang-css"
import { html } from "@codemirror/lang-html"
import { javascript } from "@codemirror/lang-javascript"
import { json } from "@codemirror/lang-json"
import { markdown } from "@codemirror/lang-markdown"
import { yaml, yamlFrontmatter } from "@codemirror/lang-yaml"
import { syntaxHighlighting } from "@codemirror/language"
import { Compartment, EditorState, type Extension, type Text, Transaction } from "@codemirror/state"
import { EditorView, keymap } from "@codemirror/view"
import { basicSetup } from "codemirror"
import { difference } from "../../../ui/fields/text/text-difference"
import { LOOKS } from "../../../ui/fields/text/text-editor-looks"
import type { TextLang } from "../file-kinds"
import { highlightStyle } from "./highlight"
import { MISTAKES, markMistakes } from "./mistake-marks"
import type { Mistake } from "./mistakes"
import { movedBy, stampedIds } from "./stamped-ids"

const MODES: Record<TextLang, () => Extension> = {
  typescript: () => javascript({ typescript: true }),
  tsx: () => javascript({ typescript: true, jsx: true }),
  javascript: () => javascript({ jsx: true }),
  jsx: () => javascript({ jsx: true }),
  json,
  // Skills begin with some, which would read as a heading.
  markdown: () => yamlFrontmatter({ content: markdown() }),
  yaml,
  css,
  html,
  plain: () => [],
}

const READ_ONLY = [
  EditorState.readOnly.of(true),
  EditorView.editable.of(false),
  EditorView.contentAttributes.of({ tabindex: "0" }),
]

/** A text that a person edits, and what of it is saved. */
export class TextView {
  readonly #view: EditorView
  readonly #extensions: Extension
  /** What the file holds, as far as is known. */
  #saved = ""
  #savedDoc!: Text
  /** Between lines; the text goes back to disk as it came. */
  #lineBreak = "\n"
  #mistakes: readonly Mistake[] = []
  readonly #writing = new Compartment()
  #isReadOnly = false
  #scroll: ReturnType<EditorView["scrollSnapshot"]> | undefined

  constructor(text: string, lang: TextLang, onChange: () => void) {
    this.#extensions = [
      basicSetup,
      keymap.of([indentWithTab]),
      MODES[lang](),
      syntaxHighlighting(highlightStyle(lang)),
      LOOKS,
      MISTAKES,
      lang === "markdown" || lang === "plain" ? EditorView.lineWrapping : [],
      EditorView.updateListener.of(({ docChanged }) => docChanged && onChange()),
    ]
    this.#view = new EditorView()
    this.#start(text)
  }

  get dom(): HTMLElement {
    return this.#view.dom
  }

  get saved(): string {
    return this.#saved
  }

  /** Nobody can type in it, but read and copy. */
  setReadOnly(isReadOnly: boolean): void {
    if (isReadOnly === this.#isReadOnly) return
    this.#isReadOnly = isReadOnly
    this.#view.dispatch({ effects: this.#writing.reconfigure(isReadOnly ? READ_ONLY : []) })
  }

  /** Exactly as it would be written. */
  text(): string {
    return this.#view.state.doc.sliceString(0, undefined, this.#lineBreak)
  }

  isSaved(): boolean {
    return this.#view.state.doc.eq(this.#savedDoc)
  }

  noteSaved(text: string): void {
    this.#saved = text
    this.#savedDoc = this.#view.state.toText(text)
  }

  /** The file holds another text now. The cursor stays where it was as far as it can. */
  load(text: string, { isUndoable = false } = {}): void {
    if (lineBreakOf(text) !== this.#lineBreak || isMixed(text) !== isMixed(this.#saved)) {
      this.#start(text)
      return
    }
    this.noteSaved(text)
    const changes = difference(this.#view.state.doc.toString(), this.#savedDoc.toString())
    this.#view.dispatch({ changes, annotations: Transaction.addToHistory.of(isUndoable) })
  }

  /** Puts what was typed earlier over the saved text. */
  type(text: string): void {
    const { state } = this.#view
    this.#view.dispatch({ changes: difference(state.doc.toString(), state.toText(text).toString()) })
  }

  /** Takes in a text that has only got ids since it was saved, and leaves alone what was typed; false for any other. */
  takeIds(text: string): boolean {
    const { state } = this.#view
    const ids = stampedIds(this.#savedDoc.toString(), state.toText(text).toString())
    const moved = ids && movedBy(difference(this.#savedDoc.toString(), state.doc.toString()), ids)
    if (!moved) return false
    this.noteSaved(text)
    const changes = moved.map(({ at, text }) => ({ from: at, insert: text }))
    this.#view.dispatch({ changes, annotations: Transaction.addToHistory.of(false) })
    return true
  }

  /** Marks the lines that keep the project from building. */
  mark(mistakes: readonly Mistake[]): void {
    this.#mistakes = mistakes
    this.#view.dispatch({ effects: markMistakes.of(mistakes) })
  }

  /** Its element goes from the page, which forgets how far it was scrolled. */
  hide(): void {
    this.#scroll = this.#view.scrollSnapshot()
  }

  show(): void {
    if (this.#scroll) this.#view.dispatch({ effects: this.#scroll })
    this.#view.focus()
  }

  destroy(): void {
    this.#view.destroy()
  }

  #start(text: string): void {
    this.#lineBreak = lineBreakOf(text)
    // Where both kinds of line breaks stand, only the plain one counts: the other keeps its mark as a character.
    const separator = isMixed(text) ? EditorState.lineSeparator.of("\n") : []
    const extensions = [this.#extensions, separator, this.#writing.of(this.#isReadOnly ? READ_ONLY : [])]
    this.#view.setState(EditorState.create({ doc: text, extensions }))
    this.noteSaved(text)
    this.mark(this.#mistakes)
  }
}

const lineBreakOf = (text: string) => (text.includes("\r\n") && !isMixed(text) ? "\r\n" : "\n")

/** Whether a carriage return or a line feed stands alone in a text that has both. */
const isMixed = (text: string) => text.includes("\r") && /\r(?!\n)|(?<!\r)\n/.test(text)
