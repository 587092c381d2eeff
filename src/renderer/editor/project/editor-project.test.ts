/*
 * Exercises an open project as a whole, from loading and rebuilding to selection, edits, view and
 * clocks, with the main process and the mounts played by `testProject`. Before each test a project
 * is loaded whose scene, build and run are read from shared variables through closures. A test
 * therefore assigns those variables first and then tells `project:changed`, which makes the
 * project compile and mount anew. `opened.asked` holds a mock per channel, to set answers and
 * check calls, and `opened.mounts` the mounts in the order they were made, the one from `load`
 * first.
 */
import { createEffect, createRoot, onCleanup } from "solid-js"
import { beforeEach, expect, test, vi } from "vitest"
import { type Props, type SceneNode, setProps } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import { toast } from "../ui/toast"
import { skippedSentence } from "./edits/refusals"
import { perProject } from "./per-project"
import type { ProjectBuild } from "./picture/build"
import type { PreviewMount } from "./picture/picture"
import { scene, settled, type TestProject, testDisplay, testProject } from "./test-project"

// Every picture is there at once.

const title = () => node("text", { __source: "index.tsx:title", end: 10 })
/**
 * Several tests count on this span from 2 to 4: a gesture that moves the start to 3 has to give
 * [3, 4], and one that lets go of the start has to fall back to 2.
 */
const box = () => node("rect", { __source: "index.tsx:box", start: 2, end: 4 })

/** What the scene holds in its next build. */
let elements: () => SceneNode[]
/**
 * Merged into the next answer to a compile. An empty object stands for a build that succeeds, so a
 * test mends a broken source by setting `{}`.
 */
let build: Partial<ProjectBuild>
/**
 * Called through a closure below rather than handed over, so that a test can replace it for the
 * mounts still to come.
 */
let run: PreviewMount["run"]
let opened: TestProject
let project: TestProject["project"]

// The variables are reset before the project is made, since loading already reads them. Loading
// also leaves one mount and its calls behind, which the counts in the tests include: the first
// `project:changed` of a test makes the second mount.
beforeEach(async () => {
  elements = () => [title(), box()]
  build = {}
  run = async () => {}
  opened = testProject(
    () => scene({}, ...elements()),
    () => build,
    (info) => run(info),
  )
  project = opened.project
  await project.load()
  await settled()
})

const sources = (nodes: readonly SceneNode[]) => nodes.map(({ source }) => source)

// `load` runs up to its first wait before `dispose` is called, so by then the listeners stand and
// a build is on its way. Disposing has to take the listeners down and keep the late build from
// mounting, and the look at `hasEnded` after the wait has to come before the libraries are asked
// for.
test("whoever leaves a project while it loads hears no more of it", async () => {
  testDisplay()
  const { project, asked, listeners } = testProject(() => scene({}))
  const loading = project.load()
  project.dispose()
  await loading
  expect([listeners(), project.picture.mount(), asked["project:assets"]!.mock.calls]).toEqual([0, null, []])
})

test("of two builds only the newer shows, whichever comes first", async () => {
  // The resolvers in the order of asking: 0 belongs to the older build, 1 to the newer. Holding
  // them lets the test answer in reverse.
  const answers: ((build: Partial<ProjectBuild>) => void)[] = []
  opened.asked["project:compile"]!.mockImplementation(() => new Promise((answer) => answers.push(answer)))
  await opened.tell("project:changed", "film")
  await opened.tell("project:changed", "film")
  answers[1]!({ ok: true, code: "…" })
  await settled()
  answers[0]!({ ok: false, error: "An old mistake" })
  await settled()
  expect([project.build.compileError(), project.picture.mount() === opened.mounts.at(-1)]).toEqual([null, true])
  // There are two mounts, that of `load` and that of the newer build. The first was destroyed once
  // when it was replaced; the late answer neither made a third nor touched the second.
  expect(opened.mounts.map(({ destroy }) => vi.mocked(destroy).mock.calls.length)).toEqual([1, 0])
})

