import { expect, test, vi } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { clipboard } from "../../elements/clipboard"
import { scene, settled, testProject } from "../../project/test-project"
import { toast } from "../../ui/toast"
import { toggleLink } from "../cutting/link"
import { arrange } from "../selection/arrange"
import { group } from "../selection/group"
import { toggleHidden } from "../selection/hide"
import { copy, cut } from "./copy"
import { duplicate } from "./duplicate"
import { withFilesFirst } from "./footage"
import { paste } from "./paste"

vi.stubGlobal("navigator", { clipboard: { writeText: async () => {} } })

test("a clip that is cut takes the captions along that follow it", async () => {
  const { project, asked } = testProject(() => {
    const clips = ["talk", "other"].map((id) => node("video", { __source: `index.tsx:${id}`, src: "a.mp4", end: 4 }))
    const words = clips.map(({ id }) => node("captions", { __source: `index.tsx:words-${id}`, follow: id }))
    return scene({}, ...clips, ...words)
  })
  asked["project:serialize"] = vi.fn(async (_id, sources) => sources.map((source: string) => ({ source, jsx: source })))
  await project.load()
  await settled()
  project.selection.select("index.tsx:talk")
  await cut(project)
  const taken = ["index.tsx:talk", "index.tsx:words-talk"]
  expect(clipboard.items.map(({ jsx }) => jsx)).toEqual(taken)
  const [, edits] = asked["project:apply-edits"]!.mock.lastCall!
  expect(edits).toEqual(taken.map((source) => ({ kind: "remove", source })))
})

test("the look that was copied of one clip goes to the clips that are selected, and a new grade in place of theirs", async () => {
  const { project, asked } = testProject(() => {
    const graded = node("video", { __source: "index.tsx:a", end: 4 }, node("colorGrade", { __source: "index.tsx:old" }))
    return scene({}, graded, node("rect", { __source: "index.tsx:b", end: 4 }))
  })
  await project.load()
  await settled()
  clipboard.items = ["effect", "colorGrade"].map((tag) => ({ jsx: `<${tag} />`, tag, file: "index.tsx", ends: false }))
  project.selection.set(["index.tsx:a", "index.tsx:b"])
  await paste(project)
  const [, edits] = asked["project:apply-edits"]!.mock.lastCall!
  expect(edits).toMatchObject([
    { kind: "remove", source: "index.tsx:old" },
    { kind: "insert", parent: "index.tsx:a", jsx: "<effect />" },
    { kind: "insert", parent: "index.tsx:a", jsx: "<colorGrade />" },
    { kind: "insert", parent: "index.tsx:b", jsx: "<effect />" },
    { kind: "insert", parent: "index.tsx:b", jsx: "<colorGrade />" },
  ])
})

test("a group that is copied is pasted beside itself, again and again, and other clips into it", async () => {
  const { project, asked } = testProject(() =>
    scene(
      {},
      node("group", { __source: "index.tsx:names" }, node("text", { __source: "index.tsx:name" })),
      node("group", { __source: "index.tsx:copy" }),
      node("text", { __source: "index.tsx:title" }),
    ),
  )
  asked["project:serialize"] = vi.fn(async (_id, sources) =>
    sources.map((source: string) => ({ source, jsx: "<a />" })),
  )
  asked["project:apply-edits"] = vi.fn(async (_id, [{ source }]) => {
    return { skipped: [], inserted: [], files: ["index.tsx"], ids: { [source]: "index.tsx:copy" } }
  })
  await project.load()
  await settled()
  const pastedInto = async () => {
    await paste(project)
    return asked["project:apply-edits"]!.mock.lastCall![1][0].parent
  }
  project.selection.select("index.tsx:names")
  await copy(project)
  expect([await pastedInto(), project.selection.sources(), await pastedInto()]).toEqual([
    "index.tsx:main",
    ["index.tsx:copy"],
    "index.tsx:main",
  ])
  project.selection.select("index.tsx:title")
  await copy(project)
  project.selection.select("index.tsx:names")
  expect(await pastedInto()).toBe("index.tsx:names")
})

test("a title that is copied out of a group lasts as long as the group showed it", async () => {
  const { project, asked } = testProject(() => {
    const title = node("text", { __source: "index.tsx:title", start: 1 })
    return scene({ end: 20 }, node("group", { __source: "index.tsx:names", start: 3, end: 5 }, title))
  })
  asked["project:serialize"] = vi.fn(async () => [{ jsx: "<text />" }])
  await project.load()
  await settled()
  project.selection.select("index.tsx:title")
  await copy(project)
  expect(clipboard.items).toMatchObject([{ span: [4, 5], ends: true }])
})

