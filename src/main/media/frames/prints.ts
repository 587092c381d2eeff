/*
 * Samples a stretch of film as small colour grids, with values from 0 to 1. One ffmpeg run picks
 * the frames, shrinks them and converts their colours, and its raw bytes are cut into equal
 * pieces; the brightness prints are folded from those colour prints, three values into one.
 */
import { ffmpeg } from "../ffmpeg"
import { AUTO, type Print } from "./auto-frames"
import { framesAt, pictureAt } from "./picture-input"

/** Prints of red, green and blue at `rate` a second, from `start` up to but not at `end`. */
export async function colorPrints(
  path: string,
  start: number,
  end: number,
  rate: number,
  grid = 16,
  signal?: AbortSignal,
): Promise<Print[]> {
  const { args, filters, colours } = await pictureAt(path, start)
  // The subtraction absorbs rounding: from 1 to 1.1 at 10 a second the product lands just above 1,
  // and would ask for a second print at `end` itself.
  const count = Math.ceil((end - start) * rate - 1e-6)
  if (count <= 0) return []
  const all = [...filters, framesAt(rate), `scale=${grid}:${grid}:flags=area`, ...colours, "format=rgb24"].join(",")
  const output = ["-fps_mode", "passthrough", "-frames:v", String(count), "-f", "rawvideo", "pipe:1"]
  const bytes = await ffmpeg([...args, "-an", "-sn", "-vf", all, ...output], { signal })
  const size = grid * grid * 3
  return Array.from({ length: Math.floor(bytes.length / size) }, (_, k) => ({
    time: start + k / rate,
    cells: Float32Array.from(bytes.subarray(k * size, (k + 1) * size), (value) => value / 255),
  }))
}

/** Prints of the brightness alone, every half second. */
export async function fingerprints(path: string, start: number, end: number, signal?: AbortSignal): Promise<Print[]> {
  const prints = await colorPrints(path, start, end, AUTO.rate, AUTO.grid, signal)
  return prints.map(({ time, cells }) => ({
    time,
    cells: Float32Array.from({ length: cells.length / 3 }, (_, i) => {
      const [red = 0, green = 0, blue = 0] = cells.subarray(i * 3, i * 3 + 3)
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue
    }),
  }))
}
