/*
 * Checks the model's parts that need no graphics card: the order in which remembered frames are
 * laid out, the reading of tensors and half-precision numbers from a model's bytes, and the
 * refusal of constants that don't fit. Two of the tests read the model's real files by a path
 * relative to the working directory.
 */
import { readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { readConstants } from "./constants"
import { halfToFloat, readInitializer } from "./initializer"
import { MemoryBank } from "./memory"

const TINY = "src/main/models/small/sam2/sam2.1-tiny-fp16"

test("the memory shows the frame with the points, then the newest ones, and fills up with the newest", () => {
  const bank = new MemoryBank()
  // One token per frame makes a slot one number wide, so the first seven numbers of the memory
  // name the frame in each slot and the pointers start at 7.
  const frame = (index: number) => ({
    index,
    tokens: Float32Array.of(index),
    pointer: new Float32Array(256).fill(index),
  })
  bank.seed(frame(3))
  for (const index of [4, 5]) bank.remember(frame(index))
  const ages = Array.from({ length: 7 }, (_, age) => Float32Array.of(age))
  const rows = () => {
    const { memory, positions } = bank.rows(ages, new Float32Array(16 * 64))
    return [[...memory.subarray(0, 7)], [...positions.subarray(0, 7)]]
  }
  // Known frames run 3, 5, 4. Slots 3 to 6 repeat frame 5 along with its position 0, while the
  // prompted frame takes the last position, 6.
  expect(rows()).toEqual([[3, 5, 4, 5, 5, 5, 5], [6, 0, 1, 0, 0, 0, 0]]) // biome-ignore format: two short lists
  const pointers = bank.rows(ages, new Float32Array(16 * 64)).memory.subarray(7)
  // Spare pointer slots repeat the oldest tracked frame, 4, unlike the spare token slots above.
  expect([0, 1, 2, 3, 15].map((slot) => pointers[slot * 256])).toEqual([3, 5, 4, 4, 4])
  // The span is min(10, 16) - 1 = 9, so frame 3 seen from 6 is 3/9 away.
  const distances = [...bank.distances(6, 10)].map((share) => Math.round(share * 9))
  expect(distances.slice(0, 4)).toEqual([3, 1, 2, 2])

  for (let index = 6; index < 40; index++) bank.remember(frame(index))
  expect(bank.distances(40, 40)).toHaveLength(16)
  bank.rewind()
  expect(rows()[0]).toEqual([3, 3, 3, 3, 3, 3, 3])
})

test("a tensor is read out of a model's file", () => {
  const file = readFileSync(`${TINY}/onnx/vision_encoder.onnx`)
  const places = readInitializer(file, "pos_embed")
  expect(places).toHaveLength(256 * 1024)
  // An offset of 3 catches a reader that ignores where its view begins or needs aligned floats.
  const inside = new Uint8Array(file.length + 3)
  inside.set(file, 3)
  expect(readInitializer(inside.subarray(3), "pos_embed")).toEqual(places)
  expect(() => readInitializer(file, "nothing")).toThrow("no initializer named nothing")
})

test.each([
  ["a number without an end", [0x80], "in the middle of a varint"],
  ["a part that is longer than the file", [0x3a, 5, 0], "in the middle of a field"],
  ["an unknown type", [0x3b], "wire type 3"],
  ["fields of a fixed size, and no graph", [0x09, ...Array(8).fill(0), 0x0d, 0, 0, 0, 0], "has no graph"],
])("%s in a model's file is told", (_what, bytes, message) => {
  expect(() => readInitializer(Uint8Array.from(bytes), "pos_embed")).toThrow(message)
})

test("numbers of half precision are read as they are", () => {
  // 0x0001 is the smallest subnormal, and `toEqual` tells -0 from 0.
  const halves = [0x0000, 0x3c00, 0xc000, 0x0001, 0x7c00, 0xfc00, 0x7e00, 0x8000]
  expect(halves.map(halfToFloat)).toEqual([0, 1, -2, 2 ** -24, Infinity, -Infinity, NaN, -0])
})

test("constants of another model are refused", () => {
  const text = readFileSync(`${TINY}/constants.json`, "utf8")
  expect(readConstants(text, "constants.json", 512).temporal).toHaveLength(7)
  expect(() => readConstants(text, "constants.json", 1024)).toThrow(
    "constants.json describes image size 512 with 7 memory frames; expected 1024 and 7.",
  )
  const cut = JSON.stringify({ ...JSON.parse(text), memory_temporal_positional_encoding: [[1, 2]] })
  expect(() => readConstants(cut, "constants.json", 512)).toThrow("has 2 temporal encoding values; expected 448.")
})
