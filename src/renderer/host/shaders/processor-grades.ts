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

/** A film whose frames need not be read back from where they are drawn. */
export interface GradedFilm {
  /** The pixels of the frame on show, and what that grade makes of them if it is known. */
  pixelsFor(grade: Readonly<Props>): { plain: Pixels; graded?: Pixels } | undefined
}

type Pixels = Uint8ClampedArray<ArrayBuffer>

let result: ImageData | undefined

/** The graded frame, good until the next call. `film` is all that the frame shows so far. */
export function gradeOnProcessor(frame: ShaderFrame, props: Readonly<Props>, film?: GradedFilm): ImageData {
  const { source, width, height } = frame
  const { plain, graded } = film?.pixelsFor(props) ?? {}
  if (graded) return new ImageData(graded, width, height)
  if (result?.width !== width || result.height !== height) result = new ImageData(width, height)
  const readPixels = () => (source.getContext("2d") as CanvasRenderingContext2D).getImageData(0, 0, width, height).data
  gradePixels(plain ?? readPixels(), props, result.data)
  return result
}
