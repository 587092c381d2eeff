import type { Size } from "../../../../../runtime/draw/box"
import type { DecodedPixels } from "../pixels/decoded-pixels"
import type { PixelMemory } from "../pixels/pixel-memory"
import { halved, type Pixels, turned } from "../pixels/pixels"

/** A frame as its film holds it, and what makes it the picture that is drawn. */
export interface FilmFrame {
  frame: VideoFrame
  /** How often it is halved, as it is drawn that small. */
  halvings: number
  /** By how many quarters it is turned clockwise to stand upright. */
  turns: number
}

/** How large its picture is. */
export function pictureSizeOf({ frame, halvings, turns }: FilmFrame): Size {
  let { width, height } = frame.visibleRect!
  if (halvings > 0) [width, height] = [width >> 1, height >> 1]
  for (let i = 1; i < halvings; i++) [width, height] = [(width + 1) >> 1, (height + 1) >> 1]
  return turns % 2 === 0 ? { width, height } : { width: height, height: width }
}

/** The picture; blue and red may change places. */
export async function pictureOf(
  { frame, halvings, turns }: FilmFrame,
  decoded: DecodedPixels,
  memory: PixelMemory,
  isBlueFirst = false,
): Promise<Pixels> {
  let pixels = await decoded.read(frame, halvings > 0, memory.take, isBlueFirst)
  const steps = Array<(pixels: Pixels) => Pixels>(Math.max(0, halvings - 1)).fill((last) => halved(last, memory.take))
  if (turns !== 0) steps.push((last) => turned(last, turns, memory.take))
  for (const step of steps) {
    const last = pixels
    pixels = step(last)
    memory.keep([last.data])
  }
  return pixels
}
