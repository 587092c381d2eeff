// The grips around a selected element: where they stand, and what a press near them means.

import { mapPoint, type Point } from "../../../../runtime/draw/matrix"
import { contains, cornersOf, type DrawnBox, shortestSide } from "../canvas/drawn"

export type Handle = "tl" | "t" | "tr" | "r" | "br" | "b" | "bl" | "l"

/** As shares of the box's width and height. */
export const HANDLE_POS: Readonly<Record<Handle, readonly [x: number, y: number]>> = {
  tl: [0, 0],
  t: [0.5, 0],
  tr: [1, 0],
  r: [1, 0.5],
  br: [1, 1],
  b: [0.5, 1],
  bl: [0, 1],
  l: [0, 0.5],
}

const HANDLES = Object.keys(HANDLE_POS) as Handle[]

/** A text without a width is as wide as its words, and has no height to give. */
const OF_WORDS: readonly Handle[] = ["tl", "tr", "br", "bl", "l", "r"]

const NO_HANDLES: ReadonlySet<string> = new Set(["group", "sequence", "audio"])

export function handlesFor({ node: { tag, props } }: DrawnBox): readonly Handle[] {
  if (NO_HANDLES.has(tag)) return []
  return tag === "text" && typeof props.width !== "number" ? OF_WORDS : HANDLES
}

export function handleAt({ matrix, width, height }: DrawnBox, handle: Handle): Point {
  const [x, y] = HANDLE_POS[handle]
  return mapPoint(matrix, { x: x * width, y: y * height })
}

const GRIP_PX = 6
/** How far the grips reach into the box: they leave half of something small to take hold of. */
const gripInside = (box: DrawnBox) => Math.min(GRIP_PX, shortestSide(box) / 4)
const TURN_PX = 20

/** The handle under the pointer, or "turn" just outside of a corner. */
export function pickHandle(box: DrawnBox, pointer: Point): Handle | "turn" | undefined {
  const isInside = contains(box, pointer)
  const reach = isInside ? gripInside(box) : GRIP_PX
  const handles = handlesFor(box)
  const isNear = (handle: Handle) => {
    const { x, y } = handleAt(box, handle)
    return Math.abs(x - pointer.x) <= reach && Math.abs(y - pointer.y) <= reach
  }
  const gripped = handles.find(isNear)
  if (gripped || handles.length === 0 || box.node.tag === "scene" || isInside) return gripped
  const isAtCorner = cornersOf(box).some(({ x, y }) => Math.hypot(x - pointer.x, y - pointer.y) <= TURN_PX)
  return isAtCorner ? "turn" : undefined
}

const CURSORS = ["ew-resize", "nwse-resize", "ns-resize", "nesw-resize"] as const

/** The arrows that lie along the way that the handle pulls, however the box is turned. */
export function cursorOf(box: DrawnBox, handle: Handle | "turn"): string {
  if (handle === "turn") return ROTATE_CURSOR
  const [x, y] = HANDLE_POS[handle]
  const [a, b, c, d] = box.matrix
  // Of a corner the angle counts, not how long the sides are.
  const [right, down] = [Math.sign(x - 0.5) / (Math.hypot(a, b) || 1), Math.sign(y - 0.5) / (Math.hypot(c, d) || 1)]
  const angle = Math.atan2(b * right + d * down, a * right + c * down)
  return CURSORS[(Math.round(angle / (Math.PI / 4)) + 8) % 4]!
}

const ARC = "M6.5 7.7a7 7 0 1 0 10.6-.6"
const TURNING = `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" fill="none" stroke-linecap="round"><path d="${ARC}" stroke="white" stroke-width="3"/><path d="${ARC}" stroke="black" stroke-width="1.5"/><path d="M13.8 3.9l5.6 1-4.6 4.6z" fill="black" stroke="white" stroke-width=".6"/></svg>`
const ROTATE_CURSOR = `url("data:image/svg+xml,${encodeURIComponent(TURNING)}") 12 12, crosshair`
