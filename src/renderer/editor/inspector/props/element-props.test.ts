import { expect, test } from "vitest"
import { FILL, SCALE, SCALE_X } from "./element-props"

test.each([
  ["plain", SCALE, {}, undefined, { scale: 3 }],
  ["flipped", SCALE, { scaleX: -2, scaleY: 2 }, 2, { scaleX: -3, scaleY: 3 }],
  ["stretched", SCALE, { scaleX: 2 }, undefined, { scale: 3 }],
  // The scale of both sides would win over that of one.
  ["scaled as a whole", SCALE_X, { scale: 2 }, 2, { scaleX: 3, scaleY: 2, scale: undefined }],
  ["filled by another name", FILL, { color: "red" }, "red", { fill: 3 }],
])(
  "of a %s element a field shows what the picture has, and writes what changes it",
  (_name, prop, props, shown, written) => {
    expect(prop.read!(props)).toBe(shown)
    expect(prop.write!(3, props)).toEqual(written)
  },
)
