// A drawing can show one of its parts in many places, which again shows others in many places: a few lines then stand for
// more than any browser can draw, and the window that tries hangs.

const SHOWN_MAX = 300_000

/** Browsers read no deeper. */
const DEEPEST = 2000

interface Part {
  elements: number
  holds: Part[]
  /** The ids of the parts that it shows from elsewhere. */
  shows: string[]
  /** All that is drawn for it, once that is known. */
  drawn?: number
}

/** Whether an SVG drawing shows far more than is written in it. */
export function isEndlessDrawing(svg: string): boolean {
  const text = without(without(svg, "<!--", "-->"), "<![CDATA[", "]]>")
  if (hidesMarkup(text)) return true
  const { all, named, isDeep } = partsOf(text)
  const draw = (part: Part, depth: number): number => {
    if (part.drawn !== undefined) return part.drawn
    if (depth > DEEPEST) return Infinity
    // One that shows itself is left out by browsers.
    part.drawn = 0
    let drawn = part.elements
    for (const held of part.holds) drawn += draw(held, depth + 1)
    for (const id of part.shows) drawn += named.has(id) ? draw(named.get(id)!, depth + 1) : 0
    part.drawn = drawn
    return drawn
  }
  return isDeep || draw(all, 0) > SHOWN_MAX
}

/** Entities can stand for any markup. Programs write them for addresses alone. */
function hidesMarkup(text: string): boolean {
  const declared = text.split("<!ENTITY").slice(1)
  return declared.some((entity) => /[<&#]/.test(/^\s+[\w.-]+\s+(["'])(.*?)\1/s.exec(entity)?.[2] ?? ""))
}

const TAG = /<(\/?)[A-Za-z_](?:"[^"<]*"|'[^'<]*'|[^"'<>])*>/g

function partsOf(text: string): { all: Part; named: Map<string, Part>; isDeep: boolean } {
  const all: Part = { elements: 0, holds: [], shows: [] }
  const named = new Map<string, Part>()
  const around = [all]
  for (const [written, end] of text.matchAll(TAG)) {
    if (end) {
      if (around.length > 1) around.pop()
      continue
    }
    if (around.length > DEEPEST) return { all, named, isDeep: true }
    const tag = withCharacters(written)
    const holder = around.at(-1)!
    holder.elements++
    for (const [, id] of tag.matchAll(/(?:href\s*=\s*["']\s*|url\(\s*["']?)#([^"')\s]+)/g)) holder.shows.push(id!)
    const id = /\sid\s*=\s*["']([^"']+)["']/.exec(tag)?.[1]
    if (written.endsWith("/>")) continue
    const part = id === undefined ? holder : { elements: 0, holds: [], shows: [] }
    if (part !== holder) holder.holds.push(part)
    if (id !== undefined && !named.has(id)) named.set(id, part)
    around.push(part)
  }
  return { all, named, isDeep: false }
}

/** Any letter can be written as its number. */
function withCharacters(tag: string): string {
  return tag.replace(/&#(x?)([0-9a-f]{1,8});/gi, (_, hex, code) =>
    String.fromCodePoint(Math.min(Number.parseInt(code, hex ? 16 : 10) || 0, 0x10ffff)),
  )
}

function without(text: string, from: string, to: string): string {
  const kept: string[] = []
  let at = 0
  for (let start = text.indexOf(from); start >= 0; start = text.indexOf(from, at)) {
    kept.push(text.slice(at, start))
    const end = text.indexOf(to, start)
    if (end < 0) return kept.join("")
    at = end + to.length
  }
  return kept.join("") + text.slice(at)
}
