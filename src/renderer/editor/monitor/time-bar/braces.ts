// The braces around a marked range: their shape, and how they are dragged.

import { type Marks, markedRange, withIn, withOut } from "../marks/marks"

export type Brace = "in" | "out"

/** The rows of the bar that the range takes. Above them stand the flags. */
const BAND_TOP = 8
const GRAB_PX = 5

/** The brace that a press takes hold of. `x` gives the place of a time. */
export function braceAt(
  at: { x: number; y: number },
  marks: Marks,
  duration: number,
  x: (time: number) => number,
): Brace | undefined {
  if (at.y < BAND_TOP) return undefined
  const { start, end } = markedRange(marks, duration)
  if (marks.in !== undefined && Math.abs(at.x - x(start)) <= GRAB_PX) return "in"
  return marks.out !== undefined && Math.abs(at.x - x(end)) <= GRAB_PX ? "out" : undefined
}

/** The marks with a brace at another time. A frame always stays between the two. */
export function withBrace(marks: Marks, brace: Brace, time: number, duration: number, frame: number): Marks {
  const { start, end } = markedRange(marks, duration)
  return brace === "in"
    ? withIn(marks, Math.min(time, end - frame))
    : withOut(marks, Math.max(time - frame, start), frame)
}

const [TOP, BOTTOM] = [8.5, 21.5]

/** The outline of a brace whose waist is at `edge`. An In curls to the right, into the range. */
export function bracePath(edge: number, brace: Brace): string {
  const at = (offset: number) => edge + (brace === "in" ? offset : -offset)
  const middle = (TOP + BOTTOM) / 2
  const points = [
    [4, TOP],
    [2.8, TOP],
    [2, TOP + 1],
    [2, middle - 2],
    [1.4, middle - 1],
    [0, middle],
    [1.4, middle + 1],
    [2, middle + 2],
    [2, BOTTOM - 1],
    [2.8, BOTTOM],
    [4, BOTTOM],
  ] as const
  return `M${points.map(([offset, y]) => `${at(offset)} ${y}`).join("L")}`
}
