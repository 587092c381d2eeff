/*
 * Checks the camera's arithmetic: fitting a frame, zooming about a point, storing and restoring a
 * view, and panning up to the limit.
 */
import { expect, test } from "vitest"
import { cameraOf, framing, panned, readView, viewOf, zoomed } from "./camera"

const HD = { x: 0, y: 0, width: 1920, height: 1080 }

test.each([
  ["as large as it is", HD, { width: 1944, height: 1104 }, { scale: 1, x: 12, y: 12 }],
  ["a tiny frame, no larger than 8 times", { x: 10, y: 0, width: 10, height: 10 }, { width: 1000, height: 1000 }, { scale: 8, x: 380, y: 460 }], // biome-ignore format: short
])("the frame fits: %s", (_name, frame, room, camera) => {
  // The padding counts once per direction: (1944 - 24) / 1920 = 1. The tiny frame would fit at
  // 97.6, is held at 8, and gets x = (1000 - 80) / 2 - 10 * 8 = 380.
  expect(framing(frame, room, 24)).toEqual(camera)
})

test("a zoom keeps what is under the pointer, and stops at 16 times", () => {
  const camera = { scale: 2, x: 100, y: -50 }
  const at = { x: 300, y: 250 }
  const near = zoomed(camera, 3, at)
  // Both cameras show stage point (100, 150) under the pointer; the new offsets are -300 and -650.
  expect([near.scale, (at.x - near.x) / near.scale, (at.y - near.y) / near.scale]).toEqual([6, 100, 150])
  expect(zoomed(near, 100, at).scale).toBe(16)
})

test("a view comes back as it was left; what is none fits the scene", () => {
  const room = { width: 800, height: 600 }
  const view = readView([2, 960, 540])
  expect(viewOf(cameraOf(view as [number, number, number], room), room)).toEqual([2, 960, 540])
  for (const none of [[0, 10, 10], [1, 2], "full", undefined, [1, Number.NaN, 2]]) expect(readView(none)).toBe("fit")
})

test("the frame follows a pan until only its edge is in sight", () => {
  const room = { width: 800, height: 600 }
  const camera = { scale: 0.5, x: 0, y: 0 }
  expect(panned(camera, { x: -100, y: 30 }, HD, room)).toEqual({ scale: 0.5, x: -100, y: 30 })
  // At half scale the frame is 960 wide, so 40 pixels stay in sight at the left; below, 600 - 40 =
  // 560.
  expect(panned(camera, { x: -5000, y: 5000 }, HD, room)).toEqual({ scale: 0.5, x: 40 - 960, y: 560 })
})
