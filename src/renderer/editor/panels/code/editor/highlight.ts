/*
 * Builds the colours of code for the editor, one CodeMirror highlight style per language. A
 * language's own rows are joined with the shared ones on first use, and the result is kept for as
 * long as the module lives. A language without rows of its own gets the shared set alone.
 */
import { HighlightStyle, type TagStyle } from "@codemirror/language"
import { tags as t } from "@lezer/highlight"
import type { TextLang } from "../file-kinds"

/**
 * A more specific tag wins over its parent: control keywords take their own colour here, though
 * they are keywords too. The variables get their values from the page's styles.
 */
const SHARED: readonly TagStyle[] = [
  { tag: [t.keyword, t.bool, t.null, t.self, t.tagName], color: "var(--code-keyword)" },
  { tag: [t.angleBracket], color: "#808080" },
  { tag: [t.controlKeyword, t.moduleKeyword], color: "var(--code-control)" },
  { tag: [t.string, t.special(t.string), t.attributeValue], color: "var(--code-string)" },
  { tag: [t.number], color: "var(--code-number)" },
  { tag: [t.comment, t.lineComment, t.blockComment], color: "var(--code-comment)" },
  { tag: [t.function(t.variableName), t.function(t.propertyName)], color: "var(--code-function)" },
  { tag: [t.typeName, t.className, t.namespace], color: "var(--code-type)" },
  { tag: [t.variableName, t.propertyName, t.attributeName], color: "var(--code-name)" },
  { tag: [t.definition(t.variableName)], color: "var(--code-defined)" },
  { tag: [t.operator, t.punctuation, t.bracket], color: "#cccccc" },
]

/** What a language shows in colours of its own. */
const OWN: Partial<Record<TextLang, readonly TagStyle[]>> = {
  css: [
    { tag: [t.tagName, t.className, t.constant(t.className), t.labelName], color: "#d7ba7d" },
    { tag: [t.number, t.unit], color: "#b5cea8" },
    { tag: [t.atom, t.color], color: "#ce9178" },
    { tag: [t.definitionKeyword], color: "#c586c0" },
    { tag: [t.modifier, t.keyword], color: "#569cd6" },
    { tag: [t.operatorKeyword], color: "#dcdcaa" },
  ],
  yaml: [
    { tag: [t.definition(t.propertyName)], color: "#569cd6" },
    { tag: [t.content, t.string, t.special(t.string)], color: "#ce9178" },
    { tag: [t.labelName, t.typeName], color: "#4ec9b0" },
  ],
  markdown: [
    {
      tag: [t.heading1, t.heading2, t.heading3, t.heading4, t.heading5, t.heading6],
      color: "#569cd6",
      fontWeight: "bold",
    },
    { tag: [t.strong], fontWeight: "bold" },
    { tag: [t.emphasis], fontStyle: "italic" },
    { tag: [t.monospace, t.labelName], color: "#ce9178" },
    { tag: [t.quote], color: "#6a9955" },
    { tag: [t.processingInstruction], color: "#6796e6" },
    { tag: [t.url], textDecoration: "underline" },
  ],
}

/**
 * Callers that ask for the same language get the same object, so its style rules are defined once.
 */
const styles = new Map<TextLang, HighlightStyle>()

export function highlightStyle(lang: TextLang): HighlightStyle {
  const style = styles.get(lang) ?? HighlightStyle.define(rowsOf(lang))
  styles.set(lang, style)
  return style
}

/** Of two rows for one token the later would win, so the shared ones leave out what the language's own name. */
function rowsOf(lang: TextLang): TagStyle[] {
  const own = OWN[lang] ?? []
  // A row may hold one tag or a list, and flatMap takes both. Modified tags such as
  // t.special(t.string) can be looked up too, since the library gives the same object each time.
  const taken = new Set(own.flatMap(({ tag }) => tag))
  // For css the first shared row loses t.keyword and t.tagName and keeps t.bool, t.null and
  // t.self. Rows are copied, because SHARED serves the other languages as well.
  const shared = SHARED.map((row) => ({ ...row, tag: [row.tag].flat().filter((tag) => !taken.has(tag)) }))
  // A row can end up without tags, as the shared number row does for css, and is dropped.
  return [...own, ...shared.filter(({ tag }) => tag.length > 0)]
}
