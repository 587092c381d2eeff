/*
 * Asks the gallery's page to draw each picture marked as a reference and to measure how far it is
 * from the PNG stored for it. All distances are gathered before the first assertion, so a failure
 * lists every picture over the tolerance along with its distance. The last comparison holds a
 * picture against another one's reference, which proves that the measure can fail at all.
 */
import { readFile } from "node:fs/promises"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { galleryPage } from "./page"
import { type DrawingPage, openGallery, referenceFile } from "./test-drawing-page"

/** Browsers smooth edges and letters a little differently from version to version. */
const TOLERANCE = 12

let gallery: DrawingPage<typeof galleryPage>
beforeAll(async () => {
  gallery = await openGallery()
})
// If opening fails, the variable is still undefined here, and the question mark keeps that first
// error from being joined by a second.
afterAll(() => gallery?.close())

const reference = async (room: string, name: string) =>
  `data:image/png;base64,${await readFile(referenceFile(room, name), "base64")}`

test("pictures are drawn as they were when someone looked at them", async () => {
  const references = await gallery.ask("references")
  const distances = new Map<string, number>()
  for (const { room, name } of references) {
    distances.set(`${room}/${name}`, await gallery.ask("distance", room, name, await reference(room, name)))
  }
  expect([...distances].filter(([, distance]) => distance > TOLERANCE)).toEqual([])
  // Corners that aren't rounded would be enough.
  const plain = await gallery.ask("distance", "boxes", "rect", await reference("boxes", "rounded"))
  expect(plain).toBeGreaterThan(TOLERANCE)
})
