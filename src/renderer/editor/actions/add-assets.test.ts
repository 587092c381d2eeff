/*
 * Checks which edits adding library files writes, and what the editor selects and places
 * afterwards. Each test starts from a loaded project with a 1280 by 720 scene, and `opened.asked`
 * holds the mocked answers of the main process. The tests then read the last `project:apply-edits`
 * call. Where selection or lanes matter, that call is also mocked to answer with an address, since
 * both are set from what comes back.
 */
import { beforeEach, expect, test, vi } from "vitest"
import type { Asset } from "../../../shared/media/library"
import { scene, settled, type TestProject, testProject } from "../project/test-project"
import { addAsset, addAssets } from "./add-assets"

const file = (path: string, kind: Asset["kind"], probed: Asset["probed"]): Asset => ({
  ...{ id: path, path, source: `/${path}`, kind, probed },
})

let opened: TestProject

beforeEach(async () => {
  opened = testProject(() => scene({ width: 1280, height: 720 }))
  // Both files carry their facts already, so adding them asks for no probe. One lies in the
  // project's own library, the other in the workspace's.
  const film = file("in/film.mp4", "video", { duration: 4, width: 1280, height: 720 })
  const mark = file("workspace:mark.png", "image", { width: 200, height: 100 })
  opened.asked["project:assets"]!.mockResolvedValue({ folders: [], bins: [], assets: [film] })
  opened.asked["project:asset-library"]!.mockResolvedValue({ root: "/", workspace: null, assets: [mark] })
  await opened.project.load()
  await settled()
})

/**
 * Leaves out each edit's `source`, a pending address made anew for every insert.
 */
const written = () => {
  const [, edits, { label }] = opened.asked["project:apply-edits"]!.mock.lastCall!
  return { label, edits: edits.map(({ tag, props }: { tag: string; props: object }) => [tag, props]) }
}

test("a file lies where it was dropped, in its own size, and is selected", async () => {
  // Answers the insert's pending address with a final one, which the selection must then hold.
  opened.asked["project:apply-edits"]!.mockImplementation(async (_id, [{ source }]) => ({
    ...{ skipped: [], inserted: [], files: ["index.tsx"], ids: { [source]: "index.tsx:new" } },
  }))
  // The drop point becomes the picture's centre: 200 - 100 = 100 and 300 - 50 = 250. The start
  // moves from 1.01 to 1, and a still lasts 5 seconds, so it ends at 6.
  await addAsset(opened.project, "workspace:mark.png", "image", { at: { x: 200, y: 300 }, time: 1.01 })
  expect(written()).toEqual({
    label: "Add mark.png",
    edits: [["image", { src: "workspace:mark.png", start: 1, end: 6, x: 100, y: 250, width: 200, height: 100 }]],
  })
  expect(opened.project.selection.sources()).toEqual(["index.tsx:new"])
})

test("captions stay on top of what is added", async () => {
  const stacks = { video: [], caption: [{ source: "index.tsx:words" }] }
  const lanes = { tracks: () => ({ stacks }), model: () => ({ clips: [] }), holdView() {} }
  opened.project.timeline.setView(lanes as never)
  await addAsset(opened.project, "in/film.mp4", "video")
  const [, [insert]] = opened.asked["project:apply-edits"]!.mock.lastCall!
  // What comes later in the source is painted on top, so the film has to be written before the
  // caption.
  expect(insert).toMatchObject({ tag: "video", before: "index.tsx:words" })
})

