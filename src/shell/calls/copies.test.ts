/*
 * Checks that values survive the way through text and byte arrays, and that those without a copy
 * are refused.
 */
import { expect, test } from "vitest"
import { copyIn, copyOut } from "./copies"

test("a copy holds every kind of value that a call may carry", () => {
  const value = {
    plain: ["text", 1.5, true, null, { deep: [[]] }],
    absent: [undefined, { undefined: undefined }],
    numbers: [Number.NaN, Infinity, -Infinity, 2n ** 80n],
    bytes: [new Uint8Array([1, 2]), new Uint8Array(), new Float32Array([0.5, Infinity]), new ArrayBuffer(3)],
    part: new Uint16Array([1, 2, 3]).subarray(1),
    dates: [new Date(5), new Date(Number.NaN)],
    map: new Map<unknown, unknown>([[{ key: 1 }, new Set([undefined, new Map()])]]),
    long: ['\ufeffÄ\0"'.repeat(20_000), `\ud800${" ".repeat(70_000)}`],
    looksLikeAMark: { $: ["Map", [[undefined, { $: 1 }]]] },
    error: Object.assign(new TypeError("Too late."), { code: "busy" }),
  }
  const { text, arrays } = copyOut(value)
  // `slice` gives each array memory of its own, as `copyIn` demands. Without it `part`, 4 bytes
  // from offset 2, would come back as all three numbers of its buffer.
  const copy = copyIn({ text, arrays: arrays.map((bytes) => bytes.slice()) })
  expect(copy).toStrictEqual({
    ...value,
    error: Object.assign(new Error("Too late."), { name: "TypeError", code: "busy" }),
  })
  expect(copy).toHaveProperty("error.code", "busy")
})

test.each([
  ["function", () => {}],
  ["Promise", Promise.resolve()],
])("a %s is refused, wherever it is", (kind, value) => {
  // The function fails by its `typeof`, the promise by its `Symbol.toStringTag`, here inside a
  // list within an object.
  expect(() => copyOut({ list: [value] })).toThrow(`A ${kind} can't be sent`)
})
