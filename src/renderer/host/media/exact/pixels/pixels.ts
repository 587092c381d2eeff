// Work on decoded frames. A pixel is one number, with red in its lowest byte and opacity in its highest.

export interface Pixels {
  width: number
  height: number
  data: Int32Array<ArrayBuffer>
}

export const bytesOf = ({ buffer, byteOffset, byteLength }: Pixels["data"]) =>
  new Uint8ClampedArray(buffer, byteOffset, byteLength)

/** Gives memory for so many pixels; what was in it is written over. */
export type Room = (pixels: number) => Pixels["data"]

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
