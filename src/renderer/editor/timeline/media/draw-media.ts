// Draws what a clip plays: a waveform that rises from its foot, or pictures side by side.

import type { SceneNode } from "../../../../runtime/scene/node"
import { PEAKS_PER_SECOND, type Peaks, peakAmplitude } from "../../project/media/clip-files"
import { volumeAt, volumeTrack } from "../audio/volume-line"
import { barHeight, displayGain } from "../audio/waveform"
import type { Tile } from "./filmstrip"

const WAVEFORM = "#6fb9f8"
const QUIET = 0.45

/** The part of a clip that is drawn, in pixels of the page. */
export interface Strip {
  width: number
  height: number
  /** The second of the file at a place in the strip. */
  sourceAt(x: number): number
}

export function drawWaveform(
  context: CanvasRenderingContext2D,
  { bytes, loudest }: Peaks,
  node: SceneNode,
  { width, height, sourceAt }: Strip,
  isDisabled: boolean,
): void {
  const boost = displayGain(loudest)
  const isKeyed = volumeTrack(node) !== undefined
  const level = gainOf(volumeAt(node, sourceAt(0)))
  context.fillStyle = WAVEFORM
  context.globalAlpha = isDisabled ? QUIET : 1
  context.beginPath()
  for (let x = 0; x < width; x++) {
    const time = sourceAt(x)
    const first = Math.max(0, Math.floor(time * PEAKS_PER_SECOND))
    const end = Math.max(first + 1, Math.floor(sourceAt(x + 1) * PEAKS_PER_SECOND))
    let peak = 0
    for (let i = first; i < end && i < bytes.length; i++) if (bytes[i]! > peak) peak = bytes[i]!
    const gain = boost * (isKeyed ? gainOf(volumeAt(node, time)) : level)
    const bar = barHeight(peakAmplitude(peak), gain, height)
    if (bar > 0.3) context.rect(x, height - bar, 1, bar)
  }
  context.fill()
  context.globalAlpha = 1
}

const gainOf = (db: number) => 10 ** (db / 20)

/** `from` is where the strip begins in the clip. Pictures that are still to come leave their place as it is. */
export function drawPictures(
  context: CanvasRenderingContext2D,
  tiles: readonly Tile[],
  [tileW, height]: readonly [number, number],
  from: number,
  pictureOf: (tile: Tile) => HTMLImageElement | undefined,
): void {
  // Some are much taller than their place.
  context.imageSmoothingQuality = "high"
  for (const tile of tiles) {
    const picture = pictureOf(tile)
    if (!picture) continue
    // A tall picture is narrower than a tile may be, and a still has any shape: its middle fills the tile.
    const scale = Math.min(picture.width / tileW, picture.height / height)
    const [w, h] = [tileW * scale, height * scale]
    const [left, top] = [(picture.width - w) / 2, (picture.height - h) / 2]
    context.drawImage(picture, left, top, w, h, tile.x - from, 0, tileW, height)
  }
}
