// What a film's index says beside its numbers: where it was taken, when and with which device. Each clip of a card has texts
// of its own there, in the same places.

import type { Box, ReadBytes } from "../../../shared/media/film-index"
import { smpte } from "../../../shared/time"

/** Others may be told in another way than they are written, or not to their end. */
const PLAIN = /^[\x20-\x7e]{1,200}$/

/** Puts the texts of a `udta` or `meta` box into `texts`, and gives the rest of it. */
export function takeTexts(name: string, box: Box, texts: string[]): Buffer {
  const bytes = Buffer.from(box.bytes())
  const take = (text: string, rest: Buffer) => {
    if (!PLAIN.test(text)) return bytes
    texts.push(text)
    return rest
  }
  switch (name) {
    case "udta":
    case "ilst":
      return withinBox(box, 0, (inner, value) => takeTexts(name === "ilst" ? "value" : inner, value, texts))
    case "meta":
      // Only some write a version before the boxes.
      return withinBox(box, bytes.toString("latin1", 4, 8) === "hdlr" ? 0 : 4, (inner, value) =>
        inner === "ilst" ? takeTexts(inner, value, texts) : Buffer.from(value.bytes()),
      )
    case "value": {
      const isText = bytes.readUInt32BE(0) === bytes.length && bytes.readUInt32BE(8) === 1
      return isText ? take(bytes.toString("latin1", 16), bytes.subarray(4, 16)) : bytes
    }
    case "loci": {
      // A place with a name or a height is told with them.
      const isPlain = bytes[6] === 0 && bytes.readInt32BE(16) === 0
      if (!isPlain) return bytes
      const place = `${degrees(bytes.readInt32BE(12), 8)}${degrees(bytes.readInt32BE(8), 9)}/`
      return take(place, Buffer.from(bytes).fill(0, 8, 16))
    }
    // Action cameras number each clip and keep its settings there; no tag is made of them.
    case "MUID":
    case "GUMI":
    case "GPMF":
      return Buffer.alloc(0)
    default: {
      const isText = name.startsWith("©") && bytes.readUInt16BE(0) === bytes.length - 4
      return isText ? take(bytes.toString("latin1", 4), bytes.subarray(2, 4)) : bytes
    }
  }
}

function withinBox(box: Box, skip: number, restOf: (name: string, box: Box) => Buffer): Buffer {
  const parts = [box.bytes().subarray(0, skip)]
  let end = skip
  for (const [name, inner] of box.children(skip)) {
    parts.push(Buffer.from(name), restOf(name, inner))
    end += 8 + inner.view.byteLength
  }
  return Buffer.concat([...parts, box.bytes().subarray(end)])
}

/** As ffprobe writes them, with four decimals: "+52.5000". They are stored in 65536ths. */
function degrees(stored: number, width: number): string {
  const exact = (Math.abs(stored) * 10_000) / 65_536
  // Halves go to the even side.
  const rounded = exact % 1 === 0.5 ? 2 * Math.round(exact / 2) : Math.round(exact)
  return (stored < 0 ? "-" : "+") + (rounded / 10_000).toFixed(4).padStart(width - 1, "0")
}

/** The number of a film's first frame on its camera's clock, as it is read by people. */
export async function timecodeOf(clock: Box, read: ReadBytes): Promise<string | undefined> {
  const samples = clock.at("mdia", "minf", "stbl")!
  const format = samples.at("stsd")!.children(8)[0]![1].view
  const places = samples.at("stco")
  const [isDropped, base] = [(format.getUint32(12) & 1) === 1, format.getUint8(24)]
  // Slower and faster ones are written with other digits.
  if (!places || base <= 10 || base >= 100 || (isDropped && base % 30 > 0)) return undefined
  const first = await read(places.view.getUint32(8), 4)
  let frame = new DataView(first.buffer, first.byteOffset, first.length).getUint32(0)
  if (isDropped) {
    // Two numbers of thirty are left out each minute, though not each tenth.
    const skipped = base / 15
    const [tenths, rest] = [Math.floor(frame / (600 * base - 9 * skipped)), frame % (600 * base - 9 * skipped)]
    frame += skipped * (9 * tenths + Math.max(0, Math.floor((rest - skipped) / (60 * base - skipped))))
  }
  const label = smpte(frame / base, base)
  return frame < 24 * 3600 * base ? (isDropped ? label.replace(/:(?=..$)/, ";") : label) : undefined
}
