import type { types as t } from "@babel/core"
import { cutSplices, isMarkup } from "./cut"
import { isBlank, lineStart, nextLine } from "./layout"
import { applySplices, clash, type Splice } from "./splice"
import type { ElementPlace, Place, SourceTree } from "./tree"

/** A markup on its way into a parent: the change that brings it, where it stands in the text of that, and how deep. */
export interface Newcomer {
  parent: t.JSXElement
  splice: Splice
  from: number
  to: number
  indentation: string
}

/**
 * Changes that were all planned on one text and go into it together, since each new text costs a parse. They leave the
 * text that they would leave one by one; a change that can't wait for that is turned away.
 */
export class PendingChanges {
  private readonly props = new Map<Place, readonly Splice[]>()
  /** The same by their stretch of the text: a batch can change thousands of elements, and asks for each what it meets. */
  private readonly byStretch = new Map<number, Splice[]>()
  private readonly leaving = new Set<Place>()
  private readonly replaced = new Set<Place>()
  private readonly added: Splice[] = []
  /** By their ids. */
  private readonly newcomers = new Map<string, Newcomer>()

  constructor(private readonly tree: SourceTree) {}

  /** Whether prop changes of an element can't wait beside what does. */
  holds(element: ElementPlace, splices: readonly Splice[]): boolean {
    return this.props.has(element) || splices.some((splice) => this.meets(splice))
  }

  /** Adds changes of an element's tag, and of a list elsewhere that the tag names. */
  defer(element: ElementPlace, splices: readonly Splice[]): void {
    if (splices.length === 0) return
    const { start, end } = element.node.openingElement
    const isInTag = (splice: Splice) => splice.start >= start! && splice.end <= end!
    this.props.set(element, splices.filter(isInTag))
    for (const splice of splices.filter(isInTag)) {
      for (const stretch of stretchesOf(splice)) {
        this.byStretch.set(stretch, [...(this.byStretch.get(stretch) ?? []), splice])
      }
    }
    this.added.push(...splices.filter((splice) => !isInTag(splice)))
  }

  /** Adds a removal. False when it has to see the text that others leave first. */
  remove(element: ElementPlace): boolean {
    if (this.added.length > 0 && !this.isApart(element)) return false
    this.leaving.add(element)
    return true
  }

  /** Adds an insertion. False as for a removal. */
  insert(newcomer: Newcomer, id: string): boolean {
    const { splice, parent } = newcomer
    if (this.meets(splice) || !this.isClear(splice) || this.isEmptied(parent)) return false
    // Who comes later to the same neighbour stands closer to it.
    if (isBehind(splice)) this.added.unshift(splice)
    else this.added.push(splice)
    this.newcomers.set(id, newcomer)
    return true
  }

  newcomer(id: string): Newcomer | undefined {
    return this.newcomers.get(id)
  }

  /** Adds lines beside a newcomer. */
  insertBeside(neighbour: Newcomer, lines: string, lineBreak: string, isAfter: boolean, id: string): void {
    const { splice, indentation } = neighbour
    const gap = lineBreak + indentation
    const at = isAfter ? neighbour.to : neighbour.from
    const text = isAfter ? gap + lines : lines + gap
    splice.text = splice.text.slice(0, at) + text + splice.text.slice(at)
    for (const other of this.newcomers.values()) {
      if (other.splice !== splice || other.from < at) continue
      other.from += text.length
      other.to += text.length
    }
    const from = isAfter ? at + gap.length : at
    this.newcomers.set(id, { ...neighbour, from, to: from + lines.length })
  }

  /** The source of a node with what waits in it. */
  sourceOf({ start, end }: t.Node): string {
    const inside = [...this.props.values()].flat().filter((splice) => splice.start >= start! && splice.end <= end!)
    const moved = inside.map((splice) => ({ ...splice, start: splice.start - start!, end: splice.end - start! }))
    return applySplices(this.tree.text.slice(start!, end!), moved)
  }

  /** Puts what was made of an element's `sourceOf` in its place. False as for a removal. */
  replace(element: ElementPlace, text: string): boolean {
    const { start, end } = element.node
    const splice = { start: start!, end: end!, text }
    if (this.added.some((other) => this.sharesLines(element, other)) || !this.isClear(splice)) return false
    for (const place of this.props.keys()) if (isWithin(place, new Set([element]))) this.props.delete(place)
    this.added.push(splice)
    this.replaced.add(element)
    return true
  }

  /** Adds the removal of an element together with its insertion elsewhere. False as for a removal. */
  move(element: ElementPlace, newcomer: Newcomer, id: string): boolean {
    const isChanged = [...this.props.keys(), ...this.leaving].some((place) => isWithin(place, new Set([element])))
    if (isChanged || !this.isApart(element) || this.sharesLines(element, newcomer.splice)) return false
    if (!this.insert(newcomer, id)) return false
    this.leaving.add(element)
    return true
  }

  /** Whether a place goes with an element that leaves. */
  isLeaving(place: Place): boolean {
    return this.leaving.size > 0 && isWithin(place, this.leaving)
  }

