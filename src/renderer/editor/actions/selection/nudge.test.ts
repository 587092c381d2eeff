/*
 * Nudges one element by 10 pixels to the right and checks the props that are written.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, testProject } from "../../project/test-project"
import { nudge } from "./nudge"

// 40.4 + 10 = 50.4 is rounded to 50. With no vertical step, `y` must be absent from the edit.
test.each([
  ["a box", "rect", { x: 40.4 }, { x: 50 }],
  ["captions, from where their look has them", "captions", {}, { x: 670 }],
])("%s moves", async (_name, tag, props, moved) => {
  const { project, asked } = testProject(() =>
    scene({ width: 1920, height: 1080 }, node(tag, { ...props, end: 4, __source: "index.tsx:it" })),
  )
  await project.load()
  await settled()
  project.selection.select("index.tsx:it")
  await nudge(project, 10, 0)
  const [, [edit]] = asked["project:apply-edits"]!.mock.lastCall!
  expect(edit.props).toEqual(moved)
})