test("keyframes that are copied come to the playhead, where another one makes way, or go to another clip", async () => {
  const { project, asked } = testProject(() => {
    const key = (id: string, time: number) => node("keyframe", { __source: `index.tsx:${id}`, time, value: time })
    const track = node(
      "keyframeTrack",
      { __source: "index.tsx:track", property: "x" },
      key("k1", 0),
      key("k2", 1),
      key("k3", 3),
    )
    return scene(
      {},
      node("rect", { __source: "index.tsx:a", end: 9 }, track),
      node("rect", { __source: "index.tsx:b", end: 9 }),
    )
  })
  asked["project:serialize"] = vi.fn(async (_id, sources) =>
    sources.map((source: string) => ({ source, jsx: "<keyframe />" })),
  )
  await project.load()
  await settled()
  const pasted = async () => {
    await paste(project)
    return asked["project:apply-edits"]!.mock.lastCall![1]
  }
  project.selection.set(["index.tsx:k1", "index.tsx:k2"])
  await copy(project)
  expect(toast()?.text).toBe("Copied 2 keyframes")
  project.playback.setTime(2)
  expect(await pasted()).toMatchObject([
    { kind: "insert", parent: "index.tsx:track", props: { time: 2 } },
    { kind: "remove", source: "index.tsx:k3" },
    { kind: "insert", parent: "index.tsx:track", props: { time: 3 } },
  ])
  project.selection.select("index.tsx:b")
  const [track, ...keys] = await pasted()
  expect(track).toMatchObject({ kind: "insert", parent: "index.tsx:b", tag: "keyframeTrack", props: { property: "x" } })
  expect(keys).toMatchObject([2, 3].map((time) => ({ kind: "insert", parent: track.source, props: { time } })))
})

test("commands for clips leave keyframes alone, and what belongs to a clip stays on it", async () => {
  const { project, asked } = testProject(() => {
    const keys = ["k1", "k2"].map((id, time) => node("keyframe", { __source: `index.tsx:${id}`, time }))
    const track = node("keyframeTrack", { __source: "index.tsx:track", property: "x" }, ...keys)
    const effects = ["blur", "glow"].map((id) => node("effect", { __source: `index.tsx:${id}` }))
    return scene({}, node("rect", { __source: "index.tsx:a", end: 9 }, track, ...effects))
  })
  await project.load()
  await settled()
  project.selection.set(["index.tsx:blur", "index.tsx:glow"])
  for (const act of [group, toggleLink]) await act(project)
  project.selection.set(["index.tsx:k1", "index.tsx:k2"])
  for (const act of [group, toggleHidden, toggleLink, duplicate]) await act(project)
  await arrange(project, false)
  expect(asked["project:apply-edits"]).not.toHaveBeenCalled()
})

test("a clip that is pasted into another project plays its own file there, which comes along once", async () => {
  const opened = async (assets: object[]) => {
    const clip = () => node("video", { __source: "index.tsx:talk", src: "talk.mp4", end: 4 })
    const { project, asked } = testProject(() => scene({}, clip()))
    asked["project:assets"] = vi.fn(async () => ({ folders: [], assets, bins: [] }))
    asked["project:serialize"] = vi.fn(async () => [{ jsx: '<video id="talk" src="talk.mp4" />' }])
    await project.load()
    await project.libraries.own.load()
    await settled()
    return { project, asked }
  }
  const theirs = { id: "1", path: "talk.mp4", source: "/one/assets/talk.mp4", kind: "video" }
  const one = await opened([theirs])
  one.project.selection.select("index.tsx:talk")
  await copy(one.project)
  const assets = [{ ...theirs, id: "2", source: "/two/assets/talk.mp4" }]
  const two = await opened(assets)
  two.asked["project:link-assets"] = vi.fn(async () => {
    // Somebody copies another clip meanwhile.
    clipboard.items = [{ jsx: "<rect />", tag: "rect", file: "index.tsx", ends: false }]
    assets.push({ ...theirs, path: "footage/talk.mp4" })
    return ["footage/talk.mp4"]
  })
  const pastedIn = async ({ project, asked }: typeof one) => {
    project.selection.select(null)
    await withFilesFirst(paste)(project)
    return asked["project:apply-edits"]!.mock.lastCall![1][0].jsx
  }
  const playing = (src: string) => expect.stringContaining(`src="${src}"`)
  const { items } = clipboard
  expect(await pastedIn(two)).toEqual(playing("footage/talk.mp4"))
  clipboard.items = items
  expect(await pastedIn(two)).toEqual(playing("footage/talk.mp4"))
  expect(two.asked["project:link-assets"]!.mock.calls).toEqual([["film", ["/one/assets/talk.mp4"], "footage"]])
  expect(await pastedIn(one)).toEqual(playing("talk.mp4"))
})
