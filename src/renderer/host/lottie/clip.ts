// One Lottie file, open to be drawn at any time and size.

import {
  type LottieFacts,
  type LottieFont,
  lottieFrame,
  MAX_LOTTIE_BYTES,
  readLottie,
} from "../../../shared/media/lottie"
import { mediaUrl } from "../media-url"
import { findFont, STAND_IN } from "./fonts"
import { type LottieAnimation, type LottieAssets, type LottieRaster, lottieRaster } from "./raster"

/** The longer side of a frame at most, in pixels: a preview only has to look right on a screen. */
const LOTTIE_EDGE = { live: 2048, exact: 4096 }

/** The animation's path or web address, and where it loads from now. */
export interface LottieSource {
  abs: string
  url: string
}

/** Fails with the sentence that says what is wrong with the file. Close the clip when it is no longer needed. */
export async function openLottie(source: LottieSource): Promise<LottieClip> {
  const text = await readText(source.url)
  const facts = readLottie(text)
  const { assets, lacks } = await gatherAssets(facts, source.abs)
  const raster = await lottieRaster()
  return new LottieClip(raster, raster.open(text, assets), facts, lacks)
}

export class LottieClip {
  constructor(
    private readonly raster: LottieRaster,
    private readonly animation: LottieAnimation,
    readonly facts: LottieFacts,
    /** Sentences about the pictures and fonts that it needs and that aren't there. */
    readonly lacks: readonly string[],
  ) {}

  /** The frame at `time` seconds, stretched to about that size. It is good until any clip's next one. */
  frame(time: number, width: number, height: number, mode: keyof typeof LOTTIE_EDGE): OffscreenCanvas {
    const shrink = Math.min(1, LOTTIE_EDGE[mode] / Math.max(width, height))
    const [w, h] = [width, height].map((side) => Math.max(1, Math.round(side * shrink))) as [number, number]
    const pixels = this.raster.pixels(this.animation, lottieFrame(time, this.facts), w, h)
    return shown(new ImageData(new Uint8ClampedArray(pixels.buffer, pixels.byteOffset, pixels.length), w, h))
  }

  close(): void {
    this.animation.delete()
  }
}

let shared: OffscreenCanvas | undefined

/** Each frame is drawn from right after it was made, so one canvas serves all. */
function shown(frame: ImageData): OffscreenCanvas {
  shared ??= new OffscreenCanvas(frame.width, frame.height)
  if (shared.width !== frame.width) shared.width = frame.width
  if (shared.height !== frame.height) shared.height = frame.height
  shared.getContext("2d", { willReadFrequently: true })!.putImageData(frame, 0, 0)
  return shared
}

async function readText(url: string): Promise<string> {
  const answer = await fetch(url).catch(() => undefined)
  if (!answer?.ok) throw new Error("The animation could not be read. Check that its file is there and can be opened.")
  if (Number(answer.headers.get("content-length")) > MAX_LOTTIE_BYTES) throw tooLarge()
  const file = await answer.blob()
  if (file.size > MAX_LOTTIE_BYTES) throw tooLarge()
  return file.text()
}

const tooLarge = () => new Error("The animation is over 64 MB. Export it again with smaller images.")

/** Reads what lies beside the file; the reader of the file has seen to it that no path leads out of its folder. */
async function gatherAssets({ images, fonts }: LottieFacts, abs: string) {
  const assets: LottieAssets = {}
  const lacks: string[] = []
  const readImage = async ({ name, path }: LottieFacts["images"][number]) => {
    const bytes = await readBeside(abs, path)
    if (bytes) assets[name] = bytes
    else lacks.push(`The animation's image ${name} could not be read, so it doesn't show.`)
  }
  const readFont = async (font: LottieFont) => {
    const bytes = (await readBeside(abs, font.path)) ?? (await findFont(font))
    if (!bytes) lacks.push(`The font ${font.name} was not found; the animation's text is set in Inter instead.`)
    const found = bytes ?? (await findFont(STAND_IN))
    if (found) assets[font.name] = found
  }
  await Promise.all([...images.map(readImage), ...fonts.map(readFont)])
  return { assets, lacks }
}

async function readBeside(abs: string, path: string | null): Promise<ArrayBuffer | undefined> {
  if (path === null) return undefined
  const folder = abs.replace(/[^/\\]*$/, "")
  const answer = await fetch(mediaUrl(`${folder}${path}`)).catch(() => undefined)
  return answer?.ok ? answer.arrayBuffer() : undefined
}
