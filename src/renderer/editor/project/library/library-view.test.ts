import { beforeEach, expect, test, vi } from "vitest"
import type { Asset, Library } from "../../../../shared/media/library"
import { setProjectScope } from "../../layout/shell"
import { setToast, toast } from "../../ui/toast"
import { scene, settled, type TestProject, testProject } from "../test-project"

const listing = (away: readonly string[], paths = ["in/a.mp4", "b.mp4"]): Library => ({
  folders: [],
  bins: [{ id: "day", name: "Day 1" }],
  assets: paths.map(
    (path): Asset => ({
      ...{ id: path, path, source: `/${path}`, kind: "video" },
      ...(away.includes(path) && { offline: true }),
    }),
  ),
})

let opened: TestProject
let project: TestProject["project"]

async function list(next: Library): Promise<string | undefined> {
  setToast(null)
  opened.asked["project:assets"]!.mockResolvedValueOnce(next)
  await opened.tell("project:assets-changed", "film")
  return toast()?.text
}

beforeEach(async () => {
  setProjectScope("project")
  opened = testProject(() => scene({}))
  project = opened.project
  opened.asked["project:assets"]!.mockResolvedValueOnce(listing(["b.mp4"]))
  await project.load()
  await settled()
})

test("files that go away and come back are told of, unless somebody just found them", async () => {
  expect(toast()).toBeNull()
  const [, b] = project.libraries.own.assets()
  expect(await list(listing(["in/a.mp4", "b.mp4"]))).toMatch(/^Media offline: a.mp4 was moved, .* to find it\.$/)
  expect(project.libraries.own.asset("b.mp4")).toBe(b)
  expect(await list(listing([]))).toBe("2 files are back online")
  expect(await list(listing(["in/a.mp4", "b.mp4"]))).toMatch(/^Media offline: 2 files were .* to find them\.$/)
  // A mistake in the list hides them for a while.
  expect(await list({ ...listing([], []), broken: "assets.yml has a mistake" })).toBeUndefined()
  expect(await list(listing(["in/a.mp4", "b.mp4"]))).toBeUndefined()
  project.libraries.own.expectBack()
  expect(await list(listing([]))).toBeUndefined()
})

test("what is gone from the library is selected no more, unless its list has a mistake in it", async () => {
  const { libraries } = project
  libraries.own.enter("day")
  libraries.own.pick(["b.mp4", "in/a.mp4"])
  await list({ ...listing([], ["in/a.mp4"]), bins: [], broken: "assets.yml has a mistake" })
  expect([libraries.own.sel(), libraries.own.bin()]).toEqual([["in/a.mp4"], "day"])
  await list({ ...listing([]), bins: [] })
  expect(libraries.own.bin()).toBeUndefined()
})

test("whoever asks while the library is being listed gets a newer listing, all the same one", async () => {
  const answers: ((library: Library) => void)[] = []
  const asked = opened.asked["project:assets"]!.mockImplementation(() => new Promise((answer) => answers.push(answer)))
  asked.mockClear()
  const loads = [1, 2, 3, 4].map(() => project.libraries.own.load())
  answers[0]!(listing([], ["old.mp4"]))
  await settled()
  answers[1]!(listing([], ["new.mp4"]))
  await Promise.all(loads)
  expect([project.libraries.own.assets().map(({ path }) => path), asked.mock.calls.length]).toEqual([["new.mp4"], 2])
})

test("Delete means files from a pick in the panel until clips are touched", () => {
  expect(project.libraries.isFocused()).toBe(false)
  project.libraries.own.pick(["b.mp4"])
  expect(project.libraries.isFocused()).toBe(true)
  setProjectScope("workspace")
  expect(project.libraries.isFocused()).toBe(false)
  setProjectScope("project")
  project.selection.select("index.tsx:main")
  expect(project.libraries.isFocused()).toBe(false)
  project.libraries.own.pickBin("day")
  expect(project.libraries.isFocused()).toBe(true)
  project.libraries.own.pickBin(null)
  expect(project.libraries.isFocused()).toBe(false)
})

test("files are in their new bin at once, whatever is listed meanwhile, and back in the old one if that fails", async () => {
  const { libraries } = project
  const inBin = () => libraries.own.assets().flatMap(({ path, bin }) => (bin ? `${path}: ${bin}` : []))
  let answer = (_: Promise<void>) => {}
  opened.asked["project:bins"] = vi.fn(() => new Promise<void>((resolve) => (answer = resolve)))

  const done = libraries.own.changeBins({ kind: "move-assets", paths: ["b.mp4"], bin: "day" })
  expect(inBin()).toEqual(["b.mp4: day"])
  await list(listing([]))
  expect(inBin()).toEqual(["b.mp4: day"])
  const after = listing([])
  after.assets[1]!.bin = "day"
  opened.asked["project:assets"]!.mockResolvedValueOnce(after)
  answer(Promise.resolve())
  await done
  await settled()
  expect(inBin()).toEqual(["b.mp4: day"])

  const refused = libraries.own.changeBins({ kind: "delete", id: "day" })
  expect([libraries.own.bins(), inBin()]).toEqual([[], []])
  answer(Promise.reject(new Error("assets.yml has a mistake")))
  await expect(refused).rejects.toThrow("mistake")
  expect([libraries.own.bins().length, inBin()]).toEqual([1, ["b.mp4: day"]])
})
