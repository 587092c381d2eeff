import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { entryById } from "../../elements/effects/catalog"
import { scene, settled, testProject } from "../../project/test-project"
import { toast } from "../../ui/toast"
import { abuts, applyOnto, applyToSelection, selectionTakes } from "./apply-effect"

const at = (id: string) => ({ __source: `index.tsx:${id}` })

async function film() {
  const inRow = (id: string, start: number, end: number) => node("rect", { ...at(id), start, end })
  const opened = testProject(() =>
    scene(
      {},
      node("rect", { ...at("box"), end: 4 }),
      node("audio", { ...at("tone"), end: 4 }),
      node("video", { ...at("cut"), keep: [[0, 1], [2, 3]] }), // biome-ignore format: short
      node("sequence", at("row"), inRow("a", 0, 2), inRow("b", 2.01, 4), inRow("c", 4.04, 5)),
    ),
  )
  await opened.project.load()
  await settled()
  const written = () => opened.asked["project:apply-edits"]!.mock.calls.at(-1)
  return { ...opened, written, nodeOf: (id: string) => opened.project.picture.node(`index.tsx:${id}`)! }
}

const blur = entryById("effect.blur")!

test("an effect goes on the selected clips that can have it, as one step, and the others say why not", async () => {
  const { project, written } = await film()
  await applyToSelection(project, blur)
  expect(toast()?.text).toBe("Select a clip first, or drag the effect onto one.")
  project.selection.set(["index.tsx:main"])
  expect(selectionTakes(project, blur)).toBe(false)
  project.selection.set(["index.tsx:box", "index.tsx:tone", "index.tsx:cut~0", "index.tsx:cut~1"])
  await applyToSelection(project, blur)
  const [, edits, { label }] = written()!
  expect([edits.map((edit: { parent: string }) => edit.parent), label]).toEqual([
    ["index.tsx:box", "index.tsx:cut"],
    "Add Blur to 2 clips",
  ])
  expect(toast()?.text).toBe("Blur changes the picture. Drop it on a V clip.")
})

test("a drop on a selected clip is for all that are selected, on another one for that alone", async () => {
  const { project, written, nodeOf } = await film()
  project.selection.set(["index.tsx:a", "index.tsx:box"])
  await applyOnto(project, blur, nodeOf("box"), "video")
  expect(written()![1]).toHaveLength(2)
  await applyOnto(project, blur, nodeOf("b"), "video")
  expect(written()![1]).toMatchObject([{ parent: "index.tsx:b" }])
})

test("clips that end and start on one frame abut", async () => {
  const { project, nodeOf } = await film()
  expect(["a", "b", "c"].map((id) => abuts(project.picture, nodeOf(id)))).toEqual([true, false, false])
})

test("at 60 frames a second clips abut on every frame, and not over a gap of one", async () => {
  const clip = (id: string, start: number, end: number) => node("rect", { ...at(id), start, end })
  const row = node("sequence", at("row"), clip("a", 0, 1.017), clip("b", 1.017, 2), clip("c", 2.017, 3))
  const { project } = testProject(() => scene({ fps: 60 }, row))
  await project.load()
  await settled()
  const found = ["a", "b"].map((id) => abuts(project.picture, project.picture.node(`index.tsx:${id}`)!))
  expect(found).toEqual([true, false])
})

test("a dissolve of two selected clips lies between them, and nobody hears that the last one leads nowhere", async () => {
  const { project, written } = await film()
  const dissolve = entryById("transition.dissolve")!
  project.selection.set(["index.tsx:b"])
  await applyToSelection(project, dissolve)
  const refusal = toast()
  expect(refusal?.text).toMatch(/needs a next clip/)
  project.selection.set(["index.tsx:a", "index.tsx:b"])
  await applyToSelection(project, dissolve)
  expect(written()![1]).toMatchObject([{ kind: "set", source: "index.tsx:a" }])
  expect(toast()).toBe(refusal)
})
