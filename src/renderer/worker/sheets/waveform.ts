/*
 * Turns sound levels into bars that wrap from row to row, tints the silences over them, and adds
 * the time rulers last.
 */
import { BAR, waveformLayout } from "../../../shared/sheet"
import type { WaveformOrder } from "../../../shared/worker/pictures"
import { newPicture, toPng } from "../picture"
import { drawRuler, RULER_HEIGHT } from "./ruler"

/** Sound in rows under rulers, with its silences marked, as a PNG. */
export async function waveform({ peaks, silences, scale, duration, fps, start }: WaveformOrder): Promise<Uint8Array> {
  const { cells, cols, colW, rowH, bandH, secPerCell, width, height } = waveformLayout(scale, duration)
  const picture = newPicture(width, height)
  picture.fillRect(0, 0, width, height)
  const perRow = Math.floor(width / BAR)
  const bandTop = (peak: number) => Math.floor(peak / perRow) * rowH + RULER_HEIGHT

  picture.fillStyle = "#FFF"
  const half = bandH / 2
  for (const [peak, level] of peaks.entries()) {
    const reach = (level / 255) * half
    picture.fillRect((peak % perRow) * BAR, bandTop(peak) + half - reach, BAR, Math.max(2 * reach, 1))
  }

  picture.fillStyle = "rgba(255, 64, 64, 0.4)"
  // Silences are counted in peaks, not in seconds. With 840 peaks to a row, one from 830 to 850 is
  // drawn as 830 to 840 and then as 840 to 850 at the left of the next row.
  for (const { start, end } of silences) {
    let from = start
    while (from < end) {
      // A silence goes on in the next row.
      const to = Math.min(end, (Math.floor(from / perRow) + 1) * perRow)
      picture.fillRect((from % perRow) * BAR, bandTop(from), (to - from) * BAR, bandH)
      from = to
    }
  }
  drawRuler(picture, { cells, columns: cols, columnWidth: colW, rowHeight: rowH, secPerCell, fps, start })
  return toPng(picture)
}
