/*
 * Splits code into pieces with a class for each colour. The parser builds a tree, the highlighter
 * maps its tags to classes, and the pieces are collected in order, line breaks included. Whatever
 * can't be coloured comes back as one plain piece.
 */
import { javascriptLanguage, tsxLanguage } from "@codemirror/lang-javascript"
import { highlightCode, tags as t, tagHighlighter } from "@lezer/highlight"
import styles from "./code.module.css"

/**
 * Names are compared in lower case, which is how `readCode` delivers them.
 */
const LANGUAGES = new Set("js jsx ts tsx mjs cjs json javascript typescript".split(" "))
/** More would hold up the page. */
const LONGEST = 60_000

const highlighter = tagHighlighter([
  { tag: [t.keyword, t.bool, t.null, t.self, t.tagName, t.angleBracket], class: styles.keyword! },
  { tag: [t.controlKeyword, t.moduleKeyword], class: styles.control! },
  { tag: [t.string, t.special(t.string)], class: styles.string! },
  { tag: [t.number], class: styles.number! },
  { tag: [t.comment, t.lineComment, t.blockComment], class: styles.comment! },
  { tag: [t.function(t.variableName), t.function(t.propertyName)], class: styles.function! },
  { tag: [t.typeName, t.className, t.namespace], class: styles.type! },
  { tag: [t.definition(t.variableName)], class: styles.defined! },
  { tag: [t.variableName, t.propertyName, t.attributeName], class: styles.name! },
])

/** Code in pieces, each with the class of its colour. */
export function highlighted(code: string, lang: string): { text: string; look?: string }[] {
  if (!LANGUAGES.has(lang) || code.length > LONGEST) return [{ text: code }]
  const pieces: { text: string; look?: string }[] = []
  try {
    const { parser } = lang === "json" ? javascriptLanguage : tsxLanguage
    const put = (text: string, look: string) => pieces.push(look ? { text, look } : { text })
    // Line breaks come through the last callback, not as text; without it the lines would run
    // together.
    highlightCode(code, parser.parse(code), highlighter, put, () => put("\n", ""))
    return pieces
  } catch {
    // Drops the pieces gathered so far, so a failure midway can't cut the code short.
    return [{ text: code }]
  }
}
