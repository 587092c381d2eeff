import { afterEach, expect, test, vi } from "vitest"
import { node } from "../../../runtime/scene/test-tree"
import { scene, testProject } from "../project/test-project"
import { inTurn, isSettled } from "./in-turn"

afterEach(() => void vi.useRealTimers())

test("edits are made one after another, each at the playhead of its moment, and none waits for one that never ends", async () => {
  const { project } = testProject(() => scene({}, node("text", { __source: "index.tsx:title", end: 10 })))
  await project.load()
  vi.useFakeTimers()
  const made: unknown[] = []
  void inTurn(() => new Promise(() => made.push("hangs")))(project)
  for (const at of [1, 2]) {
    project.playback.setTime(at)
    void inTurn((_, time) => made.push(time))(project)
  }
  await vi.advanceTimersByTimeAsync(5000)
  expect([made, isSettled(project.edits)]).toEqual([["hangs"], false])
  await vi.advanceTimersByTimeAsync(5000)
  expect([made, isSettled(project.edits)]).toEqual([["hangs", 1, 2], true])
})
