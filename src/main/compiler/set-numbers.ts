// A ripple gives thousands of clips other times. The last build knows where these stand, so they change there, and nothing
// of the source is read for them.

import { splitAddress } from "../../shared/source/address"
import type { Address, Edit, SetEdit } from "../../shared/source/edits"
import { attributeValue } from "../edit/literal"
import type { PlanJob } from "../edit/plan-edits"
import { applySplices, type Splice } from "../edit/source/splice"
import { type ChangedFile, readSource } from "../edit/source/writer"
import { moduleOf } from "./bundle"
import { type WrittenNumbers, writtenNumbers } from "./source/written-numbers"

/** A batch of which some edits are made. */
interface Begun {
  begun: ChangedFile[]
  left: Edit[]
}

/** A source as it was bundled last. */
interface KnownSource {
  text: string
  numbers: ReadonlyMap<Address, WrittenNumbers>
  /** By where they start: of two for one number, the later counts. */
  splices: Map<number, Splice>
}

/** Makes those edits of a batch that only put numbers in the places of others. */
export async function setNumbers({ dir, edits }: PlanJob): Promise<Begun> {
  const sources = await knownSources(dir, edits.filter(isSet))
  const left: Edit[] = []
  const leftElements = new Set<Address>()
  let isOrdered = false
  for (const edit of edits) {
    const source = isSet(edit) && !isOrdered && !leftElements.has(edit.source) && sources.get(fileOf(edit))
    const splices = source && numberSplices(source, edit as SetEdit)
    if (splices) for (const splice of splices) source.splices.set(splice.start, splice)
    else {
      left.push(edit)
      if (isSet(edit)) leftElements.add(edit.source)
      // What others take away or write anew can't be changed any more, and whoever tries has to hear of it.
      else isOrdered ||= edit.kind !== "insert"
    }
  }
  const begun = Array.from(sources, ([file, { text, splices }]) => {
    return { file, text: applySplices(text, [...splices.values()]), before: text }
  })
  return { begun: begun.filter(({ text, before }) => text !== before), left }
}

const isSet = (edit: Edit): edit is SetEdit => edit.kind === "set"

const fileOf = ({ source }: SetEdit) => splitAddress(source)?.path ?? ""

async function knownSources(dir: string, sets: readonly SetEdit[]): Promise<Map<string, KnownSource>> {
  const files = [...new Set(sets.map(fileOf))]
  const texts = await Promise.all(files.map((file) => readSource(dir, file)))
  const sources = new Map<string, KnownSource>()
  for (const [i, file] of files.entries()) {
    const text = texts[i]
    const module = text == null ? undefined : moduleOf(file, text)
    if (module) sources.set(file, { text: module.source, numbers: writtenNumbers(module), splices: new Map() })
  }
  return sources
}

/** Nothing for an edit that does more than that. */
function numberSplices({ text, numbers }: KnownSource, { source, props = {}, text: words }: SetEdit) {
  const places = numbers.get(source)
  if (!places || words !== undefined) return undefined
  const splices: Splice[] = []
  for (const name in props) {
    const place = places.get(name)
    const value = typeof props[name] === "number" ? attributeValue(name, props[name]) : undefined
    if (!place || !value || !/^\{-?\d+(\.\d+)?\}$/.test(value)) return undefined
    const braces = { start: place.start - 1, end: place.end + 1 }
    if (text[braces.start] !== "{" || text[place.end] !== "}") return undefined
    splices.push({ ...braces, text: value })
  }
  return splices
}