// A change replaces the code from `start` up to but not including `end`. In "the first film", 4 to
// 9 is "first", which becomes "second"; then 0 to 4, "the " with its space, is cut out.
test("of a build's code only what has changed is sent", async () => {
  const ran: (string | undefined)[] = []
  run = async (info) => void ran.push(info.code)
  build = { number: 7, code: "the first film" }
  await opened.tell("project:changed", "film")
  build = { number: 8, code: undefined, codeChange: { start: 4, end: 9, text: "second" } }
  await opened.tell("project:changed", "film")
  build = { number: 9, code: undefined, codeChange: { start: 0, end: 4, text: "" } }
  await opened.tell("project:changed", "film")
  expect(ran).toEqual(["the first film", "the second film", "second film"])
  // Each request names the number of the build held so far, against which the change is counted.
  // The slice leaves out the request that `load` made.
  expect(opened.asked["project:compile"]!.mock.calls.slice(-3)).toEqual([["film", 1], ["film", 7], ["film", 8]]) // biome-ignore format: short
})

// A failed compile makes no mount, so the count stays at the one from `load`. It rises to 2 once
// the source compiles, and the error goes with it.
test("a source that doesn't compile says why, over the picture that stood", async () => {
  build = { ok: false, code: undefined, error: "Unexpected token" }
  await opened.tell("project:changed", "film")
  expect([project.build.compileError(), opened.mounts.length]).toEqual(["Unexpected token", 1])
  build = {}
  await opened.tell("project:changed", "film")
  expect([project.build.compileError(), opened.mounts.length]).toEqual([null, 2])
})

test("a project that stops with an error says so until it is mended, one that never ends gives way to the next", async () => {
  run = async () => {
    throw new Error("No budget left")
  }
  await opened.tell("project:changed", "film")
  expect([project.build.renderError(), toast()?.text]).toEqual([
    "No budget left",
    "Project failed to render: No budget left",
  ])
  // This run never settles, so the next build must not wait for it. Counting from `load`, the
  // mounts are 0, the one that throws 1, this one 2 and its successor 3; mount 2 has to be
  // destroyed although it is still running.
  run = () => new Promise(() => {})
  await opened.tell("project:changed", "film")
  run = async () => {}
  await opened.tell("project:changed", "film")
  expect([project.build.renderError(), toast(), project.picture.mount() === opened.mounts[3]]).toEqual([
    null,
    null,
    true,
  ])
  expect(opened.mounts[2]!.destroy).toHaveBeenCalled()
})

test("what a component draws is followed where another use comes before it, and nothing else is changed in its place", async () => {
  let titles = ["One", "Two"]
  // The use is numbered from the second one on: "Title in main", then "Title 2 in main". A title
  // put in front shifts the numbers of those behind it, which is what this test is about.
  const title = (words: string, i: number) =>
    node("text", { __source: "index.tsx:words", __use: `index.tsx:Title${i ? ` ${i + 1}` : ""} in main`, name: words })
  const { project, tell, asked } = testProject(() => scene({}, ...titles.map(title)))
  await project.load()
  // The titles share one `__source`, so an address can't be written out here and is looked up in
  // the scene by name.
  const addressOf = (name: string) =>
    [...project.picture.scene()!.walk()].find(({ props }) => props.name === name)!.source!
  const two = addressOf("Two")
  project.selection.select(two)
  const drag = project.edits.begin()
  drag.change([{ kind: "set", source: two, props: { x: 5 } }])

  // "Two" is now the third use, and the address that it had belongs to "One". The selection has to
  // follow the element to its new address, while the drag, which still names the old one, must not
  // be written, or it would move "One".
  titles = ["Agent's", "One", "Two"]
  await tell("project:changed", "film")
  expect(project.selection.nodes().map(({ props }) => props.name)).toEqual(["Two"])
  drag.change([{ kind: "set", source: two, props: { x: 6 } }])
  expect(await drag.commit()).toBeUndefined()
  expect(asked["project:apply-edits"]).not.toHaveBeenCalled()
})

// Setting drops the duplicate and the undefined entry. `toBe` asks for the very same array after a
// build that changes nothing selected, because a new one would wake the readers of the signal.
test("the selection outlasts a change of the source, without what is gone", async () => {
  project.selection.set(["index.tsx:title", "index.tsx:box", "index.tsx:title", undefined])
  const before = project.selection.sources()
  await opened.tell("project:changed", "film")
  expect(project.selection.sources()).toBe(before)
  elements = () => [box()]
  await opened.tell("project:changed", "film")
  expect(project.selection.sources()).toEqual(["index.tsx:box"])
})

// `toBe` compares identity: the second call has to return what the first one made. Cleanups
// registered while it is made run when the project is disposed, not earlier.
test("what a room keeps of a project is made once, and ends with it", () => {
  const ended = vi.fn()
  const keptOf = perProject(({ id }) => {
    onCleanup(ended)
    return { id }
  })
  expect(keptOf(project)).toBe(keptOf(project))
  expect([keptOf(project), ended.mock.calls.length]).toEqual([{ id: "film" }, 0])
  project.dispose()
  expect(ended).toHaveBeenCalledOnce()
})

