// What a source compiles to is code without its values, and the values. Most changes of a source change one of these: a
// number, a colour, a text, a clip. All else that the element transform and the bundler made serves again.

import type { types as t } from "@babel/core"
import { MAKE_INERTS } from "../../../shared/source/tags"
import type { Stretch } from "../../edit/source/tree"
import { CALLS_OF_SCRIPTS } from "./element-transform"

/** Code with marks in the places of its values. */
export interface Script {
  code: string
  values: readonly Value[]
  /** The source without its values. What is alike without them has the same code. */
  shape: string
}

/** Plain code, the props that the source writes out for an element, or siblings. */
export type Value = string | WrittenProps | Siblings

/** Names and values of props in turn, and where the source writes those of them that are numbers. */
export interface WrittenProps {
  props: readonly unknown[]
  numbers: readonly Stretch[]
}

/** Elements and texts that follow one another, each made for itself. */
export interface Siblings<Each extends Sibling = Sibling> {
  all: readonly Each[]
  /** From the end of what stands before them to the start of what stands behind; nothing where others can't just come in. */
  room?: Stretch
}

/** An element or a text that never changes by itself, and where the source writes it. */
export interface WrittenInert extends Stretch {
  /** What an element is. The numbers are counted from its start. */
  element?: WrittenProps & { tag: string }
  /** It as a `Inert` or a text in JSON, up to the first of those in it. */
  json: string
  inside?: Siblings<WrittenInert>
}

/** An element that can change while the composition runs, and where the source writes it. */
export interface WrittenScript extends Stretch {
  script: Script
}

export type Sibling = WrittenInert | WrittenScript

export const isScript = (sibling: Sibling): sibling is WrittenScript => "script" in sibling

export function writtenText({ start, end }: t.Node, text: string): WrittenInert {
  return { start: start!, end: end!, json: quotable(text) }
}

export function writtenElement(
  { start, end }: Stretch,
  element: NonNullable<WrittenInert["element"]>,
  inside?: Siblings<WrittenInert>,
): WrittenInert {
  const json = quotable([element.tag, element.props])
  return inside ? { start, end, element, json: `${json.slice(0, -1)},[`, inside } : { start, end, element, json }
}

/** JSON as it stands between single quotes. */
const quotable = (value: unknown) => JSON.stringify(value).replace(/[\\']/g, "\\$&")

/** What the values of one file are, as code, and what names the file in their marks. */
export interface FileValues {
  file: string
  codes: readonly string[]
}

/** Stands for a value until it is filled in. It passes for a name that is known everywhere. */
const MARK = /\$value_(\w{12})_(\d+)/g

export const mark = (file: string, index: number) => `$value_${file}_${index}`

/** The code for the bundler, which gets all that can change while it runs. The values are left for `fillIn`. */
export function forBundler(script: Script, file: string): { code: string; values: FileValues } {
  const codes: string[] = []
  const later = (code: string) => mark(file, codes.push(code) - 1)
  const codeOf = ({ code, values }: Script): string =>
    code.replace(MARK, (_mark, _file, index) => {
      const value = values[index]!
      if (typeof value === "string") return later(value)
      return "props" in value ? later(JSON.stringify(value.props)) : codeOfAll(value.all)
    })
  const codeOfAll = (all: readonly Sibling[]): string => {
    const parts: string[] = []
    let inerts: WrittenInert[] = []
    const endInerts = () => {
      if (inerts.length > 0) parts.push(later(`${MAKE_INERTS}('[${inerts.map(jsonOf).join()}]')`))
      inerts = []
    }
    for (const sibling of all) {
      if (isScript(sibling)) {
        endInerts()
        parts.push(codeOf(sibling.script))
      } else inerts.push(sibling)
    }
    endInerts()
    return parts.length === 1 ? parts[0]! : `[${parts.join()}]`
  }
  const head = scriptsIn(script).length > 0 ? CALLS_OF_SCRIPTS : ""
  return { code: head + codeOf(script), values: { file, codes } }
}

/** What becomes of a script as its source changes. */
interface Change {
  /** Where something starts now that started there, and where something ends. */
  start(place: number): number
  end(place: number): number
  /** The props of an element, and so those of one that never changes by itself. */
  props(written: WrittenProps): WrittenProps
  inert?(written: WrittenInert, now: WrittenInert): WrittenInert
  /** Siblings that stand now in the place of others. */
  exchange?: { of: Siblings; from: number; to: number; now: readonly Sibling[] }
}

/** A script in whose source that has changed, and nothing else. */
export function changedScript(script: Script, change: Change): Script {
  const siblings = (given: Siblings): Siblings => {
    const { of, from, to, now } = change.exchange ?? { of: undefined, from: 0, to: 0, now: [] }
    const all =
      given === of
        ? [...given.all.slice(0, from).map(sibling), ...now, ...given.all.slice(to).map(sibling)]
        : given.all.map(sibling)
    const { room } = given
    return room ? { all, room: { start: change.end(room.start), end: change.start(room.end) } } : { all }
  }
  const sibling = (given: Sibling): Sibling => {
    const stretch = { start: change.start(given.start), end: change.end(given.end) }
    if (isScript(given)) return { ...stretch, script: changedScript(given.script, change) }
    const inside = given.inside && (siblings(given.inside) as Siblings<WrittenInert>)
    const now = { ...given, ...stretch, ...(inside && { inside }) }
    return change.inert?.(given, now) ?? now
  }
  const value = (given: Value): Value => {
    if (typeof given === "string") return given
    return "props" in given ? change.props(given) : siblings(given)
  }
  const { code, shape, values } = script
  return { code, shape, values: values.map(value) }
}

/** The siblings that stand in a script, each with all beside it. */
export function listsIn({ values }: Script): Siblings[] {
  return values.filter((value): value is Siblings => typeof value === "object" && "all" in value)
}

/** The siblings that stand in one. */
export function listsOf(sibling: Sibling): Siblings[] {
  if (isScript(sibling)) return listsIn(sibling.script)
  return sibling.inside ? [sibling.inside] : []
}

/** The scripts in a script, at any depth. */
export function scriptsIn(script: Script): Script[] {
  const siblings = listsIn(script).flatMap(({ all }) => all)
  return siblings.filter(isScript).flatMap(({ script }) => [script, ...scriptsIn(script)])
}

function jsonOf({ json, inside }: WrittenInert): string {
  return inside ? `${json}${inside.all.map(jsonOf).join()}]]` : json
}

/** Puts the values of all files in the places of their marks. */
export function fillIn(code: string, values: readonly FileValues[]): string {
  const codes = new Map(values.map((of) => [of.file, of.codes]))
  return code.replace(MARK, (mark, file, index) => codes.get(file)?.[index] ?? mark)
}
