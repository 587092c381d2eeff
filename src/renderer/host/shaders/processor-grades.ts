// Colour grades on machines without a graphics card.

import type { ShaderFrame } from "../../../runtime/draw/media-provider"
import { gradePixels, isPointwise } from "../../../runtime/grade/colour-table"
import type { Props } from "../../../runtime/scene/node"
import { findAdapter } from "./gpu"

let card: Promise<boolean> | undefined
let isCardless: boolean | undefined

/** Whether there is a graphics card, and not just a program that stands in for one. */
export function hasCard(): Promise<boolean> {
  card ??= findAdapter().then(
    ({ info }) => !info.isFallbackAdapter,
    () => false,
  )
  return card
}

/** Settles once `runsOnProcessor` knows. */
export async function cardKnown(): Promise<void> {
  isCardless = !(await hasCard())
}

/** Whether the processor grades faster than what else there is; nothing before that is known. */
export function runsOnProcessor(props: Readonly<Props>): boolean | undefined {
  return isCardless && isPointwise(props)
}

let picture: OffscreenCanvasRenderingContext2D | undefined

/** The graded frame, on a canvas that holds it until the next call. */
export function gradeOnProcessor({ source, width, height }: ShaderFrame, props: Readonly<Props>): OffscreenCanvas {
  const { data } = (source.getContext("2d") as CanvasRenderingContext2D).getImageData(0, 0, width, height)
  if (picture?.canvas.width !== width || picture.canvas.height !== height) {
    picture = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!
  }
  picture.putImageData(new ImageData(gradePixels(data, props), width, height), 0, 0)
  return picture.canvas
}
