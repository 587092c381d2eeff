// Props and values that the language doesn't know. They do nothing, and nobody would notice but by looking.

import { isColor, parseColor } from "../../../runtime/color"
import { writtenNumber } from "../../../runtime/prop-numbers"
import type { SceneNode } from "../../../runtime/scene/node"
import { isRecord } from "../../../shared/is-record"
import { isInPage } from "../../../shared/source/tags"
import { nearest } from "../../../shared/text/nearest"
import { writtenTime } from "../../../shared/time"
import { serializeHtml } from "../../host/html/markup"
import { type Finding, warning } from "./finding"

/** The texts that a prop takes. Whatever else is written there is left to those who read it. */
interface Values {
  number?: true
  time?: true
  color?: true
  words?: readonly string[]
  patterns?: readonly string[]
  /** Of a record. */
  props?: KnownProps
}

/** With `null` where anything goes. */
type KnownProps = Readonly<Record<string, Values | null>>

/** By element, as the build reads them from the declarations that projects get. */
declare const ELEMENT_PROPS: Readonly<Record<string, KnownProps>>
const elements = new Map(Object.entries(ELEMENT_PROPS))

/** Finds them in an element and all that it holds, but for the pages of HTML in it. */
export function unknownProps(root: SceneNode): Finding[] {
  const findings: Finding[] = []
  const ahead = [{ node: root, isOnPage: false }]
  for (let next = ahead.pop(); next; next = ahead.pop()) {
    const { node, isOnPage } = next
    const problems = isOnPage ? [] : [...problemsOf(node), ...problemsInside(node)]
    findings.push(...problems.map((problem) => warning("source-warning", problem, node)))
    const inside = node.children.map((child) => ({ node: child, isOnPage: isInPage(child.tag, node.tag, isOnPage) }))
    ahead.push(...inside.reverse())
  }
  return findings
}

function problemsOf({ tag, props, parent }: SceneNode): string[] {
  const known = elements.get(tag)
  // A grade tells of its props by itself.
  if (!known || tag === "colorGrade") return []
  // What the compiler adds begins so, and a stray duration is told of with the timing.
  const written = Object.entries(props).filter(
    ([prop]) => !prop.startsWith("__") && (prop !== "duration" || Object.hasOwn(known, prop)),
  )
  return written.flatMap(([prop, value]) => {
    if (!Object.hasOwn(known, prop)) return noSuchProp(`<${tag}>`, prop, known)
    if (prop === "transition" && isRecord(value) && parent?.tag !== "sequence") {
      return `The transition of this <${tag}> does nothing: only clips that stand in a <sequence> have one.`
    }
    // Markers tell of their values by themselves, and a track drives whatever its holder has.
    const isFree =
      tag === "marker" || (prop === "property" && Object.hasOwn(elements.get(parent!.tag) ?? {}, String(value)))
    return isFree ? [] : problemsWith(`<${tag}>`, prop, value, known[prop]!, READS_NUMBERS.has(tag))
  })
}

/** Words and pictures that stand where nothing shows them. */
function problemsInside(node: SceneNode): string[] {
  if (node.tag === "html" || node.tag === "htmlPaint") {
    return NAMES_FILE.test(serializeHtml(node)) ? [`${FILE_IN_STYLE} <${node.tag}>.`] : []
  }
  const words = node.children.find(({ isText, text }) => isText && text.trim())?.text.trim()
  return words && !isInText(node) ? [`"${words}" stands in no <text>, so nobody sees it.`] : []
}

function isInText(node: SceneNode): boolean {
  for (let at: SceneNode | undefined = node; at; at = at.parent) if (at.tag === "text") return true
  return false
}

