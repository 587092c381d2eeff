/*
 * Checks the mask file from its cells up to whole files: how a field becomes a stream of runs, how
 * frames and header survive writing and reading, and how damaged input is met. A damaged stream
 * still gives a field, with outside for what is lacking, whereas a damaged header or frame column
 * makes `MaskFile.read` throw.
 */
import { expect, test } from "vitest"
import { dequantize, INSIDE, OUTSIDE, quantize } from "./field"
import { encodeMask, isMaskFile, MaskFile, type MaskFrame } from "./mask-file"
import { ByteList, readField, writeField } from "./stream"

const RECIPE = {
  model: "maker/model",
  source: "clip.mp4",
  first: 30,
  seedFrame: 31,
  points: [{ x: 0.5, y: 0.5, label: 1 }],
}
const HEADER = { gridWidth: 8, gridHeight: 8, width: 1920, height: 1080, frameRate: 30, recipe: RECIPE }

/**
 * Holds all that a stream tells apart: a run outside, a run inside, and the cells from -10 to 13
 * that are written one by one.
 */
const mixed = Int8Array.from({ length: 64 }, (_, i) => (i < 20 ? OUTSIDE : i < 40 ? INSIDE : i - 50))
const full = new Int8Array(64).fill(INSIDE)
const frame = (field: Int8Array, score = 1, iou = 1): MaskFrame => ({ field, score, iou })

const streamOf = (...cells: number[]) => {
  const list = new ByteList()
  writeField(Int8Array.from(cells), list)
  return [...list.bytes]
}

// The numbers repeat in turn: how many cells are outside, how many inside, how many follow
// literally, then those cells. So 5, -6 is written as 0, 0, 2, 5, 250, with -6 as an unsigned
// byte. The stream stops once the last cell is told.
test.each([
  [
    [127, 127, 127, -127],
    [0, 3, 0, 1],
  ],
  [[-127, -127, -127, -127], [4]],
  [
    [5, -6, 127, -127],
    [0, 0, 2, 5, 250, 0, 1, 0, 1],
  ],
])("a field of %j is the stream %j", (cells, bytes) => {
  expect(streamOf(...cells)).toEqual(bytes)
})

test("a file gives back its frames, its facts and what else stood in its header", () => {
  // The count of 99 is wrong on purpose: the number of frames given replaces it, while the unknown
  // `note` stays.
  const header = { ...HEADER, frameCount: 99, note: "kept" }
  const bytes = encodeMask(header, [frame(mixed, 2.5, 0.9), null, frame(full, 1, 0.3)])
  // Seven bytes in, the file starts at an odd offset of its buffer, where no Float32Array can be
  // laid over it. Reading must heed the view's offset.
  const shifted = new Uint8Array(bytes.length + 7)
  shifted.set(bytes, 7)
  for (const file of [MaskFile.read(bytes), MaskFile.read(shifted.subarray(7))]) {
    expect(file.header).toEqual({ ...header, frameCount: 3 })
    expect([0, 1, 2, 3, -1].map((i) => file.has(i))).toEqual([true, false, true, false, false])
    expect([file.score(0), file.iou(0), file.score(1), file.iou(2)]).toEqual([
      2.5,
      Math.fround(0.9),
      0,
      Math.fround(0.3),
    ])
    // Longer than the 64 cells, to show that an absent frame leaves the output alone and a present
    // one writes nothing past its grid.
    const output = new Int8Array(70).fill(9)
    expect(file.field(1, output)).toBe(false)
    expect(output[0]).toBe(9)
    expect(file.field(0, output)).toBe(true)
    expect([...output]).toEqual([...mixed, 9, 9, 9, 9, 9, 9])
    const short = new Int8Array(10)
    file.field(2, short)
    expect([...short]).toEqual(new Array(10).fill(INSIDE))
    expect(() => file.score(3)).toThrow(new RangeError("There is no mask frame 3; this file has 3."))
    expect(() => file.iou(-1)).toThrow(RangeError)
  }
})

test("long runs take counts of several bytes", () => {
  const field = new Int8Array(90_000).fill(OUTSIDE)
  // The 89,999 cells before it are one run, whose count is far too large for a byte.
  field[89_999] = 3
  const file = MaskFile.read(encodeMask({ ...HEADER, gridWidth: 300, gridHeight: 300 }, [frame(field)]))
  const output = new Int8Array(90_000)
  file.field(0, output)
  expect(output.every((cell, i) => cell === field[i])).toBe(true)
})

