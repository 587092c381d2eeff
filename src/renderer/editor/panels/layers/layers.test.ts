/*
 * Tries createLayers on a small project of two scenes, without drawing the panel: the order and
 * folding of rows, picking, double clicks and adding. `film` builds a fresh project for each test
 * and writes rows as short strings, so that a whole tree is compared at once. What adding does is
 * read from the calls recorded for `project:apply-edits`.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { sourceOf } from "../../monitor/source/source-monitor"
import { settled, testProject } from "../../project/test-project"
import { createLayers } from "./layers"

const at = (id: string) => ({ __source: `index.tsx:${id}` })

async function film() {
  // The video keeps two ranges, which makes it a cut clip with the parts talk~0 and talk~1.
  const tree = () =>
    node(
      "stage",
      at("stage"),
      node(
        "scene",
        { ...at("main"), active: true, fps: 25 },
        node("video", { ...at("talk"), keep: [[1, 2], [3, 4]] }), // biome-ignore format: short
        node("group", at("names"), node("text", at("title")), node("rect", at("bar"))),
      ),
      node("scene", { ...at("short"), x: 2000, width: 1080, height: 1920 }, node("rect", at("card"))),
    )
  const test = testProject(tree)
  await test.project.load()
  const layers = createLayers(test.project)
  // A minus marks an open row, a plus a folded one, and a row that holds nothing gets no mark.
  const mark = (isOpen?: boolean) => (isOpen === undefined ? "" : isOpen ? " -" : " +")
  const rows = () => layers.rows().map(({ node, depth, isOpen }) => `${depth} ${node.id}${mark(isOpen)}`)
  return { ...test, layers, rows }
}

test("layers are listed from the top down, a cut clip folded, and stay turned over through a build", async () => {
  const { project, layers, rows, tell } = await film()
  // Later children lie on top, so `names` comes before `talk`, and `bar` before `title`.
  const folded = ["0 main -", "1 names -", "2 bar", "2 title", "1 talk +", "0 short -", "1 card"]
  expect(rows()).toEqual(folded)
  // The same call does opposite things here: `talk` starts folded and opens, `names` starts open
  // and folds.
  layers.turn(project.picture.node("index.tsx:talk")!)
  layers.turn(project.picture.node("index.tsx:names")!)
  const turned = ["0 main -", "1 names +", "1 talk -", "2 talk~0", "2 talk~1", "0 short -", "1 card"]
  expect(rows()).toEqual(turned)
  await tell("project:changed", "film")
  expect(rows()).toEqual(turned)
})

test("a click on another scene's element brings that scene", async () => {
  const { project, layers } = await film()
  const card = project.picture.node("index.tsx:card")!
  layers.pick(card, false)
  expect([project.selection.sources(), project.picture.scene()?.id]).toEqual([["index.tsx:card"], "short"])
  // Toggling the one element that is selected leaves nothing selected.
  layers.pick(card, true)
  expect(project.selection.sources()).toEqual([])
})

test("a double click opens a scene in Source, and Program shows what it did", async () => {
  const { project, layers } = await film()
  const short = project.picture.node("index.tsx:short")!
  // The calls follow a double click: `main` is noted, the first pick brings `short`, and `open`
  // puts `main` back.
  layers.noteScene()
  layers.pick(short, false)
  layers.pick(short, false)
  expect(project.picture.scene()?.id).toBe("short")
  layers.open(short)
  expect([project.picture.scene()?.id, sourceOf(project).item()]).toMatchObject([
    "main",
    { kind: "scene", name: "short" },
  ])
})

test("what is added begins at the nearest frame; a scene lies beside the last one", async () => {
  const { project, layers, asked } = await film()
  // At 25 fps a frame lasts 0.04 seconds, so 1.01 is a quarter of a frame past 1 and snaps back to
  // it.
  project.playback.setTime(1.01)
  await layers.add("rect")
  layers.addScene()
  // addScene gives no promise to await, so its write has to settle before the calls are read.
  await settled()
  const [rect, added] = asked["project:apply-edits"]!.mock.calls.map(([, [edit]]) => edit)
  expect(rect).toMatchObject({ parent: "index.tsx:main", tag: "rect", props: { start: 1, end: 6 } })
  // The size is that of the last scene, and x is its left edge 2000, plus its width 1080, plus a
  // gap of 200.
  expect(added).toMatchObject({ tag: "scene", props: { name: "Scene 3", width: 1080, height: 1920, x: 3280 } })
})
