/*
 * Runs deletion against a test project and checks the selection afterwards and the edits that were
 * sent.
 */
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
  // Only the first request gets this answer. The second deletion falls back to the project's usual
  // reply, which shows that the selection had been kept for another try and is cleared once the
  // write succeeds.
  asked["project:apply-edits"]!.mockResolvedValueOnce({ skipped, inLoops: skipped, inserted: [], ids: {}, files: [] })
  await deletePicked(project)
  expect(project.selection.sources()).toEqual(["index.tsx:box"])
  await deletePicked(project)
  expect(project.selection.sources()).toEqual([])
})

test("what was placed by a clip that is deleted stays where it was seen", async () => {
  const { project, asked, mounts } = testProject(() =>
    scene(
      {},
      node("video", { __source: "index.tsx:talk", src: "a.mp4", start: 2, end: 6 }),
      node("video", { __source: "index.tsx:cam", src: "b.mp4", syncTo: "talk", end: 6 }),
    ),
  )
  await project.load()
  await settled()
  // The second clip has no start of its own, only `syncTo`. Its place is the first clip's start
  // plus the measured offset, 2 + 0.52 = 2.52, and has to be written out before that clip goes.
  Object.assign(mounts[0]!.media, { sync: () => ({ offset: 0.52, confidence: 1 }) })
  project.selection.select("index.tsx:talk")
  await deletePicked(project)
  expect(asked["project:apply-edits"]!.mock.lastCall![1]).toMatchObject([
    { kind: "remove", source: "index.tsx:talk" },
    { kind: "set", source: "index.tsx:cam", props: { syncTo: undefined, start: 2.52 } },
  ])
})
