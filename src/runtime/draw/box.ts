// The box of a node: where it stands in its parent, how large it is and how it is turned.

import { numberOr, shareOr } from "../prop-numbers"
import { isClipPath, type Props, type SceneNode } from "../scene/node"
import type { Canvas2D } from "./canvas"

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export interface Size {
  width: number
  height: number
}

export interface Box extends Size {
  /** Position in the parent's space, offsets included. */
  x: number
  y: number
  /** In degrees, like the scales about the middle of the box. */
  rotation: number
  scaleX: number
  scaleY: number
  /** From 0 to 1. */
  opacity: number
  /** Top left, top right, bottom right, bottom left. */
  radii: readonly [number, number, number, number]
}

const FULL_HD = { width: 1920, height: 1080 }
const USUAL_SIZES: ReadonlyMap<string, Size> = new Map([
  ["video", FULL_HD],
  ["image", FULL_HD],
  ["lottie", FULL_HD],
  ["adjustmentLayer", FULL_HD],
  ["audio", { width: 500, height: 150 }],
])
const CLIP_PATH = { width: 500, height: 500 }
const ANY = { width: 100, height: 100 }

/** The box that the props give a node. `measured` is the size of what it holds, for one that has none of its own. */
export function boxOf(node: SceneNode, props: Readonly<Props>, measured?: Size): Box {
  const { width, height } = sizeOf(node, props, measured)
  const radius = numberOr(props.cornerRadius, 0)
  return {
    x: numberOr(props.x, 0) + numberOr(props.offsetX, 0),
    y: numberOr(props.y, 0) + numberOr(props.offsetY, 0),
    width,
    height,
    rotation: numberOr(props.rotation, 0),
    scaleX: numberOr(props.scale, numberOr(props.scaleX, 1)),
    scaleY: numberOr(props.scale, numberOr(props.scaleY, 1)),
    opacity: shareOr(props.opacity, 1),
    radii: [
      numberOr(props.cornerRadiusTopLeft, radius),
      numberOr(props.cornerRadiusTopRight, radius),
      numberOr(props.cornerRadiusBottomRight, radius),
      numberOr(props.cornerRadiusBottomLeft, radius),
    ],
  }
}

function sizeOf(node: SceneNode, props: Readonly<Props>, measured?: Size): Size {
  const usual = measured ?? USUAL_SIZES.get(node.tag) ?? (isClipPath(node) ? CLIP_PATH : ANY)
  const width = wholeOf(props.width)
  const height = wholeOf(props.height)
  if (props.keepAspectRatio && !measured) {
    const ratio = usual.width / usual.height
    if (width !== undefined && height === undefined) return { width, height: Math.round(width / ratio) }
    if (height !== undefined && width === undefined) return { width: Math.round(height * ratio), height }
  }
  return { width: width ?? usual.width, height: height ?? usual.height }
}

const wholeOf = (value: unknown) => (Number.isFinite(value) ? Math.round(value as number) : undefined)

/** What the node's crops leave of its box; nothing when it has none. */
export function cropRect(props: Readonly<Props>, box: Size): Rect | undefined {
  const left = shareOr(props.cropLeft, 0)
  const top = shareOr(props.cropTop, 0)
  const right = shareOr(props.cropRight, 0)
  const bottom = shareOr(props.cropBottom, 0)
  if (left + top + right + bottom === 0) return undefined
  const { width, height } = box
  return {
    x: left * width,
    y: top * height,
    width: Math.max(0, (1 - left - right) * width),
    height: Math.max(0, (1 - top - bottom) * height),
  }
}

/** Makes the box's top left corner the canvas's origin. */
export function enterBox(ctx: Canvas2D, box: Box): void {
  ctx.translate(box.x, box.y)
  if (box.rotation === 0 && box.scaleX === 1 && box.scaleY === 1) return
  const { width, height } = box
  ctx.translate(width / 2, height / 2)
  ctx.rotate(radians(box.rotation))
  ctx.scale(box.scaleX, box.scaleY)
  ctx.translate(-width / 2, -height / 2)
}

/** From the box to its parent's space, as the numbers a to f of an affine matrix. */
export type Matrix = readonly [number, number, number, number, number, number]

export function boxMatrix({ x, y, width, height, rotation, scaleX, scaleY }: Box): Matrix {
  const [cos, sin] = [Math.cos(radians(rotation)), Math.sin(radians(rotation))]
  const [a, b, c, d] = [cos * scaleX, sin * scaleX, -sin * scaleY, cos * scaleY]
  return [a, b, c, d, x + width / 2 - (a * width + c * height) / 2, y + height / 2 - (b * width + d * height) / 2]
}

/** Whole turns are dropped: a long spin loses no precision. */
const radians = (degrees: number) => ((degrees % 360) * Math.PI) / 180

/** What a box's outline depends on. */
export type Shape = Pick<Box, "width" | "height" | "radii">

export const isRounded = ({ radii }: Shape) => radii.some((radius) => radius > 0)

/** Begins the path of a box with its corners, which shrink together where they don't fit. */
export function traceBox(ctx: Canvas2D, shape: Shape): void {
  const { width, height, radii } = shape
  ctx.beginPath()
  if (isRounded(shape)) {
    const corners = radii.map((radius) => Math.max(0, radius))
    ctx.roundRect(0, 0, width, height, corners)
  } else ctx.rect(0, 0, width, height)
}
