// Cuts a text where its look changes: each range may restyle a stretch, and where ranges overlap the later one wins.
import { clamp } from "../../shared/numbers"
import type { Props, SceneNode } from "../scene/node"
import type { TextStyle } from "./style"

export type StyledSegment = { text: string; style: TextStyle }

/** A `<textRange>` with its props at the current time. */
export type StyledRange = readonly [range: Pick<SceneNode, "children">, props: Readonly<Props>]

export function styledSegments(content: string, base: TextStyle, ranges: readonly StyledRange[]): StyledSegment[] {
  if (ranges.length === 0) return [{ text: content, style: base }]
  const inText = (at: number) => {
    const unit = clamp(at, 0, content.length)
    // An emoji takes two units, and half of one can't be drawn.
    return /^[\uDC00-\uDFFF]/.test(content.charAt(unit)) ? unit - 1 : unit
  }
  const spans = ranges.map(([range, props]) => ({
    start: inText(place(props.start, 0)),
    end: inText(place(props.end, content.length)),
    look: lookOf(range, props),
  }))
  const cuts = [...new Set([0, content.length, ...spans.flatMap(({ start, end }) => [start, end])])].sort(
    (a, b) => a - b,
  )
  return cuts.slice(1).map((end, index) => {
    const start = cuts[index]!
    const looks = spans.filter((span) => span.start <= start && span.end > start).map(({ look }) => look)
    return { text: content.slice(start, end), style: Object.assign({}, base, ...looks) }
  })
}

function place(value: unknown, whenUnset: number): number {
  const number = Math.trunc(Number(value ?? whenUnset))
  return Number.isNaN(number) ? 0 : number
}

const isText = (value: unknown) => typeof value === "string"

/** What a range may set, each with what counts as a value. */
const STYLE_KEYS: Record<string, (value: unknown) => boolean> = {
  fontFamily: isText,
  fontSize: Number.isFinite,
  fontWeight: (value) => isText(value) || Number.isFinite(value),
  fontStyle: isText,
  letterSpacing: Number.isFinite,
  textCase: isText,
  color: isText,
}

/** What the range changes, and nothing that it leaves alone. */
function lookOf(range: Pick<SceneNode, "children">, props: Readonly<Props>): Partial<TextStyle> {
  const written: Props = { ...props, color: props.color ?? props.fill }
  const keys = Object.keys(STYLE_KEYS).filter((key) => STYLE_KEYS[key]!(written[key]))
  const visible = range.children.filter((child) => !child.props.hidden)
  const lists = {
    strokes: visible.filter(({ tag }) => tag === "stroke").map(({ props }) => props),
    shadows: visible.filter(({ tag }) => tag === "shadow").map(({ props }) => props),
    paints: visible.filter(({ tag }) => tag.endsWith("Paint")),
  }
  return {
    ...Object.fromEntries(keys.map((key) => [key, written[key]])),
    ...Object.fromEntries(Object.entries(lists).filter(([, list]) => list.length > 0)),
  }
}
