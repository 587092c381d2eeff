/*
 * Ungroups two groups at once, of which only one may be taken apart, and checks the edits and the
 * message.
 */
import { expect, test, vi } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, testProject } from "../../project/test-project"
import { toast } from "../../ui/toast"
import { ungroup } from "./group"

test("a group that is all a component draws stays as it is, and what is in it keeps its times", async () => {
  const { project, asked } = testProject(() => {
    const group = (id: string) =>
      node("group", { __source: `index.tsx:${id}`, start: 2 }, node("text", { __source: `index.tsx:in-${id}` }))
    return scene({}, group("drawn"), group("written"))
  })
  // Answers are matched to groups by position, so the first one marks `drawn` as the group that
  // has to stay.
  asked["project:serialize"] = vi.fn(async () => [{ jsx: "", isDrawn: true }, { jsx: "" }])
  await project.load()
  await settled()
  project.selection.set(["index.tsx:drawn", "index.tsx:written"])
  await ungroup(project)
  const [, edits] = asked["project:apply-edits"]!.mock.lastCall!
  // The text has no start, which counts as 0 on the group's clock. As the group starts at 2, the
  // text is set to start at 2 before the unwrap.
  expect(edits).toMatchObject([{ source: "index.tsx:in-written" }, { kind: "unwrap", source: "index.tsx:written" }])
  expect(toast()?.text).toMatch(/component draws the group in several places/)
})
