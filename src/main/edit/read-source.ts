// Questions about elements as the source writes them. Nothing here writes.

import type { Address } from "../../shared/source/edits"
import { parseTime } from "../../shared/time"
import { Batch } from "./batch"
import { isOneOfSeveral } from "./components/uses"
import { textToCopy } from "./elements/text-to-copy"
import { keepArray, type Range, rangeOf } from "./keep/list"
import { plainNumber, plainValue } from "./plain-value"
import {
  attribute,
  type ElementPlace,
  enclosing,
  literalId,
  loopOf,
  plainString,
  type SourceTree,
  tagOf,
} from "./source/tree"
import { SourceWriter } from "./source/writer"

/** How a plain clip is trimmed, as its source says; every time in seconds. */
export interface PlainTrim {
  sourceIn?: number
  sourceOut?: number
  start?: number
  end?: number
  duration?: number
  playbackRate?: number
}

/** What the source says of a clip and its cut. */
export interface CutClipFacts extends PlainTrim {
  tag: string
  src?: string
  /** The ranges as written; null for a plain clip. */
  keep: Range[] | null
  /** The id of the scene around the clip. */
  scene?: string
  /** Why `keep` can't be edited where it is written. */
  problem?: string
  /** The transcript of captions that follow the clip. */
  captions?: string
}

export async function readCutClip(dir: string, address: Address): Promise<CutClipFacts | { error: string }> {
  try {
    const { file, element } = await new Batch(new SourceWriter(dir)).locate(address)
    return factsOf(file.tree, element)
  } catch (error) {
    return { error: refusal(error) || "no element has that id" }
  }
}

export interface ElementText {
  source: Address
  jsx?: string
  /** Why there is no text. */
  error?: string
  /** The text of another one draws this, too. */
  isWithAnother?: true
  /** A component draws it in several places, where what it becomes can't be written for one of them alone. */
  isDrawn?: true
}

/** The source text of each element. */
export async function serializeElements(dir: string, addresses: readonly Address[]): Promise<ElementText[]> {
  const batch = new Batch(new SourceWriter(dir))
  const found: ElementText[] = []
  const drawn = new Set<Address>()
  for (const source of addresses) {
    try {
      if (drawn.has(source)) {
        found.push({ source, isWithAnother: true })
        continue
      }
      const isDrawn = await isOneOfSeveral(batch, await batch.locateSingle(source))
      const { text, others } = await textToCopy(batch, source, addresses)
      for (const other of others) drawn.add(other)
      found.push({ source, jsx: text, ...(isDrawn && { isDrawn }) })
    } catch (error) {
      found.push({ source, error: refusal(error) })
    }
  }
  return found
}

function refusal(error: unknown): string {
  return (error as Error).message || "no element has that id"
}

function factsOf(tree: SourceTree, element: ElementPlace): CutClipFacts {
  const scene = enclosing(element, (around) => tagOf(around) === "scene")
  const src = plainValue(written(element, "src"))
  const rate = plainNumber(written(element, "playbackRate"))
  const time = (name: string) => timeOf(plainValue(written(element, name)))
  return {
    tag: tagOf(element) ?? "",
    src: typeof src === "string" ? src : undefined,
    ...readKeep(tree, element),
    scene: scene && literalId(scene),
    sourceIn: time("sourceIn"),
    sourceOut: time("sourceOut"),
    start: time("start"),
    end: time("end"),
    duration: time("duration"),
    playbackRate: rate !== undefined && rate > 0 ? rate : undefined,
    captions: captionsOf(tree, element),
  }
}

function readKeep(tree: SourceTree, element: ElementPlace): Pick<CutClipFacts, "keep" | "problem"> {
  const loop = loopOf(element) && "it is rendered by a loop; unroll the loop first"
  try {
    const list = keepArray(tree, element)
    if (!list) return { keep: null, problem: loop }
    const ranges = list.elements.map(rangeOf)
    const bad = ranges.indexOf(undefined)
    if (bad < 0) return { keep: ranges as Range[], problem: loop }
    const entry = list.elements[bad]
    const problem = `keep entry ${entry ? tree.source(entry) : ""} is not a plain [in, out] pair of numbers`
    return { keep: ranges.slice(0, bad) as Range[], problem: loop ?? problem }
  } catch (error) {
    return { keep: null, problem: loop ?? (error as Error).message }
  }
}

/** What stands behind the equals sign of an attribute, without the braces. */
function written(element: ElementPlace, name: string) {
  const value = attribute(element, name)?.value
  return value?.type === "JSXExpressionContainer" ? value.expression : value
}

function timeOf(value: number | string | undefined): number | undefined {
  try {
    return parseTime(value)
  } catch {
    return undefined
  }
}

function captionsOf(tree: SourceTree, clip: ElementPlace): string | undefined {
  const id = literalId(clip)
  const captions = tree.elements.find(
    (element) => id !== undefined && tagOf(element) === "captions" && plainString(element, "follow") === id,
  )
  return captions && plainString(captions, "src")
}
