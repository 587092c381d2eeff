import { indentUnit, lineBreakOf } from "./layout"
import { parseFile } from "./parse"
import { PendingChanges } from "./pending"
import { applySplices, type Splice, shifted } from "./splice"
import { type Place, SourceTree, type Stretch } from "./tree"

/** An edit makes a text that the compiler would refuse. */
export class UnparseableError extends Error {
  constructor(
    readonly file: string,
    why: string,
  ) {
    super(`would leave ${file} unparseable: ${why}`)
  }
}

/** What a batch has nothing to do with of a file. */
export interface PassedOver {
  /** They stand among the children of elements. */
  stretches: readonly Stretch[]
  /** All ids of the file. */
  ids: readonly string[]
}

const NOTHING: PassedOver = { stretches: [], ids: [] }

/** One source file while a batch changes it. */
export class SourceFile {
  readonly lineBreak: string
  /** The text as it stands, but for the changes that wait. */
  text: string
  /** How often that has changed. */
  changes = 0

  private current?: { tree: SourceTree; pending: PendingChanges; ids?: Set<string> }
  private unit?: string
  private passedOver: readonly Stretch[]
  private readonly hiddenIds: readonly string[]
  private readonly pins = new Map<string, number | undefined>()

  /** Throws when the text does not parse. */
  constructor(
    readonly path: string,
    /** The text as read from disk. */
    readonly before: string,
    { stretches, ids }: PassedOver = NOTHING,
  ) {
    this.text = before
    this.lineBreak = lineBreakOf(before)
    this.passedOver = stretches
    this.current = this.read()
    const seen = this.tree.ids()
    this.hiddenIds = ids.filter((id) => !seen.has(id))
  }

  get tree(): SourceTree {
    return this.now.tree
  }

  /** The changes that wait to go in together. */
  get pending(): PendingChanges {
    return this.now.pending
  }

  /** The ids in use, to which those of waiting insertions are added. */
  get ids(): Set<string> {
    this.now.ids ??= new Set([...this.hiddenIds, ...this.tree.ids()])
    return this.now.ids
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

  /** Keeps an eye on a place in the text, whatever changes around it. */
  follow(name: string, position: number): void {
    this.pins.set(name, position)
  }

  /** Where that is now; nothing when what stood there was taken out or replaced. */
  followed(name: string): number | undefined {
    return this.pins.get(name)
  }

  /** By which name the place is followed that is here now. */
  nameAt(position: number): string | undefined {
    for (const [name, at] of this.pins) if (at === position && !/^[@~]/.test(name)) return name
    return undefined
  }

  /** Takes in what waits. */
  flush(): void {
    if (!this.current) return
    const { pending } = this.current
    const markup = pending.changedMarkup()
    if (markup === undefined) this.change(pending.splices())
    else if (!pending.isEmpty) {
      if (markup) this.parse(() => parseFile(`<>${markup}</>`, this.path))
      this.replace(pending.splices())
    }
  }

  /** Changes the text as it stands; nothing may be waiting. */
  change(splices: readonly Splice[]): void {
    this.replace(splices)
    this.current = this.parse(() => this.read())
  }

  /** Moves lines to another line, with all that is followed in them. */
  moveLines({ start, end }: Stretch, to: number): void {
    const [from, middle, until] = to < start ? [to, start, end] : [start, end, to]
    const moved = (position: number) => {
      if (position < from || position >= until) return position
      return position < middle ? position + until - middle : position - (middle - from)
    }
    for (const [id, position] of this.pins) if (position !== undefined) this.pins.set(id, moved(position))
    this.passedOver = this.passedOver.flatMap((stretch) => {
      const [start, end] = [moved(stretch.start), moved(stretch.end - 1) + 1]
      return end - start === stretch.end - stretch.start ? { start, end } : []
    })
    const { text } = this
    this.text = text.slice(0, from) + text.slice(middle, until) + text.slice(from, middle) + text.slice(until)
    this.changes++
    this.current = this.parse(() => this.read())
  }

  private get now() {
    this.current ??= this.parse(() => this.read())
    return this.current
  }

  private read() {
    const tree = new SourceTree(this.text, this.path, this.passedOver)
    return { tree, pending: new PendingChanges(tree) }
  }

  private replace(splices: readonly Splice[]): void {
    for (const [id, position] of this.pins) {
      if (position !== undefined) this.pins.set(id, shifted(position, splices))
    }
    this.passedOver = this.passedOver.flatMap((stretch) => {
      const [start, end] = [shifted(stretch.start, splices), shifted(stretch.end, splices)]
      const isWhole = start !== undefined && end !== undefined && end - start === stretch.end - stretch.start
      return isWhole ? { start, end } : []
    })
    this.text = applySplices(this.text, splices)
    this.changes++
    this.current = undefined
  }

  private parse<T>(parse: () => T): T {
    try {
      return parse()
    } catch (error) {
      throw new UnparseableError(this.path, parserMessage(error))
    }
  }
}

export function firstLine(error: unknown): string {
  return (error instanceof Error ? error.message : String(error)).split("\n")[0]!
}

/** What the parser says, without the file that it begins with. */
export function parserMessage(error: unknown): string {
  return firstLine(error).replace(/^.*?\.[cm]?[jt]sx?: /, "")
}
