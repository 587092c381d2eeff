import { expect, test } from "vitest"
import { node } from "../../../runtime/scene/test-tree"
import { scene, testProject } from "../project/test-project"
import { carryPlayhead, inTurn } from "./in-turn"

async function film() {
  const { project } = testProject(() => scene({}, node("text", { __source: "index.tsx:title", end: 10 })))
  await project.load()
  return project
}

test("quick edits are each made at the playhead of their own moment", async () => {
  const project = await film()
  const made: number[] = []
  const press = inTurn((_, time) => made.push(time))
  const pressed = [1, 2, 3].map((time) => {
    project.playback.setTime(time)
    return press(project)
  })
  await Promise.all(pressed)
  expect([made, project.playhead.time()]).toEqual([[1, 2, 3], 3])
})

test("an edit that moves the playhead takes those along that were asked for at the same place, and nobody else", async () => {
  const project = await film()
  const made: number[] = []
  const press = inTurn((_, time) => {
    made.push(time)
    carryPlayhead(project, time, time + 1)
  })
  const pressed = [press(project), press(project)]
  project.playback.setTime(7)
  await Promise.all([...pressed, press(project)])
  expect([made, project.playhead.time()]).toEqual([[0, 1, 7], 8])
})