  /** Whether a place is another one, or none, in the text to come. */
  isPassing(place: Place): boolean {
    return this.isLeaving(place) || isWithin(place, this.replaced)
  }

  get isEmpty(): boolean {
    return this.props.size + this.leaving.size + this.added.length === 0
  }

  /** Whether elements come in, so that one may be missing where it is looked for. */
  get hasAdditions(): boolean {
    return this.added.length > 0
  }

  /** All changes, for the text that they were planned on. */
  splices(): Splice[] {
    const outermost = [...this.leaving].filter(({ up }) => !this.isLeaving(up!)) as ElementPlace[]
    return [...this.staying().flatMap(([, changes]) => changes), ...this.added, ...cutSplices(this.tree, outermost)]
  }

  /**
   * The changed elements without what is in them, and those that come in, when nothing else changes but that some leave
   * their siblings. If these parse by themselves, they parse in their places too; those that only got other numbers do so
   * in any case.
   */
  changedMarkup(): string | undefined {
    const newcomers = new Set(Array.from(this.newcomers.values(), ({ splice }) => splice))
    const isAmongSiblings =
      [...this.leaving].every(({ up }) => isMarkup(up!.node)) &&
      this.added.every((splice) => splice.start === splice.end && newcomers.has(splice))
    if (!isAmongSiblings) return undefined
    const tags = this.staying()
      .filter(([, changes]) => !changes.every(isNumber))
      .map(([{ node }, changes]) => tagText(this.tree.text, node as t.JSXElement, changes))
    return [...tags, ...this.added.map(({ text }) => text)].join("")
  }

  private staying() {
    return [...this.props].filter(([element]) => !this.isLeaving(element))
  }

  private meets(splice: Splice): boolean {
    const near = stretchesOf(splice).flatMap((stretch) => this.byStretch.get(stretch) ?? [])
    if (near.some((other) => clash(splice, other))) return true
    const follow = (other: Splice) => (stacks(splice) && stacks(other)) || (isBehind(splice) && isBehind(other))
    return this.added.some((other) => clash(splice, other) && !follow(other))
  }

  /** Whether a change touches the lines of an element, all of which may go with it. */
  private sharesLines({ node }: Place, { start, end }: Splice): boolean {
    const { text } = this.tree
    return start <= nextLine(text, node.end!) && end >= lineStart(text, node.start!)
  }

  /** Whether an element can leave beside what comes in: it has its lines for itself, and its parent keeps others. */
  private isApart(element: ElementPlace): boolean {
    const { up } = element
    if (up!.node.type !== "JSXElement") return false
    return !this.isEmptied(up!.node, element.node) && this.added.every((other) => !this.sharesLines(element, other))
  }

  /** Whether a change touches no line that may go with an element. */
  private isClear(splice: Splice): boolean {
    return [...this.leaving].every((place) => !this.sharesLines(childAround(place), splice))
  }

  /** Whether all children of an element leave, so that it closes itself. */
  private isEmptied({ children }: t.JSXElement, without?: t.Node): boolean {
    const gone = new Set([without, ...Array.from(this.leaving, (place) => childAround(place).node)])
    const isGone = (child: t.Node) => gone.has(child)
    return children.some(isGone) && children.every((child) => isGone(child) || isBlank(this.tree.source(child)))
  }
}

/** The child of the nearest element that holds a place, such as the braces of a condition. */
function childAround(place: Place): Place {
  let child = place
  while (child.up && !isMarkup(child.up.node)) child = child.up
  return child
}

function isWithin(place: Place, elements: ReadonlySet<Place>): boolean {
  for (let around: Place | undefined = place; around; around = around.up) if (elements.has(around)) return true
  return false
}

const STRETCH = 256

/** The stretches of a text that a change touches, by their numbers. */
function stretchesOf({ start, end }: Splice): number[] {
  const first = Math.floor(start / STRETCH)
  return Array.from({ length: Math.floor(end / STRETCH) - first + 1 }, (_, i) => first + i)
}

/** Whether a value gives way to a number. */
const isNumber = ({ start, end, text }: Splice) => end > start && /^\{-?\d+(\.\d+)?\}$/.test(text)

/** Insertions at one place follow each other, but for those that begin a line. */
function stacks({ start, end, text }: Splice): boolean {
  return start === end && !/^\r?\n/.test(text)
}

/** Whether an insertion brings lines right behind a neighbour. */
function isBehind({ start, end, text }: Splice): boolean {
  return start === end && /^\r?\n/.test(text) && /\S$/.test(text)
}

function tagText(text: string, { openingElement, closingElement }: t.JSXElement, changes: readonly Splice[]): string {
  const { start, end, name } = openingElement
  const inside = changes.map((change) => ({ ...change, start: change.start - start!, end: change.end - start! }))
  const opening = applySplices(text.slice(start!, end!), inside)
  return closingElement ? `${opening}</${text.slice(name.start!, name.end!)}>` : opening
}
