import type { types as t } from "@babel/core"
import { canGo, cutSplices } from "./cut"
import { indentUnit, lineBreakOf } from "./layout"
import { parseFile } from "./parse"
import { applySplices, clash, type Splice, shifted } from "./splice"
import { type ElementPlace, type Place, SourceTree } from "./tree"

/** An edit makes a text that the compiler would refuse. */
export class UnparseableError extends Error {
  constructor(
    readonly file: string,
    why: string,
  ) {
    super(`would leave ${file} unparseable: ${why}`)
  }
}

/**
 * One source file while a batch changes it. A parse is what costs time, so most changes wait and go in together: those of
 * props, and with them either removals or insertions. They leave the text that they would leave one by one.
 */
export class SourceFile {
  readonly lineBreak: string
  /** The text as it stands, but for the changes that wait. */
  text: string

  private current?: SourceTree
  private used?: Set<string>
  private unit?: string
  private readonly changed = new Map<Place, readonly Splice[]>()
  private readonly leaving = new Set<Place>()
  private readonly added: Splice[] = []
  private readonly pins = new Map<string, number | undefined>()

  /** Throws when the text does not parse. */
  constructor(
    readonly path: string,
    /** The text as read from disk. */
    readonly before: string,
  ) {
    this.text = before
    this.current = new SourceTree(before, path)
    this.lineBreak = lineBreakOf(before)
  }

  get tree(): SourceTree {
    this.current ??= this.parse(() => new SourceTree(this.text, this.path))
    return this.current
  }

  /** The ids in use, those of insertions that wait included. */
  get ids(): Set<string> {
    this.used ??= this.tree.ids()
    return this.used
  }

  /** One step of the file's indentation. */
  get indentUnit(): string {
    this.unit ??= indentUnit(this.before)
    return this.unit
  }

  /** The element "@<n>" or the loop "~<n>", counted in the file as read if the batch has pinned it. */
  numbered(id: string): Place | undefined {
    const { elements, loops } = this.tree
    const isLoop = id.startsWith("~")
    if (!this.pins.has(id)) return (isLoop ? loops : this.tree.positional())[Number(id.slice(1))]
    return (isLoop ? loops : elements).find(({ node }) => node.start === this.pins.get(id))
  }

  /** Has a number go on naming what it names now, whatever the batch puts in before it or takes away. */
  pin(id: string): void {
    this.pins.set(id, this.numbered(id)?.node.start ?? undefined)
  }

  /** Lets prop changes of an element wait. They refer to the text as it stands. */
  defer(element: ElementPlace, splices: readonly Splice[]): void {
    if (splices.length > 0) this.changed.set(element, splices)
  }

  /** Whether prop changes of an element can't wait beside what does. */
  holds(element: ElementPlace, splices: readonly Splice[]): boolean {
    return this.changed.has(element) || splices.some((splice) => this.meets(splice))
  }

  /** Lets the removal of an element wait. */
  remove(element: ElementPlace): void {
    if (!canGo(element)) throw new UnparseableError(this.path, "the expression around the element needs a value")
    this.leaving.add(element)
  }

  /** Whether a removal that waits takes the place along. */
  isLeaving(place: Place): boolean {
    if (this.leaving.size === 0) return false
    for (let around: Place | undefined = place; around; around = around.up) {
      if (this.leaving.has(around)) return true
    }
    return false
  }

  /** Lets an insertion wait. False when it has to see the text that others leave first. */
  insert(splice: Splice): boolean {
    if (this.meets(splice)) return false
    this.added.push(splice)
    return true
  }

  /** Whether an id belongs to an insertion that waits. */
  isNew(id: string): boolean {
    return this.added.length > 0 && this.ids.has(id) && this.tree.withId(id).length === 0
  }

  /** Takes in what waits. */
  flush(): void {
    const staying = [...this.changed].filter(([element]) => !this.isLeaving(element))
    const outermost = [...this.leaving].filter((element) => !this.isLeaving(element.up!)) as ElementPlace[]
    const splices = staying.flatMap(([, changes]) => changes)
    const rest = [...this.added, ...(outermost.length > 0 ? cutSplices(this.tree, outermost) : [])]
    this.changed.clear()
    this.leaving.clear()
    this.added.length = 0
    if (rest.length > 0) {
      this.change([...splices, ...rest])
    } else if (staying.length > 0) {
      // Tags that parse by themselves parse in their places too: the whole need not be parsed for them.
      const tags = staying.map(([{ node }, changes]) => openingText(this.text, node as t.JSXElement, changes))
      this.parse(() => parseFile(`<>${tags.join("")}</>`, this.path))
      this.replace(splices)
    }
  }

  /** Changes the text as it stands; nothing may be waiting. */
  change(splices: readonly Splice[]): void {
    this.replace(splices)
    this.current = this.tree
  }

  private meets(splice: Splice): boolean {
    for (const changes of this.changed.values()) if (changes.some((other) => clash(splice, other))) return true
    return this.added.some((other) => clash(splice, other) && !(stacks(splice) && stacks(other)))
  }

  private replace(splices: readonly Splice[]): void {
    const text = applySplices(this.text, splices)
    if (text === this.text) return
    for (const [id, position] of this.pins) {
      if (position !== undefined) this.pins.set(id, shifted(position, splices))
    }
    this.text = text
    this.current = undefined
    this.used = undefined
  }

  private parse<T>(parse: () => T): T {
    try {
      return parse()
    } catch (error) {
      throw new UnparseableError(this.path, parserMessage(error))
    }
  }
}

/** Insertions at one place follow each other, but for those that begin a line: each goes right behind its neighbour. */
function stacks({ start, end, text }: Splice): boolean {
  return start === end && !/^\r?\n/.test(text)
}

/** An element with its changed attributes and without its children. */
function openingText(
  text: string,
  { openingElement, closingElement }: t.JSXElement,
  changes: readonly Splice[],
): string {
  const { start, end, name } = openingElement
  const inside = changes.map((change) => ({ ...change, start: change.start - start!, end: change.end - start! }))
  const opening = applySplices(text.slice(start!, end!), inside)
  return closingElement ? `${opening}</${text.slice(name.start!, name.end!)}>` : opening
}

export function firstLine(error: unknown): string {
  return (error instanceof Error ? error.message : String(error)).split("\n")[0]!
}

/** What the parser says, without the file that it begins with. */
export function parserMessage(error: unknown): string {
  return firstLine(error).replace(/^.*?\.[cm]?[jt]sx?: /, "")
}
