// An animation can show one of its compositions in many places, which again shows others in many places, and repeat a shape
// a thousand times in each of a thousand groups: a few lines then stand for more than any player can draw, and the window
// that tries hangs.

import { isRecord } from "../is-record"

/** Shapes. Players take about a second for so many. */
const SHOWN_MAX = 1_000_000
/** A layer takes as long as so many shapes. */
const LAYER = 20
/** Players repeat a shape no more often. */
const COPIES_MAX = 1024
const DEEPEST = 500

/** Whether a Lottie file shows far more than is written in it. */
export function isEndlessAnimation({ layers, assets }: Record<string, unknown>): boolean {
  const compositions = new Map(listOf(assets).map(({ id, layers }) => [id, listOf(layers)]))
  const known = new Map<unknown, number>()
  const drawComposition = (id: unknown, depth: number): number => {
    const drawn = known.get(id)
    if (drawn !== undefined) return drawn
    // One that shows itself is left out by players.
    known.set(id, 0)
    const sum = drawLayers(compositions.get(id) ?? [], depth)
    known.set(id, sum)
    return sum
  }
  const drawLayers = (layers: Record<string, unknown>[], depth: number): number => {
    if (depth > DEEPEST) return Infinity
    return layers.reduce((sum, { refId, shapes }) => {
      return sum + LAYER + drawShapes(shapes, 0) + (refId === undefined ? 0 : drawComposition(refId, depth + 1))
    }, 0)
  }
  return drawLayers(listOf(layers), 0) > SHOWN_MAX
}

function drawShapes(shapes: unknown, depth: number): number {
  if (depth > DEEPEST) return Infinity
  let drawn = 0
  for (const { ty, it, c } of listOf(shapes)) {
    // It repeats all that stands before it.
    if (ty === "rp") drawn *= copiesOf(c)
    else drawn += 1 + drawShapes(it, depth + 1)
  }
  return drawn
}

/** The most that it comes to while it changes. */
function copiesOf(count: unknown): number {
  const value = isRecord(count) ? count.k : undefined
  const values = Array.isArray(value) ? value.flatMap((key) => (isRecord(key) ? [key.s, key.e].flat() : key)) : [value]
  const numbers = values.filter((each) => typeof each === "number")
  return Math.min(
    COPIES_MAX,
    numbers.reduce((most, each) => Math.max(most, each), 1),
  )
}

const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