test("elements are picked alone, added and taken out", () => {
  const [a, b, c] = ["index.tsx:title", "index.tsx:box", "index.tsx:stage"] as const
  project.selection.select(a)
  project.selection.select(b, { extend: true })
  // Extending by what is already selected moves it to the end, so [a, b] becomes [b, a].
  project.selection.select(a, { extend: true })
  expect(project.selection.sources()).toEqual([b, a])
  project.selection.select(a, { toggle: true })
  // Null with `extend` leaves the selection as it is, whereas a call without arguments, as at the
  // end, empties it.
  project.selection.select(null, { extend: true })
  expect(project.selection.sources()).toEqual([b])
  project.selection.select(c, { toggle: true })
  // The scene draws no such element as `c`, so `nodes` passes over it though it was just picked.
  expect(sources(project.selection.nodes())).toEqual([b])
  project.selection.set([a, "index.tsx:main"])
  // The title lies inside the main scene, so of the two only the scene counts as a root.
  expect(sources(project.selection.roots())).toEqual(["index.tsx:main"])
  project.selection.select()
  expect(project.selection.sources()).toEqual([])
})

// The build's answer carries the view as it was before the two changes made meanwhile. They have
// to win over it: A1 stays solo, V1 stays unlocked, and `active: false` from the answer doesn't
// reach the scene either.
test("what is set of the view while a build is on its way stays", async () => {
  project.view.setLane("V1", { locked: true })
  let answer = (_: Partial<ProjectBuild>) => {}
  // The resolver is caught when the compile is asked for, so the notice has to be told before
  // `answer` is called. The empty function above is there until then.
  opened.asked["project:compile"]!.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  await opened.tell("project:changed", "film")
  const before = { "index.tsx:main": { tracks: { lanes: { V1: { locked: true } } }, active: false } }
  project.view.setLane("A1", { solo: true })
  project.view.setLane("V1", { locked: undefined })
  answer({ ok: true, code: "…", view: before })
  await settled()
  expect(project.view.tracks()).toEqual({ lanes: { A1: { solo: true } } })
  expect(project.picture.scene()!.props.active).toBeUndefined()
  expect(opened.asked["project:view-set"]).toHaveBeenLastCalledWith("film", "index.tsx:main", {
    tracks: { lanes: { A1: { solo: true } } },
  })
})

// Seeding the scene that is already open must not bring back the saved 3 over the remembered 1.
// After another scene was open, seeding the first again has to find 1 as well; `toMatchObject`
// leaves room for further entries beside it.
test("a scene starts on the lanes that it was left on, also after another one was open", () => {
  project.view.save("index.tsx:main", { laneMemory: { video: { a: 3 } } })
  project.timeline.lanes.seed("index.tsx:main")
  project.timeline.lanes.memory.remember({ video: { a: 1 } })
  project.timeline.lanes.seed("index.tsx:main")
  expect(project.timeline.lanes.memory.hints().video).toEqual({ a: 1 })
  project.timeline.lanes.seed("index.tsx:other")
  project.timeline.lanes.memory.remember({ video: { b: 2 } })
  project.timeline.lanes.seed("index.tsx:main")
  expect(project.timeline.lanes.memory.hints().video).toMatchObject({ a: 1 })
})

test("an edit that the source refuses is taken back on screen, and says why", async () => {
  const skipped = ["index.tsx:box (loop)", "pending:key (insert) (no such file)"]
  // Entries were skipped and no file was written, which makes it a refusal. The message speaks of
  // the one element from a loop and not of the second entry, so loops go before other reasons.
  const refusal = { skipped, inLoops: skipped.slice(0, 1), inserted: [], ids: {}, files: [] }
  opened.asked["project:apply-edits"]!.mockResolvedValue(refusal)
  const edit = project.edits.setProps(project.picture.node("index.tsx:box")!, { x: 50 })
  // Read before the edit is awaited, since the change shows at once and is taken back when the
  // refusal arrives.
  expect(project.picture.node("index.tsx:box")!.props.x).toBe(50)
  expect(await edit).toBeUndefined()
  await settled()
  expect(project.picture.node("index.tsx:box")!.props.x).toBeUndefined()
  expect(toast()).toEqual({
    text: "1 element comes from a loop, so the change did not reach it. Select one and press Unroll loop in Properties to turn the loop into plain elements, then try again.",
    kind: "error",
  })
})

