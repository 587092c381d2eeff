// What the page of the Lottie tests does: it draws frames and tells what came of them.

import { type LottieClip, openLottie } from "./clip"

const clips = new Map<string, LottieClip>()

/** Opens the animation at that path and gives its warnings, or why it can't be opened. */
export async function open(abs: string): Promise<readonly string[] | string> {
  try {
    const clip = await openLottie({ abs, url: pelmorAddress(`pelmor-media://file/${encodeURIComponent(abs)}`) })
    clips.set(abs, clip)
    return [...clip.facts.warnings, ...clip.lacks]
  } catch (error) {
    return (error as Error).message
  }
}

export interface Frame {
  width: number
  height: number
  /** The same for the same pixels. */
  hash: string
  /** The share of pixels that aren't transparent. */
  cover: number
  /** The colour in the middle. */
  middle: number[]
}

export async function frame(abs: string, time: number, width = 100, height = 100, mode?: "exact"): Promise<Frame> {
  const canvas = clips.get(abs)!.frame(time, width, height, mode ?? "live")
  const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height)
  const pixels = Array.from({ length: data.length / 4 }, (_, at) => data[at * 4 + 3]!)
  const middle = 4 * ((canvas.height >> 1) * canvas.width + (canvas.width >> 1))
  const hash = new Uint8Array(await crypto.subtle.digest("SHA-1", data))
  return {
    width: canvas.width,
    height: canvas.height,
    hash: Array.from(hash, (byte) => byte.toString(16)).join(),
    cover: pixels.filter((alpha) => alpha > 0).length / pixels.length,
    middle: [...data.subarray(middle, middle + 4)],
  }
}
