/*
 * Adds markers through a real timeline and reads them back from the source.
 */
import { expect, test } from "vitest"
import { openTimelines } from "../../timeline/test-timeline"
import { addMarker } from "./edit-markers"

test("a moment is marked once, and the next one beside it", async () => {
  const timelines = await openTimelines()
  const film = await timelines.open('<rect id="a" end={4} />')
  const source = await film.source()
  for (const time of [1, 1, 1.04, 1]) {
    film.goTo(time)
    await film.does(() => addMarker(film.project))
  }
  expect((await film.source()).match(/(?<=<marker time=)\S+/g)).toEqual(["{1}", "{1.04}"])
  // Two undos restore the source, so the two repeated tries at 1 left no steps in the history
  // either.
  for (let i = 0; i < 2; i++) await film.does(() => film.project.edits.undo())
  expect(await film.source()).toBe(source)
  await timelines.close()
})