test("a refusal names what the person sees, and a way that works", () => {
  const nameOf = (source: string) => (source === "index.tsx:title" ? "Sea" : undefined)
  const inLoops = ["index.tsx:@2 (loop)"]
  // With a fixed loop the advice leads to the Code panel instead of the Unroll loop button.
  expect(skippedSentence({ skipped: inLoops, inLoops, hasFixedLoop: true }, nameOf)).toMatch(
    /change it there, in the Code/,
  )
  const said = [
    "index.tsx:title (ambiguous id)",
    "index.tsx:title (insert)",
    "index.tsx:~0 (nested loops cannot be unrolled)",
  ]
  // The reason in parentheses ends up in the sentence, save for "insert", which has words of its
  // own. An element without a name, like the last, is called "The loop".
  expect(said.map((entry) => skippedSentence({ skipped: [entry] }, nameOf))).toEqual([
    "Sea was not changed: ambiguous id.",
    "Nothing was added to Sea: it is no longer in the source.",
    "The loop was not changed: nested loops cannot be unrolled. Change it in the Code panel.",
  ])
})

test("what a component draws in several places is not changed for one of them", async () => {
  const card = (key?: string) =>
    node("rect", { __source: key ? "index.tsx:@0" : "index.tsx:card", ...(key && { __keyed: true, id: key }) })
  elements = () => [card(), card(), card("a"), card("b")]
  await opened.tell("project:changed", "film")
  const sent = opened.asked["project:apply-edits"]!
  // Setting a prop is refused for the card that is drawn twice but goes through for a keyed one,
  // as the last call shows. Removing a single keyed one is refused too.
  const move = (source: string) => project.edits.write([{ kind: "set", source, props: { x: 5 } }])
  expect([await move("index.tsx:card"), project.picture.node("index.tsx:card")!.props.x]).toEqual([
    undefined,
    undefined,
  ])
  await project.edits.write([{ kind: "insert", parent: "index.tsx:card", tag: "effect" }])
  await project.edits.write([{ kind: "remove", source: "index.tsx:@0#a" }])
  expect(sent).not.toHaveBeenCalled()
  expect(toast()!.text).toContain("is drawn 2 times")
  await move("index.tsx:@0#a")
  expect(sent).toHaveBeenCalledOnce()
})

// An edit marked `timing` makes its batch go out with `isWhole`; a plain one leaves it undefined.
test("edits that depend on each other are written together or not at all", async () => {
  const sent = opened.asked["project:apply-edits"]!
  const end = (timing?: true) => ({ kind: "set" as const, source: "index.tsx:box", props: { end: 2 }, timing })
  await project.edits.write([end()])
  await project.edits.write([end(true), end(true)])
  expect(sent.mock.calls.map(([, , { isWhole }]) => isWhole)).toEqual([undefined, true])
})

test.each([
  ["a change of the view alone", { skipped: [], files: [] }, true],
  ["a batch of which something was written", { skipped: ["index.tsx:a (gone)"], files: ["index.tsx"] }, true],
  ["a batch that was refused", { skipped: ["index.tsx:a (gone)"], files: [] }, false],
])("%s", async (_name, result, isWritten) => {
  opened.asked["project:apply-edits"]!.mockResolvedValue({ inserted: [], ids: {}, ...result })
  const answer = await project.edits.write([{ kind: "remove", source: "index.tsx:a" }])
  // `write` answers undefined just when something was skipped and no file was written. An empty
  // result with nothing skipped still counts, as a change of the view touches no file.
  expect(answer !== undefined).toBe(isWritten)
})