/** A style that would load something. */
const NAMES_FILE = /\burl\(\s*(?:["']|&quot;)?(?!["'#]|&quot;|data:)/i
const FILE_IN_STYLE =
  "Styles load no files, so a url(…) in them shows nothing. Put the picture into an <img src> in this"

/** Where a number may be a text too. */
const READS_NUMBERS: ReadonlySet<string> = new Set(["scene", "captions"])

/** What style sheets and other programs call things, by what they are here: the letters alone would mislead. */
const CALLED_ELSEWHERE: Readonly<Record<string, readonly string[]>> = {
  sourceIn: ["trimStart", "startFrom", "sourceStart", "inPoint", "offset"],
  sourceOut: ["trimEnd", "endAt", "sourceEnd", "outPoint"],
  playbackRate: ["rate", "speed"],
  src: ["source", "url", "path", "file"],
  volume: ["gain", "level", "db"],
  easing: ["ease", "timing"],
  x: ["left"],
  y: ["top"],
  leading: ["lineHeight"],
  textCase: ["textTransform", "uppercase"],
  "<stroke>": ["stroke", "strokeColor", "strokeWidth", "border", "borderColor", "borderWidth", "outline"],
  "<shadow>": ["shadow", "boxShadow", "textShadow"],
  "<animation>": ["fadeIn", "fadeOut"],
}

/** What only pages have: whatever is spelt like it is something else. */
const ON_PAGES: ReadonlySet<string> = new Set(["className", "style", "transform", "position"])

function meantBy(prop: string, known: KnownProps): string | undefined {
  if (ON_PAGES.has(prop)) return undefined
  const [here] = Object.entries(CALLED_ELSEWHERE).find(([, names]) => names.includes(prop)) ?? []
  if (here?.startsWith("<")) return `${here} inside it`
  return here && Object.hasOwn(known, here) ? here : nearest(prop, Object.keys(known))
}

function noSuchProp(holder: string, prop: string, known: KnownProps): string {
  const meant = meantBy(prop, known)
  const help = meant ? ` Did you mean ${meant}?` : ""
  return `There is no prop ${prop} for ${holder}, so it does nothing.${help} All are in .pelmor/jsx/index.d.ts.`
}

function problemsWith(
  holder: string,
  prop: string,
  value: unknown,
  values: Values | null,
  readsNumbers: boolean,
): string[] {
  if (isRecord(value) && values?.props) {
    const { props } = values
    const inner = `the ${prop} of ${holder}`
    return Object.entries(value).flatMap(([name, each]) =>
      Object.hasOwn(props, name)
        ? problemsWith(inner, name, each, props[name]!, false)
        : noSuchProp(inner, name, props),
    )
  }
  if (typeof value !== "string" || value === "" || !values) return []
  if (values.props) return [`${prop}="${value}" of ${holder} does nothing. Write ${prop}={{ type: "${value}" }}.`]
  const { number, time, color, words = [], patterns = [] } = values
  if (words.includes(value) || patterns.some((pattern) => new RegExp(`^${pattern}$`).test(value.trim()))) return []
  if (words.length > 0) {
    const meant = nearest(value, words)
    const help = meant ? `Did you mean "${meant}"?` : `There are ${words.join(", ")}.`
    return [`There is no ${prop} "${value}" for ${holder}, so it counts as unset. ${help}`]
  }
  const written = `${prop}="${value}" of ${holder}`
  if (color && !isColor(value)) return [`${written} is no colour and shows as black. Write one as CSS does.`]
  if (color && parseColor(value)[3] < 1) {
    return [`${written} shows opaque: alpha doesn't count, and transparent is black. Set opacity, or leave it out.`]
  }
  if (time && writtenTime(value) === undefined) {
    return [`${written} is no time and counts as unset. Write seconds, such as ${prop}={1.5}.`]
  }
  const meant = writtenNumber(value.replace(/px$/, ""))
  if (!number || (readsNumbers && writtenNumber(value) !== undefined)) return []
  return [`${written} is a text and no number, and counts as unset. Write ${prop}={${meant ?? "…"}}.`]
}
