import { expect, test } from "vitest"
import { linkedWith } from "../../cuts/sound/links"
import { openTimelines } from "../../timeline/test-timeline"
import { deletePicked } from "../selection/delete"
import { toggleLink } from "./link"

test("clips with computed ids stay linked when another one before them goes and comes back", async () => {
  const timelines = await openTimelines()
  const film = await timelines.open(
    '<rect id={`a`} end={2} />\n<rect id={`b`} end={2} />\n<audio id={`c`} src="c.wav" end={2} />',
  )
  const { edits, picture, view } = film.project
  const source = await film.source()
  const linked = () =>
    linkedWith(view.tracks().links, film.clip("b").node.source!).map((each) => picture.node(each)?.id)
  film.select("b", "c")
  await film.does(() => toggleLink(film.project))
  expect(linked()).toEqual(["b", "c"])
  film.select("a")
  await film.does(() => deletePicked(film.project))
  expect(linked()).toEqual(["b", "c"])
  await film.does(() => edits.undo())
  expect(await film.source()).toBe(source)
  expect(linked()).toEqual(["b", "c"])
  await film.does(() => edits.undo())
  expect(linked()).toEqual(["b"])
  await timelines.close()
})
