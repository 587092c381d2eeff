// Work on decoded frames. A pixel is one number, with red in its lowest byte and opacity in its highest.

export interface Pixels {
  width: number
  height: number
  data: Int32Array<ArrayBuffer>
}

/** Gives memory for so many pixels; what was in it is written over. */
export type Room = (pixels: number) => Pixels["data"]

/** The shares of red and blue in brightness, by the name of the colours. */
const SHARES: Partial<Record<string, readonly [red: number, blue: number]>> = {
  smpte170m: [0.299, 0.114],
  bt470bg: [0.299, 0.114],
  bt709: [0.2126, 0.0722],
  "bt2020-ncl": [0.2627, 0.0593],
}

/** What the browser's own conversion takes as the gain of blue for all of them: a blue of 250 would come out as 237. */
const BROWSER_GAIN = 2

/** A frame as it is decoded: a brightness for each pixel, and one blue and red for every four. */
export interface Planes {
  bytes: Uint8Array
  /** Brightness, blue and red: where each plane begins, and how far it is from row to row. */
  layout: readonly PlaneLayout[]
  matrix: string
  isFullRange: boolean
}

/** Adds to blue what the browser's conversion left out. */
export function mendBlue({ width, height, data }: Pixels, { bytes, layout, matrix, isFullRange }: Planes): void {
  const shares = SHARES[matrix]
  if (!shares || isFullRange) return
  const missing = (2 - 2 * shares[1]) * (255 / 224) - BROWSER_GAIN
  // Most colours are pale, and miss less than anyone can see.
  const changes = Int8Array.from({ length: 256 }, (_, n) => Math.trunc((n - 128) * missing))
  const { offset, stride } = layout[1]!
  const colours = new Uint8ClampedArray(data.buffer, data.byteOffset, data.byteLength)
  const row = width * 4
  for (let y = 0; y < height; y += 2) {
    let from = offset + (y >> 1) * stride
    const first = y * row + 2
    for (let blue = first; blue < first + row; blue += 8) {
      const change = changes[bytes[from++]!]!
      if (change === 0) continue
      colours[blue]! += change
      colours[blue + 4]! += change
      colours[blue + row]! += change
      colours[blue + row + 4]! += change
    }
  }
}

/** The picture half as wide and high: there each pixel has colours of its own, and the mean of four brightnesses. */
export function halfPicture(width: number, height: number, planes: Planes, room: Room): Pixels {
  const { bytes, layout, matrix, isFullRange } = planes
  const [bright, blues, reds] = layout as [PlaneLayout, PlaneLayout, PlaneLayout]
  const [ofRed, ofBlue] = SHARES[matrix] ?? SHARES.bt709!
  const ofGreen = 1 - ofRed - ofBlue
  // All in 16,384ths.
  const [black, light, colour] = isFullRange ? [0, 1, 1] : [16, 255 / 219, 255 / 224]
  const gain = (factor: number) => Math.round(factor * 16_384)
  const perLight = gain(light / 4)
  const [redGain, blueGain] = [gain(colour * (2 - 2 * ofRed)), gain(colour * (2 - 2 * ofBlue))]
  const greenByRed = gain((colour * (2 - 2 * ofRed) * ofRed) / ofGreen)
  const greenByBlue = gain((colour * (2 - 2 * ofBlue) * ofBlue) / ofGreen)
  const half = { width: width >> 1, height: height >> 1 }
  const data = room(half.width * half.height)
  let to = 0
  for (let y = 0; y < half.height; y++) {
    let above = bright.offset + 2 * y * bright.stride
    let below = above + bright.stride
    let ofBlues = blues.offset + y * blues.stride
    let ofReds = reds.offset + y * reds.stride
    for (const end = to + half.width; to < end; above += 2, below += 2) {
      const four = bytes[above]! + bytes[above + 1]! + bytes[below]! + bytes[below + 1]!
      const level = (four - 4 * black) * perLight + 8192
      const blue = bytes[ofBlues++]! - 128
      const red = bytes[ofReds++]! - 128
      const r = (level + redGain * red) >> 14
      const g = (level - greenByRed * red - greenByBlue * blue) >> 14
      const b = (level + blueGain * blue) >> 14
      const isInRange = ((r | g | b) & ~255) === 0
      data[to++] = OPAQUE | (isInRange ? r | (g << 8) | (b << 16) : held(r) | (held(g) << 8) | (held(b) << 16))
    }
  }
  return { ...half, data }
}

const OPAQUE = 0xff << 24

const held = (value: number) => Math.max(0, Math.min(255, value))

/** Turns the picture clockwise by quarters. */
export function turned({ width, height, data }: Pixels, turns: number, room: Room): Pixels {
  const result = room(data.length)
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
export function halved({ width, height, data }: Pixels, room: Room): Pixels {
  const half = { width: (width + 1) >> 1, height: (height + 1) >> 1 }
  const result = room(half.width * half.height)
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
