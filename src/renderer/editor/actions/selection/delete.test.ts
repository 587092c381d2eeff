import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, testProject } from "../../project/test-project"
import { deletePicked } from "./delete"

test("what could not be deleted stays selected", async () => {
  const { project, asked } = testProject(() => scene({}, node("rect", { end: 4, __source: "index.tsx:box" })))
  await project.load()
  await settled()
  project.selection.select("index.tsx:box")
  const skipped = ["index.tsx:box (loop)"]
  asked["project:apply-edits"]!.mockResolvedValueOnce({ skipped, inLoops: skipped, inserted: [], ids: {}, files: [] })
  await deletePicked(project)
  expect(project.selection.sources()).toEqual(["index.tsx:box"])
  await deletePicked(project)
  expect(project.selection.sources()).toEqual([])
})
