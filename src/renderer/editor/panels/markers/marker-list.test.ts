/*
 * Runs a marker list against a test project through clicks, filters and a deletion. The steps
 * build on each other: picks made early are still there when a colour is hidden, and the last
 * deletion covers only what is left in view, so their order matters.
 */
import { createRoot } from "solid-js"
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, testProject } from "../../project/test-project"
import { markerListOf } from "./marker-list"

/**
 * The first and last share a colour, so hiding "Red" takes m0 and m3 away together and leaves m1
 * and m2.
 */
const COLORS = ["Red", "Green", "#123456", "Red"]

test("markers are searched, filtered, picked and changed together", async () => {
  const markers = COLORS.map((color, i) =>
    node("marker", { __source: `index.tsx:m${i}`, time: i, color, name: `Take ${i}` }),
  )
  const { project, asked } = testProject(() => scene({}, node("rect", { end: 9 }), ...markers))
  await project.load()
  await settled()
  const list = createRoot(() => markerListOf(project))
  // The index counts in the whole list, not in what the filters show.
  const click = (i: number, keys: Partial<Parameters<typeof list.click>[1]> = {}) =>
    list.click(list.all()[i]!, { isRange: false, isToggle: false, ...keys })
  const chosen = () => list.chosen().map(({ id }) => id)

  expect(list.labels().at(-1)).toBe("#123456")
  click(1)
  expect([chosen(), project.playhead.time()]).toEqual([["m1"], 1])
  click(3, { isRange: true })
  expect(chosen()).toEqual(["m1", "m2", "m3"])
  click(2, { isToggle: true })
  click(0, { isRange: true, isToggle: true })
  expect(chosen()).toEqual(["m0", "m1", "m2", "m3"])

  list.toggleLabel("Red")
  expect(chosen()).toEqual(["m1", "m2"])
  // The click that the range counts from is out of view.
  list.setQuery("take 1")
  // Only m1 matches the query, and with no visible start for the range the click picks that one
  // alone.
  click(1, { isRange: true })
  expect(chosen()).toEqual(["m1"])
  list.setQuery("")
  list.pickAll()
  await list.deleteChosen()
  const removed = ["m1", "m2"].map((id) => ({ kind: "remove", source: `index.tsx:${id}` }))
  expect(asked["project:apply-edits"]).toHaveBeenCalledWith("film", removed, { label: "Delete 2 markers" })
  expect(chosen()).toEqual([])
})