test("whatever a damaged stream doesn't say is outside", () => {
  const bytes = Uint8Array.from(streamOf(...mixed))
  for (let length = 0; length < bytes.length; length++) {
    const output = new Int8Array(64)
    readField(bytes.subarray(0, length), output)
    for (const [i, cell] of output.entries()) expect([OUTSIDE, mixed[i]]).toContain(cell)
    // The last cell of `mixed` is 13 and is told by the stream's last byte, so each shorter stream
    // loses it.
    expect(output[63]).toBe(OUTSIDE)
  }
  const endless = new Int8Array(64)
  readField(new Uint8Array(200).fill(0xff), endless)
  expect(endless.every((cell) => cell === OUTSIDE)).toBe(true)
})

/** A file with that metadata and nothing behind it. */
function fileWith(metadata: unknown): Uint8Array {
  const text = new TextEncoder().encode(typeof metadata === "string" ? metadata : JSON.stringify(metadata))
  const bytes = new Uint8Array(12 + text.length)
  // Four marker bytes and the layout revision; the metadata's length follows at byte 8,
  // little-endian, and the text at byte 12.
  bytes.set([0x50, 0x4c, 0x4d, 0x4b, 1])
  new DataView(bytes.buffer).setUint32(8, text.length, true)
  bytes.set(text, 12)
  return bytes
}

const good = encodeMask(HEADER, [frame(full)])
/**
 * With no frames to count, a file that ends after its metadata is complete.
 */
const counted = { ...HEADER, frameCount: 0 }

// The rows go from the first bytes to the frame columns, and each breaks one thing, so that its
// own sentence is the one thrown.
test.each([
  ["Not a mask file this version of Pelmor can read", new Uint8Array(12).fill(7)],
  ["Not a mask file this version of Pelmor can read", good.subarray(0, 11)],
  ["This mask uses layout revision 7, and Pelmor reads revision 1", good.with(4, 7)],
  ["This mask file is cut short inside its metadata", good.subarray(0, 14)],
  ["This mask file's metadata is not valid JSON", fileWith("{oops")],
  ["The mask's metadata has a bad gridWidth (undefined)", fileWith(null)],
  ["The mask's metadata has a bad gridHeight (-1)", fileWith({ ...counted, gridHeight: -1 })],
  ["The mask's metadata has a bad width (1.5)", fileWith({ ...counted, width: 1.5 })],
  ['The mask\'s metadata has a bad height ("8")', fileWith({ ...counted, height: "8" })],
  ["The mask's metadata has a bad frameCount (null)", fileWith({ ...counted, frameCount: null })],
  ["The mask's metadata has a bad frameRate (0)", fileWith({ ...counted, frameRate: 0 })],
  ["This mask file is cut short inside its frame columns", fileWith({ ...counted, frameCount: 2 })],
])("%s", (sentence, bytes) => {
  expect(() => MaskFile.read(bytes)).toThrow(`${sentence}; regenerate it with media_segment.`)
})

test("a file without frames, or without cells, is a file", () => {
  expect(isMaskFile(good)).toBe(true)
  const empty = MaskFile.read(fileWith(counted))
  // Frame 0 is the answer even where there is none, so ask `has` before relying on it.
  expect([empty.frameAt(3), empty.has(0)]).toEqual([0, false])
  const pointless = MaskFile.read(encodeMask({ ...HEADER, gridWidth: 0, gridHeight: 0 }, [frame(new Int8Array(0), 4)]))
  expect([pointless.has(0), pointless.score(0)]).toEqual([false, 4])
})

test("a frame holds until the next one starts", () => {
  // Absent frames will do, as only the rate and the number of frames matter here.
  const file = (frameRate: number, frames: number) =>
    MaskFile.read(encodeMask({ ...HEADER, frameRate }, new Array(frames).fill(null)))
  expect([0.049, 99, -1].map((time) => file(30, 3).frameAt(time))).toEqual([1, 2, 0])
  const slow = file(15, 30)
  // 0.5333 × 15 is 7.9995 and must count as frame 8, while 0.53 × 15 is 7.95 and stays at 7.
  expect([1 / 30, 2 / 30, 3 / 30, 0.5333, 0.53].map((time) => slow.frameAt(time))).toEqual([0, 1, 1, 8, 7])
  for (let i = 0; i < 30; i++) expect(slow.frameAt(i / 15)).toBe(i)
})

test("what is inside stays inside when its logit becomes a cell", () => {
  // 0.0001 would round to 0 and fall outside, so it is raised to 1. -0.0001 rounds to -0, which
  // `toEqual` tells from 0.
  expect([100, -100, 0.0001, 0, -0.0001].map(quantize)).toEqual([127, -127, 1, 0, 0])
  expect(dequantize(quantize(1.3))).toBeCloseTo(1.3, 1)
  expect(dequantize(0)).toBeLessThan(0)
  // The share is held at 0.9999, as a full 1 would give infinity: ln(1.9999 / 0.0001) is 9.9034.
  expect([dequantize(127), dequantize(-127)]).toEqual([expect.closeTo(9.9034, 3), expect.closeTo(-9.9034, 3)])
})
