import type { types as t } from "@babel/core"
import { cutSplices } from "./cut"
import { isBlank, lineStart, nextLine } from "./layout"
import { applySplices, clash, type Splice } from "./splice"
import type { ElementPlace, Place, SourceTree } from "./tree"

/**
 * Changes that were all planned on one text and go into it together, since each new text costs a parse: those of props,
 * and with them either removals, insertions or moves. They leave the text that they would leave one by one; a change
 * that can't wait for that is turned away.
 */
export class PendingChanges {
  private readonly props = new Map<Place, readonly Splice[]>()
  private readonly leaving = new Set<Place>()
  private readonly added: Splice[] = []

  constructor(private readonly tree: SourceTree) {}

  /** Whether prop changes of an element can't wait beside what does. */
  holds(element: ElementPlace, splices: readonly Splice[]): boolean {
    return this.props.has(element) || splices.some((splice) => this.meets(splice))
  }

  defer(element: ElementPlace, splices: readonly Splice[]): void {
    if (splices.length > 0) this.props.set(element, splices)
  }

  remove(element: ElementPlace): void {
    this.leaving.add(element)
  }

  /** Adds an insertion. False when it has to see the text that others leave first. */
  insert(splice: Splice): boolean {
    if (this.meets(splice)) return false
    this.added.push(splice)
    return true
  }

  /** Adds the removal of an element together with its insertion elsewhere. False as for an insertion. */
  move(element: ElementPlace, splice: Splice): boolean {
    const isChanged = [...this.props.keys(), ...this.leaving].some((place) => isWithin(place, new Set([element])))
    const isApart =
      this.added.concat(splice).every((other) => !this.sharesLines(element, other)) &&
      [...this.leaving].every((other) => !this.sharesLines(other, splice))
    if (isChanged || !isApart || !this.hasOthers(element) || !this.insert(splice)) return false
    this.leaving.add(element)
    return true
  }

  /** Whether a place goes with an element that leaves. */
  isLeaving(place: Place): boolean {
    return this.leaving.size > 0 && isWithin(place, this.leaving)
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
   * The changed elements without what is in them, when nothing but props changes. If these parse by themselves, they
   * parse in their places too.
   */
  changedTags(): string | undefined {
    if (this.leaving.size > 0 || this.added.length > 0) return undefined
    return this.staying()
      .map(([{ node }, changes]) => tagText(this.tree.text, node as t.JSXElement, changes))
      .join("")
  }

  private staying() {
    return [...this.props].filter(([element]) => !this.isLeaving(element))
  }

  private meets(splice: Splice): boolean {
    for (const changes of this.props.values()) if (changes.some((other) => clash(splice, other))) return true
    return this.added.some((other) => clash(splice, other) && !(stacks(splice) && stacks(other)))
  }

  /** Whether a change touches the lines of an element, all of which may go with it. */
  private sharesLines({ node }: Place, { start, end }: Splice): boolean {
    const { text } = this.tree
    return start <= nextLine(text, node.end!) && end >= lineStart(text, node.start!)
  }

  /** Whether something stays beside an element, so that its parent does not close itself. */
  private hasOthers({ node, up }: ElementPlace): boolean {
    if (up!.node.type !== "JSXElement") return false
    const gone = new Set([node, ...[...this.leaving].map((place) => place.node)])
    return up!.node.children.some((child) => !gone.has(child) && !isBlank(this.tree.source(child)))
  }
}

function isWithin(place: Place, elements: ReadonlySet<Place>): boolean {
  for (let around: Place | undefined = place; around; around = around.up) if (elements.has(around)) return true
  return false
}

/** Insertions at one place follow each other, but for those that begin a line: each goes right behind its neighbour. */
function stacks({ start, end, text }: Splice): boolean {
  return start === end && !/^\r?\n/.test(text)
}

function tagText(text: string, { openingElement, closingElement }: t.JSXElement, changes: readonly Splice[]): string {
  const { start, end, name } = openingElement
  const inside = changes.map((change) => ({ ...change, start: change.start - start!, end: change.end - start! }))
  const opening = applySplices(text.slice(start!, end!), inside)
  return closingElement ? `${opening}</${text.slice(name.start!, name.end!)}>` : opening
}
