import { beforeEach, expect, test, vi } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import type { Asset } from "../../../../shared/media/library"
import { setProjectScope } from "../../layout/shell"
import { scene, settled, type TestProject, testProject } from "../../project/test-project"
import { question } from "../../ui/dialog/ask"
import { setToast, toast } from "../../ui/toast"
import { importFiles } from "./import-files"
import { offlineTargets, relinkSelected } from "./relink"
import { clearSelected } from "./remove-files"
import { rename } from "./rename"

const file = (path: string, facts: Partial<Asset> = {}): Asset => ({
  ...{ id: path, path, source: `/card/${path}`, kind: "video", ...facts },
})

let assets: Asset[]
let shared: Asset[]
let opened: TestProject
let project: TestProject["project"]

/** What the main process is asked through a channel, and answers. */
function answers(channel: string, answer: (...values: never[]) => unknown) {
  opened.asked[channel] = vi.fn(async (_project: string, ...values: never[]) => answer(...values))
  return () => opened.asked[channel]!.mock.calls.map(([, ...values]) => values)
}

beforeEach(async () => {
  setProjectScope("project")
  setToast(null)
  assets = []
  shared = []
  const clip = (id: string, src: string) => node("video", { __source: `index.tsx:${id}`, src })
  opened = testProject(() => scene({}, clip("a", "a.mp4"), clip("b", "/card/b.mp4"), clip("c", "a.mp4")))
  project = opened.project
  answers("project:assets", () => ({ folders: [], bins: [], assets }))
  answers("project:asset-library", () => ({ root: "/", workspace: { name: "Studio" }, assets: shared }))
  await project.load()
  await settled()
})

const list = () => project.libraries.shown().load()

test("files are linked into the folder of their kind, and go into the bin in view", async () => {
  const linked = answers("project:link-assets", (files: string[], folder = "") => files.map((each) => folder + each))
  const bins = answers("project:bins", () => {})
  project.libraries.own.enter("day")
  await importFiles(project, ["/a.mp4", "/b.wav", "/c.mp4", "/d.txt"])
  expect(linked()).toEqual([
    [["/a.mp4", "/c.mp4"], "footage"],
    [["/b.wav"], "audio"],
    [["/d.txt"], undefined],
  ])
  const paths = ["footage/a.mp4", "footage/c.mp4", "audio/b.wav", "/d.txt"]
  expect(bins()).toEqual([[{ kind: "move-assets", paths, bin: "day" }]])
  expect(toast()?.text).toBe("Linked 4 files into the library.")
})

test("clips go on playing a file that gets another name, and it stays selected", async () => {
  assets = [file("a.mp4"), file("b.mp4")]
  await list()
  project.libraries.own.pick(["b.mp4", "a.mp4"])
  const renamed = answers("project:rename-asset", (_from, to: string) => {
    assets = [file(`${to}.mp4`), file("b.mp4")]
    return { path: `${to}.mp4`, edited: { skipped: [] } }
  })
  await rename(project, project.libraries.own, "a.mp4", " intro ")
  const uses = ["a", "c"].map((id) => ({ source: `index.tsx:${id}`, keyed: false }))
  expect(renamed()).toEqual([["a.mp4", "intro", uses]])
  expect(project.libraries.own.sel()).toEqual(["b.mp4", "intro.mp4"])
})

test("files that are found again bring along the others of their folder, and clips that name them by their place", async () => {
  assets = ["a.mp4", "b.mp4"].map((path) => file(path, { offline: true }))
  await list()
  project.selection.select("index.tsx:b")
  expect(offlineTargets(project)).toMatchObject([{ asset: { path: "b.mp4" } }])
  project.libraries.own.pick(["a.mp4", "b.mp4"])
  answers("project:pick-relink", () => "/moved/a.mp4")
  const others = [{ path: "b.mp4", target: "/moved/b.mp4" }]
  const relinked = answers("project:relink-asset", () => ({ others }))
  const alsoRelinked = answers("project:relink-others", () => {})
  const work = relinkSelected(project)
  await settled()
  expect(question()).toMatchObject({
    title: "Relink 1 more offline file?",
    body: "This offline file is also in the folder you picked, moved:",
    list: ["b.mp4"],
  })
  question()!.answer(true)
  await work
  expect([relinked(), alsoRelinked()]).toEqual([[["a.mp4", "/moved/a.mp4"]], [[others]]])
  const [, edits, { label }] = opened.asked["project:apply-edits"]!.mock.lastCall!
  expect([label, edits]).toEqual([
    "Relink media",
    [{ kind: "set", source: "index.tsx:b", keyed: false, props: { src: "/moved/b.mp4" } }],
  ])
  expect(toast()?.text).toBe("Relinked 2 files")
})

test("a file that left a linked folder is found again for its clips, though the library doesn't list it any more", async () => {
  const media = { errors: new Map([["a.mp4", "There is no file a.mp4."]]) }
  Object.assign(opened.mounts.at(-1)!.media, media)
  project.selection.select("index.tsx:a")
  answers("project:pick-relink", () => "/moved/a.mp4")
  answers("project:link-assets", () => ["footage/a.mp4"])
  await relinkSelected(project)
  const [, edits] = opened.asked["project:apply-edits"]!.mock.lastCall!
  const clips = ["a", "c"].map((id) => ({ source: `index.tsx:${id}`, props: { src: "footage/a.mp4" } }))
  expect(edits).toMatchObject(clips)
  expect(toast()?.text).toBe("Relinked a.mp4 to a.mp4")
})

test("a shared file that is in use stays, and the others go once somebody says so", async () => {
  shared = ["a", "b", "c"].map((name) => file(`workspace:${name}.png`))
  setProjectScope("workspace")
  await list()
  answers("project:asset-library-users", (_scope, path: string) => (path === "c.png" ? [] : ["Trailer"]))
  const removed = answers("project:asset-library-remove", () => {})
  project.libraries.shown().pick(shared.map(({ path }) => path))
  const work = clearSelected(project)
  await settled()
  expect(toast()?.text).toMatch(
    /^workspace:a.png is used by the project Trailer, .* 1 more of the files are in use too.$/,
  )
  expect(question()?.title).toBe("Delete c.png from Studio's assets?")
  question()!.answer(true)
  await work
  expect(removed()).toEqual([["workspace", "c.png"]])
})

test("a bin goes without a question, files after one", async () => {
  assets = [file("a.mp4")]
  await list()
  const bins = answers("project:bins", () => {})
  const removed = answers("project:remove-assets", () => {})
  project.libraries.own.pickBin("day")
  await clearSelected(project)
  expect([bins(), project.libraries.isFocused()]).toEqual([[[{ kind: "delete", id: "day" }]], false])
  project.libraries.own.pick(["a.mp4"])
  const work = clearSelected(project)
  question()!.answer(false)
  await work
  expect(removed()).toEqual([])
})
