// A ripple gives every clip behind it other times. Nothing in their source is new then but numbers in the props of
// elements: only those are read.

import type { Stretch } from "../../edit/source/tree"
import { codeOf, type WrittenInert, writtenElement } from "./inerts"
import type { Module } from "./transform"

/** A number as it stands now. */
interface Found extends Stretch {
  value: number
}

const NUMBER = /-?(0|[1-9]\d*)(\.\d+)?/y

/** What a module becomes with this text in place of its own; nothing where more has changed than such numbers. */
export function changeNumbers(module: Module, text: string): Module | undefined {
  const found = numbersIn(text, module)
  if (!found) return undefined
  const renewed = (props: readonly unknown[], places: readonly Stretch[], from = 0) => {
    const numbers = places.map(({ start }) => found.at(from + start))
    let next = 0
    return { numbers, props: props.map((value) => (typeof value === "number" ? numbers[next++]!.value : value)) }
  }
  const inert = (written: WrittenInert): WrittenInert => {
    const { element, inside } = written
    const [start, end] = [written.start + found.shift(written.start), written.end + found.shift(written.end)]
    if (!element) return { ...written, start, end }
    const { numbers, props } = renewed(element.props, element.numbers, written.start)
    const fromStart = numbers.map((place) => ({ start: place.start - start, end: place.end - start }))
    return writtenElement({ start, end }, { tag: element.tag, props, numbers: fromStart }, inside?.map(inert))
  }
  const inerts = new Map(Array.from(module.inerts, ([at, run]) => [at, run.map(inert)]))
  const props = new Map(Array.from(module.props, ([at, { props, numbers }]) => [at, renewed(props, numbers)]))
  const codes = [...module.values.codes]
  for (const [at, run] of inerts) codes[at] = codeOf(run)
  for (const [at, written] of props) codes[at] = JSON.stringify(written.props)
  return { ...module, source: text, inerts, props, values: { ...module.values, codes } }
}

/** Reads the numbers of a module in a text that is else the same. */
function numbersIn(text: string, { source, inerts, props }: Module) {
  const places = [...props.values()].flatMap(({ numbers }) => numbers)
  for (const run of inerts.values()) for (const inert of run) places.push(...numbersOf(inert))
  places.sort((a, b) => a.start - b.start)
  const found = new Map<number, Found>()
  /** Where numbers end that are longer or shorter now, and how much later all behind them stands. */
  const shifts: { end: number; by: number }[] = []
  let [at, now] = [0, 0]
  for (const { start, end } of places) {
    if (!text.startsWith(source.slice(at, start), now)) return undefined
    now += start - at
    NUMBER.lastIndex = now
    const written = NUMBER.exec(text)?.[0]
    if (written === undefined) return undefined
    found.set(start, { start: now, end: now + written.length, value: Number(written) })
    now += written.length
    at = end
    if (now - at !== (shifts.at(-1)?.by ?? 0)) shifts.push({ end, by: now - at })
  }
  if (text.slice(now) !== source.slice(at)) return undefined
  return {
    at: (start: number) => found.get(start)!,
    shift(place: number): number {
      let [from, to] = [0, shifts.length]
      while (from < to) {
        const middle = (from + to) >> 1
        if (shifts[middle]!.end <= place) from = middle + 1
        else to = middle
      }
      return shifts[from - 1]?.by ?? 0
    },
  }
}

function numbersOf({ start, element, inside = [] }: WrittenInert): Stretch[] {
  const own = element?.numbers.map((place) => ({ start: start + place.start, end: start + place.end })) ?? []
  return [...own, ...inside.flatMap(numbersOf)]
}