test("a gesture shows each step, writes its last one, and leaves no trace when it is cancelled", async () => {
  const set = (source: string, props: Props) => ({ kind: "set", source, props }) as const
  const shown = () => ["index.tsx:box", "index.tsx:title"].map((source) => project.picture.node(source)!.props)
  const sent = opened.asked["project:apply-edits"]!
  const gesture = project.edits.begin()
  gesture.change([set("index.tsx:box", { x: 1, start: 3 }), set("index.tsx:title", { x: 1 })])
  expect(project.picture.sceneSpan(project.picture.node("index.tsx:box")!)).toEqual([3, 4])
  // Each step replaces the one before instead of adding to it. This one names no start, so the box
  // goes back to 2, and the title is no longer part of the gesture.
  gesture.change([set("index.tsx:box", { x: 2 })])
  expect(shown()).toMatchObject([{ x: 2, start: 2 }, { end: 10 }])
  // A file was saved meanwhile: the drag goes on over what came of it.
  await opened.tell("project:changed", "film")
  expect(shown()[0]).toMatchObject({ x: 2, start: 2 })
  expect(sent).not.toHaveBeenCalled()
  await gesture.commit("Move", "scrub")
  // One call for the whole gesture, with the last step alone: neither the start of 3 nor the title
  // is in it.
  expect(sent.mock.calls).toEqual([["film", [set("index.tsx:box", { x: 2 })], { coalesce: "scrub", label: "Move" }]])

  // Copied, so that the comparison doesn't hold the live props against themselves.
  const before = shown().map((props) => ({ ...props }))
  const dropped = project.edits.begin()
  dropped.change([set("index.tsx:box", { x: undefined, fill: "red" }), set("index.tsx:title", { start: 1 })])
  expect(shown()).not.toEqual(before)
  dropped.cancel()
  expect(shown()).toEqual(before)
  // The one call is the commit above, and the two mounts are those of `load` and of the file saved
  // during the drag. Gestures themselves make no mount.
  expect([sent.mock.calls.length, opened.mounts.length]).toEqual([1, 2])
})

// The keys run from 0 at 0 s to 100 at 1 s, so x is 48 at 0.48 s. No key stands there, yet the
// dragged 7 has to show in place of the value between the keys until the gesture is cancelled.
test("what has keyframes moves under the pointer, at any moment of its track", async () => {
  const keys = [0, 1].map((time) => node("keyframe", { __source: `index.tsx:k${time}`, time, value: time * 100 }))
  const track = node("keyframeTrack", { __source: "index.tsx:track", property: "x" }, ...keys)
  elements = () => [node("rect", { __source: "index.tsx:box", end: 8 }, track)]
  await opened.tell("project:changed", "film")
  project.playback.setTime(0.48)
  const x = () => project.edits.liveProps(project.picture.node("index.tsx:box")!).x
  const gesture = project.edits.begin()
  gesture.change(project.edits.propEdits(project.picture.node("index.tsx:box")!, { x: 7 }))
  expect(x()).toBe(7)
  gesture.cancel()
  expect(x()).toBe(48)
})

test("readers wake for what they show, and never for the clock", async () => {
  const woken: Record<string, number> = {}
  // Counts how often an effect runs that reads nothing but `read`, and so how often its reader
  // wakes.
  const count = (name: string, read: () => unknown) =>
    createEffect(() => {
      read()
      woken[name] = (woken[name] ?? 0) + 1
    })
  // The effects need a root of their own, and `stop` at the end of the test disposes them.
  const stop = createRoot((stop) => {
    count("length", project.picture.duration)
    count("rate", project.picture.fps)
    for (const name of ["title", "box"]) {
      const source = `index.tsx:${name}`
      count(`${name} selected`, () => project.selection.isSelected(source))
      count(`${name} changed`, () => project.picture.follow(project.picture.node(source)!))
    }
    return stop
  })
  const wakes = async (act: () => void) => {
    // Clears the counts first, so that the first run of each effect isn't taken for a wake. What
    // is left names just the readers that `act` woke, and an empty object means none.
    for (const name in woken) delete woken[name]
    act()
    await settled()
    return { ...woken }
  }
  expect(await wakes(() => [1, 2, 3].map(project.playback.setTime))).toEqual({})
  expect(await wakes(() => project.selection.select("index.tsx:box"))).toEqual({ "box selected": 1 })
  const drag = project.edits.begin()
  const start = (start: number) => drag.change([{ kind: "set", source: "index.tsx:box", props: { start } }])
  expect(await wakes(() => start(1))).toEqual({ "box changed": 1 })
  expect(await wakes(() => setProps(project.picture.scene()!, { fps: 50 }))).toEqual({ rate: 1 })
  stop()
})

