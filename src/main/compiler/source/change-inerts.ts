// Most edits change a few clips that never change by themselves. What a long film compiles to is then known but for these:
// they are read alone, and nothing else of the source.

import { changeBetween, type Splice } from "../../edit/source/splice"
import { SourceTree, type Stretch } from "../../edit/source/tree"
import { codeOf, type WrittenInert, type WrittenProps } from "./inerts"
import { type ElementViews, markElements } from "./mark-elements"
import { contentOf, inertsOf } from "./take-values"
import type { Module } from "./transform"

type Run = readonly WrittenInert[]

/** Siblings of a run, from one to another. */
interface Siblings {
  run: Run
  from: number
  to: number
}

/** To read more letters alone takes as long as to read all. */
const LETTERS_MAX = 50_000

/** What a module becomes with this text in place of its own; nothing where more has changed than inert elements. */
export function changeInerts(module: Module, text: string, file: string): Module | undefined {
  const change = changeBetween(module.source, text)
  const found = [...module.inerts].find(([, run]) => siblingsAround(run, change))
  if (!found) return undefined
  const [at, whole] = found
  const siblings = siblingsAround(whole, change)!
  const { run, from, to } = siblings
  const [start, end] = [run[from]!.start, run[to]!.end]
  const by = text.length - module.source.length
  if (Math.max(end, end + by) - start > LETTERS_MAX) return undefined
  const before = readAlone(module.source.slice(start, end), start, file)
  const now = before && readAlone(text.slice(start, end + by), start, file)
  // What stands around them can count for what they are: then they aren't now what they were.
  if (!now || codeOf(before.inerts) !== codeOf(run.slice(from, to + 1))) return undefined
  // A text goes on to the next element, wherever the siblings end.
  if (now.edges.some((edge, i) => edge === "JSXText" && before.edges[i] !== edge)) return undefined
  if (now.ids.some((id) => module.ids.has(id) && !before.ids.includes(id))) return undefined

  // One that a loop writes as well is still there.
  const gone = before.ids.filter((id) => !text.includes(`"${id}"`) && !text.includes(`'${id}'`))
  const inerts = new Map(Array.from(module.inerts, ([at, run]) => [at, exchanged(run, siblings, now.inerts, by)]))
  const codes = module.values.codes.with(at, codeOf(inerts.get(at)!))
  const views = Object.entries(module.views).filter(([address]) => !Object.hasOwn(before.views, address))
  return {
    ...module,
    source: text,
    inerts,
    props: new Map(Array.from(module.props, ([at, written]) => [at, movedBehind(written, end, by)])),
    ids: new Set([...module.ids].filter((id) => !gone.includes(id)).concat(now.ids)),
    values: { ...module.values, codes },
    views: { ...Object.fromEntries(views), ...now.views },
  }
}

/** A run with others in the place of siblings that may be anywhere in it, before it or behind it. */
function exchanged(known: Run, siblings: Siblings, inerts: Run, by: number): Run {
  const { run, from, to } = siblings
  if (known === run) return [...run.slice(0, from), ...inerts, ...run.slice(to + 1).map((inert) => moved(inert, by))]
  return known.map((inert) => {
    if (inert.end <= run[from]!.start) return inert
    if (inert.start >= run[to]!.end) return moved(inert, by)
    return { ...inert, end: inert.end + by, inside: exchanged(inert.inside!, siblings, inerts, by) }
  })
}

/** The fewest siblings that hold a change between their first letter and their last. */
function siblingsAround(run: Run, change: Splice): Siblings | undefined {
  const from = run.findLastIndex((inert) => inert.start < change.start)
  const to = run.findIndex((inert) => inert.end > change.end)
  if (from < 0 || to < 0) return undefined
  const inside = from === to && run[from]!.inside
  return (inside && siblingsAround(inside, change)) || { run, from, to }
}

interface ReadAlone {
  inerts: Run
  /** What the first and the last of all children are. */
  edges: (string | undefined)[]
  ids: string[]
  views: ElementViews
}

/** What siblings are that stand at `start` of a file; nothing unless all of them are inert elements that have names. */
function readAlone(text: string, start: number, file: string): ReadAlone | undefined {
  const [opening, closing] = ["<>", "</>"]
  const tree = treeOf(opening + text + closing, file)
  const [statement, ...others] = tree?.ast.program.body ?? []
  const all = statement?.type === "ExpressionStatement" ? statement.expression : undefined
  if (!tree || others.length > 0 || all?.type !== "JSXFragment" || all.end !== tree.text.length) return undefined
  const views: ElementViews = {}
  if (tree.positional().length > 0 || markElements(tree, file, views)) return undefined
  const known = inertsOf(tree)
  const contents = all.children.map((child) => contentOf(child, known))
  if (contents.includes(undefined)) return undefined
  const inerts = contents.filter((content) => content != null)
  if (inerts.length === 0) return undefined
  return {
    inerts: inerts.map((inert) => moved(inert, start - opening.length)),
    edges: [all.children[0]?.type, all.children.at(-1)?.type],
    ids: [...tree.ids()],
    views,
  }
}

function treeOf(text: string, file: string): SourceTree | undefined {
  try {
    return new SourceTree(text, file)
  } catch {
    return undefined
  }
}

function moved({ start, end, inside, ...inert }: WrittenInert, by: number): WrittenInert {
  return {
    start: start + by,
    end: end + by,
    ...inert,
    ...(inside && { inside: inside.map((each) => moved(each, by)) }),
  }
}

function movedBehind({ props, numbers }: WrittenProps, place: number, by: number): WrittenProps {
  return { props, numbers: numbers.map((each) => (each.start < place ? each : stretch(each, by))) }
}

const stretch = ({ start, end }: Stretch, by: number): Stretch => ({ start: start + by, end: end + by })
