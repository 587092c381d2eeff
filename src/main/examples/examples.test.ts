/*
 * Opens the shipped examples as projects in a running test app and holds them against their cards.
 * One app serves all tests, so copies pile up in its projects folder, and a later test can't
 * expect a copy without a number. The rest checks how copies and their sounds are named, and that
 * the posters exist.
 */
import { readdir, readFile } from "node:fs/promises"
import { join, resolve } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { type ElementPlace, SourceTree, tagOf } from "../edit/source/tree"
import { exists } from "../files/paths"
import { startTestApp, type TestApp } from "../ipc/test-app"
import { EXAMPLES, exampleCards } from "./examples"
import { openExample, soundsIn } from "./open-example"

let on: TestApp

beforeAll(async () => {
  on = await startTestApp({ dialogs: {} as never, system: {} as never }, resolve("dist"))
})
afterAll(() => on.close())

const open = (slug: string) => openExample(on.app.services.projects, on.app.services.docsDir, slug)

test.each(EXAMPLES)("$title plays with nothing added, as its card says", async ({ slug, title, aspect, seconds }) => {
  const { projects, worker } = on.app.services
  const { id, name, dir } = await open(slug)
  // A name without a number means the first copy, so these cases have to run before the test that
  // opens one of the examples again.
  expect(name).toBe(`${title} (example)`)
  await projects.ensureCompiles(id)
  const { scenes } = await worker.ask("context", { projectId: id })
  // "9:16" becomes 9 and 16, so the scene's width divided by its height must be close to 0.5625.
  const [across, down] = aspect.split(":").map(Number)
  expect(scenes).toMatchObject([{ duration: seconds }])
  expect(Number(scenes[0]!.width) / Number(scenes[0]!.height)).toBeCloseTo(across! / down!, 5)
  const { issues } = await worker.ask("check", { projectId: id, id: "main" })
  expect(issues).toEqual([])

  const source = new SourceTree(await readFile(join(dir, "index.tsx"), "utf8"), "index.tsx")
  // Only direct children of a `scene` count; what is nested deeper is left out.
  const inScene = source.elements.filter(
    ({ up }) => up?.node.type === "JSXElement" && tagOf(up as ElementPlace) === "scene",
  )
  // What people shall move by hand is written in the scene, and not drawn by a component.
  expect(inScene.length).toBeGreaterThan(3)
  expect(inScene.map(tagOf).filter((tag) => !/^[a-z]/.test(tag!))).toEqual([])
})

test("a second copy gets a number, and the sounds that the source names", async () => {
  // The second call starts after the first has ended, so the numbers come in this order.
  const [first, second] = [await open("showcase/afterglow-loop"), await open("showcase/afterglow-loop")]
  // "(example)" captures an empty text, which becomes 0 and then 1; "(example 3)" gives 3.
  const [before, after] = [first, second].map(({ dir }) => Number(/ \(example ?(\d*)\)$/.exec(dir)![1] || 1))
  expect(after).toBe(before! + 1)
  const source = await readFile(join(second.dir, "index.tsx"), "utf8")
  const files = soundsIn(source).map((id) => `${id.replace("/", "-")}.wav`)
  // Both sides are sorted, since a folder's listing promises no order.
  expect((await readdir(join(second.dir, "assets/sfx"))).sort()).toEqual(files.sort())
  // The slug is looked up in the list before a path is built from it, so this one reads no file.
  await expect(open("showcase/../../secret")).rejects.toThrow('"showcase/../../secret" is not one of the examples.')
})

test("sounds are found by their quoted paths, each once", () => {
  // The backticked path repeats the first and counts once; the last has no quotes and is passed
  // over.
  const source = `<audio src="sfx/click-firm.wav" /> 'sfx/ui_pop-soft.wav' \`sfx/click-firm.wav\` sfx/typing-run.wav`
  expect(soundsIn(source)).toEqual(["click/firm", "ui_pop/soft"])
})

test("each card has its picture", async () => {
  const posters = exampleCards(on.app.services.docsDir).map(({ poster }) => exists(poster.path))
  expect(await Promise.all(posters)).toEqual(EXAMPLES.map(() => true))
})
