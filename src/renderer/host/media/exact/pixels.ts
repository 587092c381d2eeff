// Work on decoded frames. A pixel is one number, with red in its lowest byte and opacity in its highest.

export interface Pixels {
  width: number
  height: number
  data: Int32Array<ArrayBuffer>
}

/** By how much blue grows with the step of one in the plane that holds it, for brightness from 16 to 235. */
const BLUE_GAINS: Partial<Record<string, number>> = {
  smpte170m: 2.017,
  bt470bg: 2.017,
  bt709: 2.112,
  "bt2020-ncl": 2.142,
}
/** What the browser's own conversion takes for all of them: a blue of 250 would come out as 237. */
const BROWSER_GAIN = 2

/** Adds to blue what the browser's conversion left out. `blues` is the frame's own plane of it, a quarter in size. */
export function mendBlue({ width, height, data }: Pixels, blues: Uint8Array, stride: number, matrix: string): void {
  const missing = (BLUE_GAINS[matrix] ?? BROWSER_GAIN) - BROWSER_GAIN
  // Most colours are pale, and miss less than anyone can see.
  const changes = Int8Array.from({ length: 256 }, (_, n) => Math.trunc((n - 128) * missing))
  for (let y = 0; y < height; y += 2) {
    const row = (y >> 1) * stride
    for (let x = 0; x < width; x += 2) {
      const change = changes[blues[row + (x >> 1)]!]!
      if (change === 0) continue
      for (let at = y * width + x; at < data.length && at <= (y + 1) * width + x; at += width) {
        data[at] = withBlue(data[at]!, change)
        if (x + 1 < width) data[at + 1] = withBlue(data[at + 1]!, change)
      }
    }
  }
}

function withBlue(pixel: number, change: number): number {
  const blue = ((pixel >> 16) & 0xff) + change
  return (pixel & 0xff00ffff) | (Math.max(0, Math.min(255, blue)) << 16)
}

/** Turns the picture clockwise by quarters. */
export function turned({ width, height, data }: Pixels, turns: number): Pixels {
  const result = new Int32Array(data.length)
  // Where the first pixel lands, and how far it is from there to the next one and to the next row.
  const [first, right, down] = [
    [0, 1, width],
    [height - 1, height, -1],
    [width * height - 1, -1, -width],
    [(width - 1) * height, -height, 1],
  ][turns] as [number, number, number]
  for (let y = 0; y < height; y++) {
    let to = first + y * down
    for (let from = y * width; from < (y + 1) * width; from++) {
      result[to] = data[from]!
      to += right
    }
  }
  return turns % 2 === 0 ? { width, height, data: result } : { width: height, height: width, data: result }
}

const EVEN = 0xff00ff

/** Half as wide and high, each pixel the mean of four. The last one of an odd side has fewer to take. */
export function halved({ width, height, data }: Pixels): Pixels {
  const half = { width: (width + 1) >> 1, height: (height + 1) >> 1 }
  const result = new Int32Array(half.width * half.height)
  let to = 0
  for (let y = 0; y < height; y += 2) {
    const above = y * width
    const below = Math.min(y + 1, height - 1) * width
    for (let x = 0; x < width; x += 2) {
      const next = Math.min(x + 1, width - 1)
      const a = data[above + x]!
      const b = data[above + next]!
      const c = data[below + x]!
      const d = data[below + next]!
      // Two bytes at a time, with room for their sums between them, and 2 for rounding.
      const even = (a & EVEN) + (b & EVEN) + (c & EVEN) + (d & EVEN) + 0x20002
      const odd = ((a >>> 8) & EVEN) + ((b >>> 8) & EVEN) + ((c >>> 8) & EVEN) + ((d >>> 8) & EVEN) + 0x20002
      result[to++] = ((even >>> 2) & EVEN) | (((odd >>> 2) & EVEN) << 8)
    }
  }
  return { ...half, data: result }
}
