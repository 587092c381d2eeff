// Most edits change a few clips. What a long film compiles to is then known but for these: they are read alone, and nothing
// else of the source.

import { splitAddress } from "../../edit/address"
import { changeBetween, type Splice } from "../../edit/source/splice"
import { SourceTree, type Stretch } from "../../edit/source/tree"
import { type ElementViews, markElements } from "./mark-elements"
import { changedScript, isScript, listsIn, listsOf, type Sibling, type Siblings, type WrittenProps } from "./script"
import { boundIn, isSeparable, takeValues } from "./take-values"
import { compileApart, type Module, withScript } from "./transform"
import { Values } from "./values"

/** Siblings from one to another, or none, and the stretch of the source that has them and nothing else. */
interface Part extends Stretch {
  of: Siblings
  from: number
  to: number
}

/** To read more letters alone takes as long as to read all. */
const LETTERS_MAX = 50_000

/** What a module becomes with this text in place of its own; nothing where more has changed than a few siblings. */
export function changeSiblings(module: Module, text: string, file: string): Module | undefined {
  for (const part of partsAround(listsIn(module.script), changeBetween(module.source, text))) {
    const changed = changePart(module, text, file, part)
    if (changed) return changed
  }
  return undefined
}

function changePart(module: Module, text: string, file: string, part: Part): Module | undefined {
  const { of, from, to, start, end } = part
  const by = text.length - module.source.length
  if (Math.max(end, end + by) - start > LETTERS_MAX) return undefined
  const [source, next] = [module.source.slice(start, end), text.slice(start, end + by)]
  if (!isSeparable(source) || !isSeparable(next)) return undefined
  const read = readAlone(next, start, file, module)
  if (!read || !fits(read.siblings, of.all, from, to)) return undefined

  const before = new Set(of.all.slice(from, to).flatMap(idsIn))
  if (read.ids.some((id) => module.ids.has(id) && !before.has(id))) return undefined
  // One that a loop writes as well is still there.
  const isGone = (id: string) => before.has(id) && !text.includes(`"${id}"`) && !text.includes(`'${id}'`)
  const views = Object.entries(module.views).filter(([address]) => !before.has(address.slice(file.length + 1)))
  const script = changedScript(module.script, {
    ...places((place) => place + by, start, end),
    exchange: { of, from, to, now: read.siblings },
  })
  return withScript(
    {
      ...module,
      source: text,
      ids: new Set([...module.ids].filter((id) => !isGone(id)).concat(read.ids)),
      views: { ...Object.fromEntries(views), ...read.views },
    },
    script,
  )
}

/** Moves all that stands behind a stretch, and the ends of what stands around it. */
function places(move: (place: number) => number, from = -1, to = 0) {
  const start = (place: number) => (place < to ? place : move(place))
  const end = (place: number) => (place <= from ? place : move(place))
  const props = ({ props, numbers }: WrittenProps): WrittenProps => {
    return { props, numbers: numbers.map((number) => ({ start: start(number.start), end: start(number.end) })) }
  }
  return { start, end, props }
}

/** The siblings around a change, the fewest first: not all can be exchanged by themselves. */
function partsAround(lists: readonly Siblings[], change: Splice): Part[] {
  const holds = ({ start, end }: Stretch) => start <= change.start && end >= change.end
  return lists.flatMap((of) => {
    const { all, room } = of
    const holder = all.find(holds)
    const inside = holder ? partsAround(listsOf(holder), change) : []
    if (!room || !holds(room)) return inside
    // A text goes on to the next tag, and would take in what comes in beside it.
    const from = all.findLastIndex((sibling) => sibling.end <= change.start && !isText(sibling)) + 1
    const behind = all.findIndex((sibling) => sibling.start >= change.end && !isText(sibling))
    const to = behind < 0 ? all.length : behind
    return [...inside, { of, from, to, start: all[from - 1]?.end ?? room.start, end: all[to]?.start ?? room.end }]
  })
}

const isText = (sibling: Sibling) => !isScript(sibling) && !sibling.element

/** Whether siblings can stand in the place of others, and all around them be compiled as it is. */
function fits(now: readonly Sibling[], all: readonly Sibling[], from: number, to: number): boolean {
  const next = [...all.slice(0, from), ...now, ...all.slice(to)]
  // What holds nothing that can change can't change either, and texts don't come into every place.
  return next.length > 0 && next.some(isScript) === all.some(isScript) && (!now.some(isText) || all.some(isText))
}

interface ReadAlone {
  siblings: readonly Sibling[]
  ids: string[]
  views: ElementViews
}

const [OPENING, CLOSING] = ["<siblings>", "</siblings>"]

/** What siblings are that stand at `start` of a file; nothing unless each of them is made for itself and has a name. */
function readAlone(
  text: string,
  start: number,
  file: string,
  { script, source, values }: Module,
): ReadAlone | undefined {
  const tree = treeOf(OPENING + text + CLOSING, file)
  const [statement, ...others] = tree?.ast.program.body ?? []
  const holder = statement?.type === "ExpressionStatement" ? statement.expression : undefined
  if (!tree || others.length > 0 || holder?.type !== "JSXElement" || holder.end !== tree.text.length) return undefined
  const views: ElementViews = {}
  if (tree.positional().length > 0 || markElements(tree, file, views)) return undefined
  const read = new Values(tree.text, values.file)
  const apart = takeValues(tree, read, boundIn(source))
  const [all] = listsIn(read.script)
  const isWhole = all?.room?.start === OPENING.length && all.room.end === OPENING.length + text.length
  if (holder.children.length > 0 && !isWhole) return undefined
  try {
    compileApart(apart, { text: tree.text, path: file }, script)
  } catch {
    return undefined
  }
  const [there] = listsIn(
    changedScript(
      read.script,
      places((place) => place + start - OPENING.length),
    ),
  )
  return { siblings: there?.all ?? [], ids: [...tree.ids()], views }
}

/** The ids that siblings have in the source, with all that is in them. */
function idsIn(sibling: Sibling): string[] {
  const given = isScript(sibling) ? sibling.script.values : [sibling.element]
  const own = given.flatMap((value) => (typeof value === "object" && "props" in value ? idOf(value) : []))
  return [...own, ...listsOf(sibling).flatMap(({ all }) => all.flatMap(idsIn))]
}

function idOf({ props }: WrittenProps): string[] {
  const at = props.findIndex((name, i) => i % 2 === 0 && (name === "__source" || name === "id"))
  return at < 0 ? [] : [splitAddress(String(props[at + 1]))?.id ?? String(props[at + 1])]
}

function treeOf(text: string, file: string): SourceTree | undefined {
  try {
    return new SourceTree(text, file)
  } catch {
    return undefined
  }
}
