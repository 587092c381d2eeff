// What an element becomes when one of its handles is pulled: how large, and where it stands then.

import type { Matrix } from "../../../../runtime/draw/box"
import { mapWay, type Point } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { HANDLE_POS, type Handle } from "./handles"

/** The element as it was at the press. */
export interface Held extends Point {
  width: number
  height: number
  /** How it turns and scales its own box, about the middle. */
  own: Matrix
  text?: HeldWords
}

export interface HeldWords {
  fontSize: number
  /** Lines break at its width. Other words take the room that they need. */
  isBoxed: boolean
  /** How much longer each side of the box becomes with another size or width: lines can break elsewhere then. */
  growth(next: WordSize): readonly [across: number, down: number]
}

interface WordSize {
  fontSize?: number
  width?: number
}

export interface Pull {
  handle: Handle
  /** The middle stays, in place of the other side. */
  isCentred: boolean
  isProportional: boolean
}

export interface Resized extends Point {
  width?: number
  height?: number
  fontSize?: number
}

/** Media and words keep their shape at a corner; anything else does while Shift is held. */
export function keepsShape({ tag, props }: SceneNode, handle: Handle, isShift: boolean): boolean {
  const isCorner = handle.length === 2
  if (props.keepAspectRatio) return true
  if (tag === "text") return isCorner
  const isMedia = tag === "video" || tag === "image" || tag === "lottie"
  return isMedia ? isCorner !== isShift : isShift
}

/** `at` is the pointer in the element's box, as that was at the press. All numbers are whole, as a person writes them. */
export function resized(held: Held, pull: Pull, at: Point): Resized {
  const { width, height, text } = held
  const [hx, hy] = HANDLE_POS[pull.handle]
  const [across, down] = pulled(held, pull, at)
  // The side that isn't pulled stays where it is, also when the size is rounded.
  const whole = (length: number, { from, to }: Span, handle: number) =>
    grown(length, Math.max(1, Math.round(to - from)) / length, handle, pull.isCentred)
  if (!text) {
    const spans = [whole(width, across, hx), whole(height, down, hy)] as const
    return { ...placed(held, spans), width: lengthOf(spans[0]), height: lengthOf(spans[1]) }
  }
  if (hx === 0.5) return placed(held, [across, down])
  if (hy === 0.5) {
    const next = { width: lengthOf(whole(width, across, hx)) }
    const [kx, ky] = text.growth(next)
    // Lines come and go at the bottom.
    return { ...placed(held, [grown(width, kx, hx, pull.isCentred), grown(height, ky, 1, false)]), ...next }
  }
  const fontSize = Math.max(1, Math.round((text.fontSize * (across.to - across.from)) / width))
  const next = { fontSize, ...(text.isBoxed && { width: Math.round((width * fontSize) / text.fontSize) }) }
  const [kx, ky] = text.growth(next)
  return { ...placed(held, [grown(width, kx, hx, pull.isCentred), grown(height, ky, hy, pull.isCentred)]), ...next }
}

/** The part of a side that the new box covers, in the pixels of the old one. */
interface Span {
  from: number
  to: number
}

const lengthOf = ({ from, to }: Span) => Math.round(to - from)

function pulled({ width, height }: Held, { handle, isCentred, isProportional }: Pull, at: Point): [Span, Span] {
  const [hx, hy] = HANDLE_POS[handle]
  const free: [Span, Span] = [stretched(width, hx, at.x, isCentred), stretched(height, hy, at.y, isCentred)]
  if (!isProportional || width <= 0 || height <= 0) return free
  const [kx, ky] = [(free[0].to - free[0].from) / width, (free[1].to - free[1].from) / height]
  const factor = hx === 0.5 ? ky : hy === 0.5 ? kx : Math.max(kx, ky)
  return [grown(width, factor, hx, isCentred), grown(height, factor, hy, isCentred)]
}

function stretched(length: number, handle: number, at: number, isCentred: boolean): Span {
  if (handle === 0.5) return { from: 0, to: length }
  if (handle === 0) {
    const from = Math.min(at, length - 1)
    return { from, to: isCentred ? length - from : length }
  }
  const to = Math.max(at, 1)
  return { from: isCentred ? length - to : 0, to }
}

/** A side made longer or shorter, with its other end or its middle in place. */
function grown(length: number, factor: number, handle: number, isCentred: boolean): Span {
  const still = isCentred ? 0.5 : 1 - handle
  const from = length * still * (1 - factor)
  return { from, to: from + length * factor }
}

/** Where the element stands once its box covers this much: what the old and the new box share stays where it is. */
function placed({ x, y, width, height, own }: Held, [across, down]: readonly [Span, Span]): Point {
  const [w, h] = [across.to - across.from, down.to - down.from]
  const middle = mapWay(own, { x: across.from + (w - width) / 2, y: down.from + (h - height) / 2 })
  return { x: x + (width - w) / 2 + middle.x, y: y + (height - h) / 2 + middle.y }
}
