import { Failure } from "../../../shared/failure"
import type { MaskFrame } from "../../../shared/mask/mask-file"

/** Videos are read forward: to go back, so many frames are read at once and followed from the last to the first. */
const BACKWARD_CHUNK = 12

/** Indices count the frames of the span. */
export interface Span {
  /** The frame on which the object was shown. */
  seed: number
  count: number
  signal: AbortSignal
  read(index: number, isBackward: boolean): Promise<Uint8Array>
  /** Finds the object by what it was shown with. */
  begin(rgba: Uint8Array): Promise<MaskFrame>
  /** Finds it again on a frame next to the last one. */
  follow(rgba: Uint8Array, index: number): Promise<MaskFrame>
  /** Forgets all frames but the first, to go the other way from there. */
  rewind(): Promise<void>
  onFrame(): void
}

/** Follows an object from the frame on which it was shown to the end of a span, and from there back to its start. */
export async function trackSpan(span: Span): Promise<MaskFrame[]> {
  const { seed, count, signal, read } = span
  const frames = Array<MaskFrame>(count)
  const seedPixels = await read(seed, false)
  const shown = await span.begin(seedPixels)
  frames[seed] = shown
  span.onFrame()

  let last = { pixels: seedPixels, mask: shown }
  const step = async (pixels: Uint8Array, index: number) => {
    // A still picture needs no second look.
    if (!isSame(pixels, last.pixels)) last = { pixels, mask: await span.follow(pixels, index) }
    frames[index] = last.mask
    span.onFrame()
  }
  for (let i = seed + 1; i < count; i++) {
    stopIfCanceled(signal)
    await step(await read(i, false), i)
  }
  await span.rewind()
  last = { pixels: seedPixels, mask: shown }
  for (let top = seed - 1; top >= 0; top -= BACKWARD_CHUNK) {
    stopIfCanceled(signal)
    const bottom = Math.max(0, top - BACKWARD_CHUNK + 1)
    const chunk: Uint8Array[] = []
    for (let i = bottom; i <= top; i++) chunk.push(await read(i, true))
    for (let i = top; i >= bottom; i--) {
      stopIfCanceled(signal)
      await step(chunk[i - bottom]!, i)
    }
  }
  return frames
}

function isSame(a: Uint8Array, b: Uint8Array): boolean {
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false
  return true
}

function stopIfCanceled({ aborted }: AbortSignal): void {
  if (aborted) throw new Failure("canceled", "Tracking was canceled.")
}

const SHOWN = 6

/** Frames from all over a span, its ends included, for people and agents to look at. */
export function sampleIndices(count: number): number[] {
  if (count <= SHOWN) return Array.from({ length: count }, (_, i) => i)
  return Array.from({ length: SHOWN }, (_, i) => Math.round((i * (count - 1)) / (SHOWN - 1)))
}
