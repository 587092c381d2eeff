// Most edits change a few clips. What a long film compiles to is then known but for these: they are read alone, and nothing
// else of the source.

import { splitAddress } from "../../../shared/source/address"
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
  const was = treeOf(source, file)
  const now = treeOf(next, file)
  if (!was || !now || !areNamedApart(was, now)) return undefined
  const [before, after] = [was.idCounts(), now.idCounts()]
  const ids = new Map(module.ids)
  for (const [id, count] of before) addCount(ids, id, -count)
  // One that stands elsewhere, too, can change what is known by it there.
  const changing = [...before.keys(), ...after.keys()].filter((id) => before.has(id) !== after.has(id))
  if (changing.some((id) => ids.has(id))) return undefined
  for (const [id, count] of after) addCount(ids, id, count)

  const read = readAlone(now, start, file, module)
  if (!read || !fits(read.siblings, of.all, from, to)) return undefined
  const views = Object.entries(module.views).filter(([address]) => !before.has(splitAddress(address)!.id))
  const script = changedScript(module.script, {
    ...places((place) => place + by, start, end),
    exchange: { of, from, to, now: read.siblings },
  })
  return withScript(
    {
      ...module,
      source: text,
      ids,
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
  views: ElementViews
}

const [OPENING, CLOSING] = ["<siblings>", "</siblings>"]

/** Siblings by themselves; nothing where a text is no whole ones. */
function treeOf(text: string, file: string): SourceTree | undefined {
  try {
    const tree = new SourceTree(OPENING + text + CLOSING, file)
    const [statement, ...others] = tree.ast.program.body
    const holder = statement?.type === "ExpressionStatement" ? statement.expression : undefined
    return others.length === 0 && holder?.type === "JSXElement" && holder.end === tree.text.length ? tree : undefined
  } catch {
    return undefined
  }
}

/**
 * Elements with a computed id, and loops, are known by how many of them stand before them in the file. So each that comes
 * or goes has another address given to all that are behind it.
 */
function areNamedApart(was: SourceTree, now: SourceTree): boolean {
  const isCounted = (tree: SourceTree) => tree.positional().length > 0
  return !isCounted(was) && !isCounted(now) && was.loops.length === now.loops.length
}

/** What siblings are that stand at `start` of a file; nothing unless each of them is made for itself. */
function readAlone(
  tree: SourceTree,
  start: number,
  file: string,
  { script, source, values }: Module,
): ReadAlone | undefined {
  const views: ElementViews = {}
  if (markElements(tree, file, views)) return undefined
  const read = new Values(tree.text, values.file)
  const apart = takeValues(tree, read, boundIn(source))
  const [all] = listsIn(read.script)
  const isWhole = all?.room?.start === OPENING.length && all.room.end === tree.text.length - CLOSING.length
  if (tree.elements[0]!.node.children.length > 0 && !isWhole) return undefined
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
  return { siblings: there?.all ?? [], views }
}

function addCount(counts: Map<string, number>, id: string, by: number): void {
  const count = (counts.get(id) ?? 0) + by
  if (count > 0) counts.set(id, count)
  else counts.delete(id)
}