// The last word wins, wherever it comes from. A value set by hand shows without a new mount, and
// the next build puts the source's value back even if it equals the one before the edit.
test("a constant shows what was set last, by the inspector or in the source", async () => {
  const key = "index.tsx:speed"
  const shown = () => opened.mounts.at(-1)!.host.inspect.get(key)?.[0]()
  const compile = async (value: number) => {
    build = { controls: [{ key, value } as never] }
    await opened.tell("project:changed", "film")
    // Plays the part of the running project, which tells its host the value that the constant has
    // in the source.
    opened.mounts.at(-1)!.host.defaulted(key, value)
    return shown()
  }
  expect(await compile(1)).toBe(1)
  await project.edits.setInspect(key, 5)
  const edit = { kind: "variable", file: "index.tsx", name: "speed", value: 5 }
  expect(opened.asked["project:apply-edits"]).toHaveBeenLastCalledWith("film", [edit], { coalesce: `var:${key}` })
  expect([shown(), opened.mounts.length]).toEqual([5, 2])
  // Undone: the source says again what it said when the project was mounted.
  expect(await compile(1)).toBe(1)

  // If writing fails, the 7 is taken back to the 1 from the source, and the toast carries the
  // error's own text.
  opened.asked["project:apply-edits"]!.mockRejectedValueOnce(new Error("The disk is full."))
  await project.edits.setInspect(key, 7)
  expect([shown(), toast()?.text]).toEqual([1, "The disk is full."])
})

// The box starts at 2 s, so its keys at 0 and 2 s lie at 2 and 4 s of the scene. At 4.01 s the
// playhead is near enough to the second key to change its value; at 5 s there is none, so a key is
// inserted at 3 s of the box's own time. As y has no track, it is set on the element both times.
test("an animated prop gets its key at the playhead, any other goes on the element", async () => {
  const key = (time: number | string, value: number) =>
    node("keyframe", { __source: `index.tsx:${value}`, time, value })
  const track = node("keyframeTrack", { __source: "index.tsx:track", property: "x" }, key(0, 10), key("2s", 20))
  elements = () => [node("rect", { __source: "index.tsx:box", start: 2, end: 8 }, track)]
  await opened.tell("project:changed", "film")
  const set = (time: number, x: number) => {
    project.playback.setTime(time)
    return project.edits.propEdits(project.picture.node("index.tsx:box")!, { x, y: 5 })
  }
  const own = { kind: "set", source: "index.tsx:box", props: { y: 5 }, keyed: false }
  expect(set(4.01, 25)).toEqual([{ kind: "set", source: "index.tsx:20", props: { value: 25 }, keyed: false }, own])
  expect(set(5, 30)).toEqual([
    { kind: "insert", parent: "index.tsx:track", tag: "keyframe", props: { time: 3, value: 30 } },
    own,
  ])
})

// The node held here belongs to a build that has been replaced. It is looked up anew in the
// present scene: while the box is still drawn there is one edit, and once it is gone the list is
// empty rather than an error.
test("a gesture that began before the source changed goes on with what stands there now", async () => {
  const old = project.picture.node("index.tsx:box")!
  await opened.tell("project:changed", "film")
  expect(project.edits.propEdits(old, { x: 9 })).toHaveLength(1)
  elements = () => []
  await opened.tell("project:changed", "film")
  expect(project.edits.propEdits(old, { x: 9 })).toEqual([])
})

test.each([
  [false, "Nothing to undo"],
  [true, "Nothing to redo"],
])("an end of the history is said, and asked for anew (redo: %s)", async (redo, sentence) => {
  // False means that there was no step to go to. The state below differs from an empty one by its
  // step, so finding it afterwards shows that it was asked for after the jump.
  opened.asked["project:history-jump"]!.mockResolvedValue(false)
  const state = { canUndo: false, canRedo: false, steps: ["Move"], redoSteps: [], trimmed: false }
  opened.asked["project:undo-state"]!.mockResolvedValue(state)
  await project.edits.undo(redo)
  expect([toast(), project.edits.undoState()]).toEqual([{ text: sentence, kind: "info" }, state])
})

test("times lead into nested clocks and back", async () => {
  const clip = node("rect", { __source: "index.tsx:clip", start: 1, end: 3 })
  const group = node("group", { __source: "index.tsx:group", start: 2, playbackRate: 2 }, clip)
  elements = () => [node("group", { __source: "index.tsx:outer", start: 1 }, group)]
  await opened.tell("project:changed", "film")
  const inner = project.picture.node("index.tsx:clip")!
  // The inner group starts at 3 s of the scene and runs at double speed.
  expect(project.picture.sceneSpan(inner)).toEqual([3.5, 4.5])
  // At 4 s the group has run for 1 s of the scene, which is 2 s on its own clock; the clip starts
  // at 1 there, which leaves 1. The way back adds the start before it divides by the rate: (1 + 1)
  // / 2 + 3 = 4.
  expect(project.picture.localTime(inner, 4)).toBe(1)
  expect(project.picture.sceneTimeOfLocal(inner, 1)).toBe(4)
})
