// A ripple gives every clip behind it other times. Nothing in their source is new then but numbers in the props of
// elements: only those are read.

import type { Stretch } from "../../edit/source/tree"
import { changeSiblings } from "./change-siblings"
import { changedScript, isScript, type Script, type Sibling, writtenElement } from "./script"
import { type Module, withScript } from "./transform"

/** A number as it stands now. */
interface Found extends Stretch {
  value: number
}

const NUMBER = /-?(0|[1-9]\d*)(\.\d+)?/y
const LAST_NUMBER = /-?(0|[1-9]\d*)(\.\d+)?$/
const LONGEST_NUMBER = 30

/** What a module becomes with this text in place of its own; nothing where more has changed than such numbers. */
export function changeNumbers(module: Module, text: string): Module | undefined {
  const found = readNumbers(text, module)
  if (!found) return undefined
  const renewed = (props: readonly unknown[], places: readonly Stretch[], from = 0) => {
    const numbers = places.map(({ start }) => found.at(from + start))
    let next = 0
    return { numbers, props: props.map((value) => (typeof value === "number" ? numbers[next++]!.value : value)) }
  }
  const move = (place: number) => place + found.shift(place)
  const script = changedScript(module.script, {
    start: move,
    end: move,
    props: ({ props, numbers }) => renewed(props, numbers),
    inert({ start: from, element }, now) {
      if (!element) return now
      const { start, inside } = now
      const { numbers, props } = renewed(element.props, element.numbers, from)
      const fromStart = numbers.map((place) => ({ start: place.start - start, end: place.end - start }))
      if (props.every((value, i) => value === element.props[i])) {
        return { ...now, element: { ...element, numbers: fromStart } }
      }
      return writtenElement(now, { tag: element.tag, props, numbers: fromStart }, inside)
    },
  })
  return withScript({ ...module, source: text }, script)
}

/**
 * What a module becomes where a few siblings are others, too: a ripple takes something out or puts something in. Nothing
 * where more has changed.
 */
export function changeNumbersAround(module: Module, text: string, file: string): Module | undefined {
  const { start, end, now } = changeAmongNumbers(text, module)
  const between = text.slice(0, now.start) + module.source.slice(start, end) + text.slice(now.end)
  const renewed = changeNumbers(module, between)
  return renewed && changeSiblings(renewed, text, file)
}

/** The one stretch of a source outside of which a text differs in nothing but numbers, and where that is `now`. */
function changeAmongNumbers(text: string, module: Module): Stretch & { now: Stretch } {
  const { source } = module
  const places = placesIn(module)
  let [start, startNow] = [0, 0]
  for (const place of places) {
    NUMBER.lastIndex = startNow + place.start - start
    if (!text.startsWith(source.slice(start, place.start), startNow) || !NUMBER.test(text)) break
    start = place.end
    startNow = NUMBER.lastIndex
  }
  let [end, endNow] = [source.length, text.length]
  for (const place of places.toReversed()) {
    const behind = endNow - (end - place.end)
    if (place.start < start || behind <= startNow || !text.endsWith(source.slice(place.end, end), endNow)) break
    const written = LAST_NUMBER.exec(text.slice(Math.max(startNow, behind - LONGEST_NUMBER), behind))?.[0]
    if (written === undefined) break
    end = place.start
    endNow = behind - written.length
  }
  return { start, end, now: { start: startNow, end: endNow } }
}

/** Where a module has its numbers. */
function placesIn({ script }: Module): Stretch[] {
  return numbersIn(script).sort((a, b) => a.start - b.start)
}

function numbersIn({ values }: Script): Stretch[] {
  return values.flatMap((value) => {
    if (typeof value === "string") return []
    return "props" in value ? [...value.numbers] : value.all.flatMap(numbersOf)
  })
}

function numbersOf(sibling: Sibling): Stretch[] {
  if (isScript(sibling)) return numbersIn(sibling.script)
  const { start, element, inside } = sibling
  const own = element?.numbers.map((place) => ({ start: start + place.start, end: start + place.end })) ?? []
  return inside ? [...own, ...inside.all.flatMap(numbersOf)] : own
}

/** Reads the numbers of a module in a text that is else the same. */
function readNumbers(text: string, module: Module) {
  const { source } = module
  const found = new Map<number, Found>()
  /** Where numbers end that are longer or shorter now, and how much later all behind them stands. */
  const shifts: { end: number; by: number }[] = []
  let [at, now] = [0, 0]
  for (const { start, end } of placesIn(module)) {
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
