// A grade as a table of colours, for machines without a graphics card: there pixels go through it on the processor many
// times as fast as through a card that is only imitated. The table holds what `gradePixel` makes of a lattice of colours.
// A pixel lies in one of its cells, and takes a share of the four corners on its way through that.

import { type OpenPass, openPass } from "../../shared/pixel-pass"
import type { Props } from "../scene/node"
import { PASS } from "./colour-table-pass"
import { expose, gradeExposed } from "./pixel"
import { type GradeValues, gradeValues } from "./values"

/** Whether the grade treats a colour alike wherever it stands. */
export function isPointwise(props: Readonly<Props>): boolean {
  const { sharpen, vignette } = gradeValues(props)
  return Math.abs(sharpen) < 0.001 && Math.abs(vignette[0]) <= 1e-4
}

/** The lattice's values in each channel: all of the dark ones, where grades bend most, and then each fourth up to white. */
const LEVELS = [...Array(15).keys(), ...Array.from({ length: 61 }, (_, i) => 15 + 4 * i), 255]
const SIDE = LEVELS.length

/** How many colours further in the table the next value of red, green and blue is. */
const STEPS = [1, SIDE, SIDE * SIDE] as const
const CHANNELS = [0, 1, 2] as const
const CORNERS = Array.from(
  { length: 8 },
  (_, i) => (i & 1) * STEPS[0] + ((i >> 1) & 1) * STEPS[1] + (i >> 2) * STEPS[2],
)

/** A cell is one or four values wide, so that a pixel is some quarters into it in each channel. */
const QUARTERS = 4
const PATH_BITS = 6

/**
 * By channel and value: the cell's place in the table and, in the lowest bits, how many quarters the value is into it.
 * The sum of all three channels names a colour's cell, and its path from the cell's darkest corner to the brightest.
 */
const PLACES = STEPS.map((step, channel) =>
  Int32Array.from({ length: 256 }, (_, value) => {
    const cell = LEVELS.findIndex((_, i) => i === SIDE - 2 || value < LEVELS[i + 1]!)
    const into = (QUARTERS * (value - LEVELS[cell]!)) / Math.max(1, LEVELS[cell + 1]! - LEVELS[cell]!)
    return ((cell * step) << PATH_BITS) + into * QUARTERS ** channel
  }),
) as [Int32Array, Int32Array, Int32Array]

/** Red, green and blue in 64ths of a value, and what is known there: the colour, and all of the cell that begins with it. */
const LANES = 4
const FINE = 64 * 255
const HAS_CELL = 1
const HAS_COLOUR = 1 << 8

/** For each path the quarters that its four corners have in the colour, and how far the second and the third one are. */
const PATHS = Array.from({ length: QUARTERS ** 3 }, (_, path) => {
  const ways = STEPS.map((step, channel) => ({ step, into: Math.floor(path / QUARTERS ** channel) % QUARTERS }))
  const [a, b, c] = ways.sort((one, other) => other.into - one.into) as [Way, Way, Way]
  const shares = [QUARTERS - a.into, a.into - b.into, b.into - c.into, c.into] as const
  const [second, third] = [a.step, a.step + b.step].map((colours) => colours * LANES * 2)
  return [shares[0] | (shares[1] << 16), shares[2] | (shares[3] << 16), second!, third!]
})

interface Way {
  step: number
  into: number
}

// What the pass finds in its memory, in bytes.
const PATHS_AT = 3 * 256 * 4
const TABLES_AT = PATHS_AT + PATHS.length * 16
const TABLE_BYTES = SIDE ** 3 * LANES * 2
/** A film rarely shows more grades at once. */
const MOST_TABLES = 6
const PIXELS_AT = TABLES_AT + MOST_TABLES * TABLE_BYTES
/** Pixels are graded piece by piece, while the processor has them at hand. */
const PIECE_BYTES = 1 << 16

interface Pass {
  grade(at: number, end: number, table: number): number
}

let pass: OpenPass<Pass> | undefined

function openTables() {
  const tables = openPass<Pass>(PASS, PIXELS_AT + PIECE_BYTES)
  const { buffer } = tables.memory
  for (const [channel, places] of PLACES.entries()) new Int32Array(buffer, channel * 1024).set(places)
  new Int32Array(buffer, PATHS_AT).set(PATHS.flat())
  return tables
}

/** Where the table of each grade lies, the one that was used last at the end. */
const tables = new Map<string, number>()

/**
 * Grades pixels of red, green, blue and opacity. `props` are those of a `<colorGrade>` with its keyframe tracks applied.
 * The result goes into memory that is there: to fill new memory takes as long as the grade.
 */
export function gradePixels(pixels: Uint8ClampedArray, props: Readonly<Props>, result: Uint8ClampedArray): void {
  pass ??= openTables()
  const { memory, grade } = pass
  const table = tableOf(JSON.stringify(props), memory)
  const colours = new Int16Array(memory.buffer, table, TABLE_BYTES / 2)
  const piece = new Uint8ClampedArray(memory.buffer, PIXELS_AT, PIECE_BYTES)
  let lattice: Lattice | undefined
  for (let from = 0; from < pixels.length; from += PIECE_BYTES) {
    const next = pixels.subarray(from, from + PIECE_BYTES)
    piece.set(next)
    const end = PIXELS_AT + next.length
    for (let at = grade(PIXELS_AT, end, table); at < end; at = grade(at, end, table)) {
      lattice ??= latticeOf(props)
      const [red, green, blue] = piece.subarray(at - PIXELS_AT) as unknown as [number, number, number]
      fillCell(colours, (PLACES[0][red]! + PLACES[1][green]! + PLACES[2][blue]!) >> PATH_BITS, lattice)
    }
    result.set(piece.subarray(0, next.length), from)
  }
}

function tableOf(grade: string, memory: WebAssembly.Memory): number {
  const known = tables.get(grade)
  if (known !== undefined) tables.delete(grade)
  const table = known ?? newTable(memory)
  tables.set(grade, table)
  return table
}

function newTable(memory: WebAssembly.Memory): number {
  if (tables.size < MOST_TABLES) return TABLES_AT + tables.size * TABLE_BYTES
  const [oldest, table] = tables.entries().next().value!
  tables.delete(oldest)
  new Uint8Array(memory.buffer, table, TABLE_BYTES).fill(0)
  return table
}

/** What the first steps of a grade make of each level of a channel. */
interface Lattice {
  values: GradeValues
  exposed: readonly (readonly number[])[]
}

function latticeOf(props: Readonly<Props>): Lattice {
  const values = gradeValues(props)
  return { values, exposed: CHANNELS.map((channel) => LEVELS.map((level) => expose(values, level / 255, channel))) }
}

/** Cells are filled as their colours occur: most never do. */
function fillCell(colours: Int16Array, cell: number, { values, exposed: [reds, greens, blues] }: Lattice): void {
  for (const corner of CORNERS) {
    const place = cell + corner
    const at = place * LANES
    if (colours[at + 3] !== 0) continue
    const row = Math.floor(place / SIDE)
    const [red, green, blue] = gradeExposed(values, [
      reds![place % SIDE]!,
      greens![row % SIDE]!,
      blues![Math.floor(row / SIDE)]!,
    ])
    colours[at] = Math.round(red * FINE)
    colours[at + 1] = Math.round(green * FINE)
    colours[at + 2] = Math.round(blue * FINE)
    colours[at + 3] = HAS_COLOUR
  }
  colours[cell * LANES + 3]! |= HAS_CELL
}