test("a film that is dropped on a track lies there, under the titles above it", async () => {
  const title = { source: "index.tsx:title", lane: 2, start: 0, end: 9 }
  // The film would run from 2 to 6. On lane 1 the sky ends at 1, so the lane is free then; the
  // title on lane 2 lasts until 9 and must stay above.
  const stacks = { caption: [], video: [{ source: "index.tsx:sky", lane: 1, start: 0, end: 1 }, title] }
  const lanes = { tracks: () => ({ stacks }), model: () => ({ clips: [] }), holdView() {} }
  opened.project.timeline.setView(lanes as never)
  opened.asked["project:apply-edits"]!.mockImplementation(async (_id, [{ source }]) => ({
    ...{ skipped: [], inserted: [], files: ["index.tsx"], ids: { [source]: "index.tsx:new" } },
  }))
  await addAsset(opened.project, "in/film.mp4", "video", { time: 2, lane: { video: 1 } })
  const [, [insert]] = opened.asked["project:apply-edits"]!.mock.lastCall!
  expect(insert).toMatchObject({ tag: "video", before: "index.tsx:title" })
  // The lane is kept in the view's track state under the new address, not in the inserted element.
  expect(opened.project.view.tracks().placed?.video).toEqual({ "index.tsx:new": 1 })
})

test("a sound that is dropped on another goes to the next free track", async () => {
  const lane = (n: number, ...clips: object[]) => ({ id: `A${n}`, n, clips })
  // The sound would run from 2 to 6. Lane 2 is taken until 9 and lane 3 is empty but gets locked
  // below, so lane 4 is the first that can take it.
  const audio = [lane(1), lane(2, { start: 0, end: 9 }), lane(3), lane(4)]
  const lanes = { tracks: () => ({ audio, stacks: { video: [], caption: [] } }), model: () => ({ clips: [] }) }
  opened.project.timeline.setView({ ...lanes, holdView() {} } as never)
  opened.project.view.setTracks({ lanes: { A3: { locked: true } } })
  opened.asked["project:apply-edits"]!.mockImplementation(async (_id, [{ source }]) => ({
    ...{ skipped: [], inserted: [], files: ["index.tsx"], ids: { [source]: "index.tsx:new" } },
  }))
  // Neither library knows `in/wind.wav`, so its length comes from this probe.
  opened.asked["media:probe"] = vi.fn(async () => ({ duration: 4, tracks: [] }))
  await addAsset(opened.project, "in/wind.wav", "audio", { time: 2, lane: { audio: 2 } })
  expect(opened.project.view.tracks().placed?.audio).toEqual({ "index.tsx:new": 4 })
})

test("several files of all libraries follow one another as one step", async () => {
  // No library knows `gone.mp4`, so it leaves neither an edit nor a gap. The film takes 2 to 6,
  // the still 6 to 11, and the second film starts at 11. Only the still gets an `end`. Without a
  // drop point it is centred: (1280 - 200) / 2 = 540 and (720 - 100) / 2 = 310.
  await addAssets(opened.project, ["in/film.mp4", "gone.mp4", "workspace:mark.png", "in/film.mp4"], 2)
  expect(written()).toEqual({
    label: "Add 3 files",
    edits: [
      ["video", { src: "in/film.mp4", start: 2, width: 1280, height: 720 }],
      ["image", { src: "workspace:mark.png", start: 6, end: 11, x: 540, y: 310, width: 200, height: 100 }],
      ["video", { src: "in/film.mp4", start: 11, width: 1280, height: 720 }],
    ],
  })
})

test("a file that nobody has looked into yet goes in at its size and length all the same", async () => {
  const fresh = { id: "new.mp4", path: "new.mp4", source: "/new.mp4", kind: "video" }
  opened.asked["project:assets"]!.mockResolvedValue({ folders: [], bins: [], assets: [fresh] })
  // The setup has already loaded the library, so the new list counts only after another load.
  await opened.project.libraries.own.load()
  const probe = { duration: 2, width: 720, height: 720, tracks: [] }
  opened.asked["media:probe"] = vi.fn(async () => probe)
  // The second film starts at 2 because the probe gives that length; without it, the 5 seconds of
  // a still would be used. The square is centred at (1280 - 720) / 2 = 280.
  await addAssets(opened.project, ["new.mp4", "new.mp4"], 0)
  const square = { src: "new.mp4", x: 280, width: 720, height: 720 }
  expect(written().edits).toEqual([
    ["video", { ...square, start: 0 }],
    ["video", { ...square, start: 2 }],
  ])
})
