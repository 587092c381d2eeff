import type { types as t } from "@babel/core"
import { keyIn, numberIn, splitAddress, splitDrawn } from "../../shared/source/address"
import type { Address, Edit, ReplacedValue, SetEdit } from "../../shared/source/edits"
import type { SourceFile } from "./source/file"
import type { Newcomer } from "./source/pending"
import { type ElementPlace, isElement, loopOf, type Place } from "./source/tree"
import type { SourceWriter } from "./source/writer"

/** One edit can't be made. Without a reason, nothing has its address. */
export class Skip extends Error {
  constructor(readonly reason = "") {
    super(reason)
  }
}

/** What a loop renders is written once for all, so that no edit reaches it alone. */
export class InLoop extends Skip {
  constructor(
    reason: string,
    readonly found?: Located,
  ) {
    super(reason)
  }
}

export function refuse(reason?: string): never {
  throw new Skip(reason)
}

/** An element found by an address, good until its file's text changes. */
export interface Located {
  file: SourceFile
  element: ElementPlace
  /** What the address says of which drawing of the element is meant: the uses of components around it, or its key. */
  uses?: readonly string[]
  key?: string
}

const WAITING: ReadonlySet<string> = new Set<Edit["kind"]>(["set", "keep", "remove", "insert", "move", "unwrap"])

/** One attempt at a batch: its files, and what earlier edits answered to later ones. */
export class Batch {
  /** Where pending ids, elements known by position and elements that changed files are now. */
  readonly ids = new Map<Address, Address>()
  readonly inserted: Address[] = []
  readonly replaced: ReplacedValue[] = []
  /** What is said of single drawings of elements, which overrides keep. */
  readonly beside: SetEdit[] = []
  /** Uses of components that came in, with ids that they have only until the end. */
  readonly newUses: { file: SourceFile; id: string }[] = []
  readonly inLoops: string[] = []
  /** One of these loops can't be unrolled. */
  hasFixedLoop = false
  /** The uses of components as they were found last. */
  readonly knownUses = new Map<t.Function, { state: number; uses: readonly Located[] }>()
  /** The files that the edit being made has reached: if it fails, they are given up. */
  readonly reached = new Set<string>()

  /** What has left already: the use of a component, and all that it drew with it. */
  readonly gone = new Set<Address>()
  #leaving: ReadonlySet<Address> | undefined

  constructor(
    readonly writer: SourceWriter,
    /** All elements that the batch takes away. */
    readonly leaving: readonly Address[] = [],
  ) {}

  /** Whether what is written there goes, wherever it is drawn. */
  isLeaving(written: Address): boolean {
    this.#leaving ??= new Set(this.leaving.map((address) => splitDrawn(address).written))
    return this.#leaving.has(written)
  }

  /**
   * Whether an edit can be planned on the text as it stood before those that wait. What comes in must have done so
   * before it is named, but as the neighbour of another newcomer.
   */
  canWait(edit: Edit): boolean {
    if (!WAITING.has(edit.kind) || (edit.kind === "set" && typeof edit.text === "string")) return false
    const isNeighbour = (address: Address) =>
      edit.kind === "insert" && address !== edit.parent && this.newcomer(address) !== undefined
    return !addressesIn(edit).some((address) => address && this.isComing(address) && !isNeighbour(address))
  }

  async locate(given: Address): Promise<Located> {
    const { path, id, uses } = splitAddress(this.ids.get(given) ?? given) ?? refuse("not an element address")
    const file = await this.open(path, "no such file")
    return { file, element: elementAt(file, id), uses, key: keyIn(id) }
  }

  /** An element that is written for itself, not rendered by a loop. */
  async locateSingle(given: Address, reason = "loop"): Promise<Located> {
    const found = await this.locate(given)
    if (loopOf(found.element)) throw new InLoop(reason, found)
    return found
  }

  async open(path: string, missing = "file not editable"): Promise<SourceFile> {
    const file = await this.writer.file(path)
    if (!file) return refuse(this.writer.isBroken(path) ? "file not editable" : missing)
    this.reached.add(file.path)
    return file
  }

  /** Tells later edits and the caller where a new element is. */
  answerNew(source: string | undefined, address: Address): void {
    this.inserted.push(address)
    if (source) this.ids.set(source, address)
  }

  /** Has every address that led to an element lead to where it went. */
  answerMoved(given: Address, from: Address, to: Address): void {
    for (const [address, answer] of this.ids) if (answer === from) this.ids.set(address, to)
    this.ids.set(from, to).set(given, to)
  }

  /** The element that an address names while it waits to come in. */
  newcomer(given: Address | undefined): Newcomer | undefined {
    const { path, id } = splitAddress((given && this.ids.get(given)) ?? given ?? "") ?? {}
    return path && id ? this.writer.opened(path)?.pending.newcomer(id) : undefined
  }

  /** Whether an address names what an insertion or a move that waits puts in its place. */
  private isComing(given: Address): boolean {
    const { path, id } = splitAddress(this.ids.get(given) ?? given) ?? {}
    const file = path ? this.writer.opened(path) : undefined
    if (!file || !id || !file.pending.hasAdditions) return false
    const places = placesAt(file, id)
    return places.length > 0 ? places.some((place) => file.pending.isPassing(place)) : file.ids.has(id)
  }
}

export function elementAt(file: SourceFile, id: string): ElementPlace {
  if (numberIn(id)?.startsWith("~")) throw new InLoop("a loop is not an element")
  const [place, ...others] = placesAt(file, id).filter((found) => !file.pending.isLeaving(found))
  if (others.length > 0) refuse("ambiguous id")
  return isElement(place) ? place : refuse()
}

function placesAt(file: SourceFile, id: string): readonly Place[] {
  const number = numberIn(id)
  if (!number) return file.tree.withId(id)
  const place = file.numbered(number)
  return place ? [place] : []
}

/** The addresses that an edit names. */
export function addressesIn(edit: Edit): (Address | undefined)[] {
  switch (edit.kind) {
    case "variable":
      return []
    case "insert":
      return [edit.parent, edit.before, edit.after]
    case "move":
      return [edit.source, edit.parent, edit.before, edit.after]
    case "wrap":
      return edit.sources
    default:
      return [edit.source]
  }
}
