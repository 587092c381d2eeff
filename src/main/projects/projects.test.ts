/*
 * Runs one project through real files in a temporary home folder and checks what comes of it: the
 * text on disk, the builds, the undo steps and the log of who edited what. Before a test, the
 * setup makes a project, writes a small film with a `box` at x 10, builds it, watches it and
 * starts to collect `compiled` events in `builds`. Tests then change files directly, as an
 * outsider would, or through `projects`, as the app does. Builds and watcher events come in their
 * own time, so most waits poll for a result, and tests that close the project check what is found
 * without events.
 */
import { readFileSync, writeFileSync } from "node:fs"
import { mkdir, mkdtemp, readFile, rename, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { CompileResult } from "../compiler/compile"
import { updatePackageJson } from "../files/project/package-json"
import { withoutHandles } from "../files/test-no-handles"
import { readLogs } from "../log/log"
import type { ProjectRecord } from "../registry/registry"
import { Workspaces } from "../workspaces/workspaces"
import { Projects } from "./projects"
import { ViewState } from "./view-state"

// One project at work: people, agents and the app change its source at the same time, in real folders.

const SOURCE = `export default function Project() {
  return (
    <stage id="stage">
      {/* the opening */}
      <scene id="main" width={1920} height={1080} active>
        <rect id="box" x={10} />
      </scene>
    </stage>
  )
}
`

/**
 * These are set anew before each test, so no test sees the folders, history or builds of another.
 */
let home: string
let projects: Projects
let project: ProjectRecord
/**
 * An entry is undefined when `compiled` is told without a result, as after an edit that leaves the
 * source alone.
 */
let builds: (CompileResult | undefined)[]

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-home-"))
  // Code that looks up the home folder through the environment lands in the temporary one too.
  vi.stubEnv("HOME", home)
  projects = new Projects({
    workspaces: new Workspaces(home),
    docsDir: "/docs",
    jsxTypesDir: "/types",
    // Nothing that a test removes ends up in the trash of the system.
    trash: async () => {},
  })
  projects.view = new ViewState(home)
  await projects.load()
  project = await projects.create("Trip")
  await write("index.tsx", SOURCE)
  await projects.compile(project.id)
  // As a build exists already, `watch` starts another check of the disk. The short sleep gives
  // that, and late events of the setup's own write, time to pass before anything is counted.
  projects.watch(project.id)
  await sleep(30)
  builds = []
  // Listens to the builds of whichever project, since the id is ignored. It starts after the
  // setup's builds, so `built(1)` means a build that the test brought about.
  projects.on("compiled", (_id, result) => builds.push(result))
})
// Watches close first and the view state is written out next, so that neither is still at work in
// the folder while it is removed.
afterEach(async () => {
  projects.closeAll()
  await projects.view!.flush()
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, maxRetries: 5 })
})

/**
 * Reads `project.dir` at each call, because a move changes `dir` on the same record. After a
 * rename the helpers therefore reach the new folder.
 */
const at = (path: string) => join(project.dir, path)
const write = (path: string, text: string) => writeFile(at(path), text)
const read = (path = "index.tsx") => readFile(at(path), "utf8")
/** Waits for that many builds. There may be more: on a busy machine one burst of changes is two. */
const built = (count = 1) => vi.waitFor(() => expect(builds.length).toBeGreaterThanOrEqual(count))
/**
 * Looks at the last build only and keeps polling, so an earlier build of a half-finished burst
 * does no harm.
 */
const builtWith = (code: string) => vi.waitFor(() => expect(builds.at(-1)?.code).toContain(code))
/**
 * Addresses the element as file and id, `index.tsx:box`, and goes through the app's edit path, so
 * it makes an undo step, unlike `write`.
 */
const setX = (x: number, options = {}) =>
  projects.edit(project.id, [{ kind: "set", source: "index.tsx:box", props: { x } }], options)

test("of many projects the latest are watched, and the one on show; another one catches up with what it missed", async () => {
  projects.watch(project.id, { isShown: true })
  const first = await projects.create("First")
  // Without an earlier build, watching `first` again would start none, and the change made
  // meanwhile would not show.
  await projects.compile(first.id)
  projects.watch(first.id)
  // With 16 later ones, 18 projects are followed. The limit of 16 leaves the two oldest over,
  // `project` and `first`; the former is on show and stays, so only `first` is closed.
  for (let i = 0; i < 16; i++) projects.watch((await projects.create(`Later ${i}`)).id)
  const isWatched = ({ id }: ProjectRecord) => projects.state(id).isWatched
  expect([isWatched(project), isWatched(first)]).toEqual([true, false])
  await writeFile(join(first.dir, "index.tsx"), SOURCE.replace("x={10}", "x={77}"))
  // No event told of the 77. The build that `watch` starts compares the files with the digests of
  // the last build and finds it.
  projects.watch(first.id)
  await builtWith("77")
})

test("hand edits and batches are built, told apart, undone and redone", async () => {
  const baseline = projects.userEditSeq(project.id)
  await write("index.tsx", SOURCE.replace("the opening", "the very opening"))
  await built(1)
  expect(builds[0]).toMatchObject({ ok: true, entry: "index.tsx" })
  expect(projects.userEditsSince(project.id, baseline)).toMatchObject({
    changes: [
      { file: "index.tsx", source: "external", patch: expect.stringContaining("+      {/* the very opening */}") },
    ],
  })
  // An outside save is in the log of changes, but does not count as an edit by the person in the
  // app. After `setX` below the file does count.
  expect(projects.userEditedSince(project.id, baseline)).toEqual(new Set())

  const byHand = await read()
  await setX(20)
  await setX(30, { label: "Nudge" })
  await built(2)
  expect(await read()).toBe(byHand.replace("x={10}", "x={30}"))
  expect(projects.undoState(project.id).steps).toEqual(["Change x", "Nudge"])
  expect(projects.userEditedSince(project.id, baseline)).toEqual(new Set(["index.tsx"]))

  // Two steps back lead from x 30 to the hand-edited text, and one step forward to x 20. Only one
  // step is left to redo then, so the jump by 2 is refused.
  expect(await projects.jump(project.id, -2)).toBe(true)
  expect(await read()).toBe(byHand)
  expect(await projects.undo(project.id, true)).toBe(true)
  expect(await read()).toBe(byHand.replace("x={10}", "x={20}"))
  expect(await projects.jump(project.id, 2)).toBe(false)
  await built(3)

  // This text was on disk before, yet it comes from outside and replaces x 20, so the steps over
  // the file are dropped and the history says that it was trimmed.
  await write("index.tsx", byHand)
  await vi.waitFor(() => expect(projects.undoState(project.id)).toMatchObject({ canUndo: false, trimmed: true }))
})

test("a batch with an edit of another form is refused whole, in words", async () => {
  // Fits by itself. Placed before a bad edit, it would leave x at 20 if a batch were applied in
  // part.
  const fit = { kind: "set", source: "index.tsx:box", props: { x: 20 } }
  const cases: [batch: unknown, why: string][] = [
    [undefined, "the edits must come as a list."],
    [[fit, null], "edit 2 does not fit: expected object, received null."],
    [
      [fit, { kind: "wrap", tag: "group" }],
      "`sources` of edit 2 (wrap) does not fit: expected array, received undefined.",
    ],
    [[{ kind: "keep", source: "index.tsx:box" }], "`keep` of edit 1 (keep) does not fit"],
    [[fit, { kind: "unroll", source: "index.tsx:box", items: [null] }], "`items.0` of edit 2 (unroll) does not fit"],
    [[fit, { kind: "insert", parent: "index.tsx:main", tag: "text", text: {} }], "`text` of edit 2 (insert)"],
  ]
  for (const [batch, why] of cases) {
    await expect(projects.edit(project.id, batch as never)).rejects.toThrow(`Nothing was changed: ${why}`)
  }
  expect(await read()).toBe(SOURCE)
  // Every plain object inherits a property of this name, so a bare lookup by kind would find
  // something. It has to be skipped as unknown, like other odd kinds.
  const unknown = { kind: "constructor", source: "index.tsx:box" }
  expect(await projects.edit(project.id, [unknown as never])).toMatchObject({
    skipped: ["index.tsx:box (unknown edit)"],
  })
})

test("a burst of batches is the app's own work, however its events arrive", async () => {
  // The shared `coalesce` key folds the 40 edits into one step, from x 10 to x 39.
  for (let x = 0; x < 40; x++) await setX(x, { coalesce: "drag" })
  await vi.waitFor(() => expect(builds.length).toBeGreaterThan(0))
  expect(projects.undoState(project.id).steps).toEqual(["Change x"])
  // Even turns undo and odd ones redo. Turn 199 is a redo, so x is 39 again afterwards and the
  // single undo below leads back to `SOURCE`.
  for (let turn = 0; turn < 200; turn++) expect(await projects.undo(project.id, turn % 2 === 1)).toBe(true)
  // If a late event of one of these writes were taken for an outsider's, the source would not be
  // plain `editor`.
  expect(projects.userEditsSince(project.id, 0).changes).toMatchObject([{ source: "editor" }])
  await projects.undo(project.id)
  expect(await read()).toBe(SOURCE)
})

test("an undo that can't read the film for a moment changes nothing, and can be done after that", async () => {
  await setX(20)
  // Files can't be opened during this call. The step must stay in the history when it fails, or
  // the second try would have nothing to undo.
  await expect(withoutHandles(() => projects.undo(project.id))).rejects.toThrow("EMFILE")
  expect(projects.undoState(project.id).steps).toEqual(["Change x"])
  expect(await projects.undo(project.id)).toBe(true)
  expect(await read()).toContain("x={10}")
})

test("what somebody saves just before a batch is theirs, and no undo goes over it", async () => {
  await setX(20)
  // With the watch closed no event tells of the save, so the next edit has to notice the foreign
  // text by itself.
  projects.close(project.id)
  await write("index.tsx", (await read()).replace("the opening", "mine"))
  await setX(30)
  expect(projects.userEditsSince(project.id, 0).changes).toMatchObject([{ source: "mixed" }])
  // The step from x 10 to 20 went when the foreign text was noticed. What is left leads from 30 to
  // 20 and keeps "mine".
  expect(projects.undoState(project.id).steps).toEqual(["Change x"])
  await projects.undo(project.id)
  expect(await read()).toBe(SOURCE.replace("the opening", "mine").replace("x={10}", "x={20}"))
  // The undo above left a step to redo. Its text no longer matches the file, so the redo is
  // refused instead of writing over the save.
  await write("index.tsx", "mine alone")
  await expect(projects.undo(project.id, true)).rejects.toThrow(
    "index.tsx changed since that edit; undo history was cleared",
  )
  expect(await read()).toBe("mine alone")
})

test("whoever saves while the app edits, undoes or saves itself loses nothing", async () => {
  const works = [
    (n: number) => setX(n),
    () => projects.undo(project.id),
    () => projects.undo(project.id, true),
    (n: number) => projects.writeText(project.id, "index.tsx", (text) => text!.replace(/x=\{\d+\}/, `x={${n}}`)),
  ]
  for (let n = 0; n < 200; n++) {
    // An undo refuses to go over a change that is not its own.
    const work = Promise.resolve(works[n % works.length]!(n)).catch((error) =>
      expect(error.message).toMatch(/^index.tsx/),
    )
    await sleep(Math.random() * 5)
    // Reading and writing synchronously lets none of the app's code run in between, so this save
    // is based on what was on disk. The random wait before it makes it fall at different moments
    // of the app's work.
    writeFileSync(at("index.tsx"), `${readFileSync(at("index.tsx"), "utf8")}// theirs ${n};\n`)
    await work
    expect(await read()).toContain(`// theirs ${n};`)
  }
})

test("an undo that a save overtakes has nothing to undo any more", async () => {
  await write("b.tsx", SOURCE)
  await projects.edit(project.id, [{ kind: "set", source: "b.tsx:box", props: { x: 20 } }])
  await setX(20)
  // Not awaited on purpose: the undo is asked for while the save is under way. The last step
  // changed only index.tsx, yet the save of b.tsx leaves nothing to undo, and x stays 20.
  const saving = projects.writeText(project.id, "b.tsx", "mine")
  expect(await projects.undo(project.id)).toBe(false)
  await saving
  expect(await read()).toContain("x={20}")
})

test("new elements get their ids in the file, and an undo step still fits it", async () => {
  await projects.edit(project.id, [{ kind: "insert", parent: "index.tsx:main", jsx: "<group><rect /></group>" }])
  await built(1)
  const stamped = await read()
  // Three ids were in `SOURCE`, on the stage, the scene and the box; the new group and rect bring
  // it to five.
  expect(stamped.match(/ id="/g)).toHaveLength(5)
  // What a build writes into the source is folded into the history, so the step still matches the
  // file, and a redo brings back the same ids.
  await projects.undo(project.id)
  expect(await read()).toBe(SOURCE)
  await projects.undo(project.id, true)
  expect(await read()).toBe(stamped)
})

test("where clips lie on lanes and how they are linked is undone beside the source, what was locked since stays", async () => {
  const lanes = async () => (await projects.view!.get(project.id))["index.tsx:main"]?.tracks
  const arranged = { placed: { box: 2 }, links: [["index.tsx:box", "index.tsx:title"]] }
  const locked = { lanes: { V1: { locked: true } } }
  await projects.edit(project.id, [{ kind: "set", source: "index.tsx:main", props: { tracks: arranged } }])
  // The arrangement is kept in the view state, so the source must stay as it was.
  expect(await read()).toBe(SOURCE)
  // Locks a lane after the edit and outside the history. Undo may take back only what its step had
  // set, not restore the whole earlier value.
  await projects.view!.set(project.id, "index.tsx:main", { tracks: { ...arranged, ...locked } })
  await projects.undo(project.id)
  expect(await lanes()).toEqual(locked)
  // The source did not change, so the one event so far carries no build.
  expect(builds).toEqual([undefined])
  await projects.undo(project.id, true)
  expect(await lanes()).toEqual({ ...arranged, ...locked })
})

test("a change that no event told of is built for the next one who asks", async () => {
  projects.close(project.id)
  await write("index.tsx", SOURCE.replace("x={10}", "x={77}"))
  const result = await projects.compile(project.id)
  expect(result.code).toContain("77")
  // The same object comes back: when no digest differs, a good build is handed out again.
  expect(await projects.compile(project.id)).toBe(result)
  expect(
    readLogs({ grep: "index.tsx changed on disk with no file event \\(the folder was not watched\\)" }),
  ).toHaveLength(1)
  await write("index.tsx", `import "./later"\n${SOURCE}`)
  expect((await projects.compile(project.id)).ok).toBe(false)
  // No file that the failed build read has changed. The catch-up marks that build as stale all the
  // same, or its error would be returned again.
  await write("later.ts", "export {}")
  expect((await projects.compile(project.id)).ok).toBe(true)
})

test("whoever asks right after a save gets its build, and nobody is told of a missed event", async () => {
  // Asking at once often gets ahead of the event. The catch-up builds the change anyway, and warns
  // only if the watcher has told of nothing for over a second, which these short waits keep from
  // happening.
  for (let x = 100; x < 120; x++) {
    await write("index.tsx", SOURCE.replace("x={10}", `x={${x}}`))
    expect((await projects.compile(project.id)).code).toContain(`"x",${x}`)
    await sleep(Math.random() * 20)
  }
  expect(readLogs({ grep: "with no file event;" })).toEqual([])
})

test.each([true, false])(
  "a project whose folder was away is followed again; asked for at once: %s",
  async (isAsked) => {
    const away = join(home, "away")
    await rename(project.dir, away)
    await vi.waitFor(() => expect(projects.state(project.id).isWatched).toBe(false))
    // While the folder is missing this starts no watch; the wait for its return goes on.
    projects.watch(project.id)
    expect((await projects.compile(project.id)).error).toMatch(/^The folder of Trip is missing/)
    // A write must fail here rather than make a new folder in the place of the one that is away.
    await expect(projects.writeText(project.id, "script.md", "Once")).rejects.toThrow("The folder of Trip is missing")
    await expect(setX(30)).rejects.toThrow("The folder of Trip is missing")
    await writeFile(join(away, "index.tsx"), SOURCE.replace("x={10}", "x={77}"))
    await rename(away, project.dir)
    // Asked for, `watch` sees that the folder is back and ends the wait itself. Otherwise the wait
    // has to find that out and call `watch`.
    if (isAsked) {
      projects.watch(project.id)
      expect((await projects.compile(project.id)).ok).toBe(true)
    }
    await builtWith(`"x",77`)
    // The 77 could come from the catch-up alone; a further save shows that events arrive again.
    await write("index.tsx", SOURCE.replace("x={10}", "x={78}"))
    await builtWith(`"x",78`)
  },
)

test.each([
  ["to a name where it is found", "Journey"],
  ["out of sight", "../../away"],
])("what was done can be undone after the folder was moved %s and back", async (_where, name) => {
  await setX(20)
  // Lets the edit and its build land first, so that neither is under way when the folder is
  // renamed.
  await projects.settle(project.id)
  // The first name lies beside the project, the second two levels above the folder that holds it.
  const [here, there] = [project.dir, join(project.dir, "..", name)]
  await rename(here, there)
  await projects.compile(project.id).catch(() => {})
  await sleep(300)
  await rename(there, here)
  await projects.open(here)
  await projects.compile(project.id)
  expect(projects.undoState(project.id).canUndo).toBe(true)
  await projects.undo(project.id)
  expect(await read()).toContain("x={10}")
})

test("a project goes on where its folder was renamed, or opened elsewhere", async () => {
  const moves: string[][] = []
  projects.on("moved", (...move) => moves.push(move))
  const places = [project.dir, `${project.dir} of 2027`, join(home, "elsewhere")] as const
  await rename(places[0], places[1])
  // Nobody asked for this build: the renamed folder was found and followed without help.
  await built(1)
  await setX(20)
  expect(await read()).toContain("x={20}")
  expect(project.dir).toBe(places[1])

  await rename(places[1], places[2])
  // Builds from before the second move must not satisfy the wait below.
  const before = builds.length
  await projects.open(places[2])
  await built(before + 1)
  await write("index.tsx", SOURCE.replace("x={10}", "x={79}"))
  await builtWith(`"x",79`)
  // The slices are the pairs of old and new folder: first to second, then second to third.
  expect(moves).toEqual([places.slice(0, 2), places.slice(1)])
})

test("an undo after a rename leaves what somebody wrote just before the last edit", async () => {
  await setX(20, { coalesce: "drag" })
  projects.close(project.id)
  await projects.renameProject(project.id, "Journey")
  writeFileSync(at("index.tsx"), readFileSync(at("index.tsx"), "utf8").replace("the opening", "mine"))
  // Has the same `coalesce` key as the edit before the rename. Joined into one step, the two would
  // undo to a text from before "mine". A state made for the new folder starts without known texts,
  // so it can't rely on them to notice the foreign save.
  await setX(30, { coalesce: "drag" })
  await projects.undo(project.id)
  expect(await read()).toContain("mine")
})

test("whoever asks for a build while the project is renamed gets one", async () => {
  for (const name of ["Journey", "Voyage", "Trek", "Tour"]) {
    const renaming = projects.renameProject(project.id, name)
    // The requests are spread over the first 8 ms, to meet the rename at different stages. None
    // may report a missing folder.
    const asked = [0, 2, 4, 8].map(async (ms) => {
      await sleep(ms)
      return (await projects.compile(project.id, true)).error
    })
    expect(await Promise.all(asked)).toEqual([undefined, undefined, undefined, undefined])
    expect(await renaming).toMatchObject({ folderRenamed: true })
  }
})

test("an imported text that is no source is watched like source", async () => {
  await write("look.glsl", "one")
  await write("index.tsx", `import look from "./look.glsl"\nconsole.log(look)\n${SOURCE}`)
  await built(1)
  // The name alone doesn't make this a source file; it counts because the last build has it among
  // its digests.
  await write("look.glsl", "two")
  await builtWith("two")
})

test("agents' writes are theirs while they work, and the app's own package.json is nobody's", async () => {
  // The second takes long to write, and meanwhile the watcher tells of the first.
  for (const a of ["1", "2".repeat(7_000_000), "3"])
    await updatePackageJson(project.dir, (pkg) => Object.assign(pkg, { a }))
  // From here on, changes from outside are put down to this writer. That the log then holds one
  // entry shows that the three package.json writes above were not logged.
  projects.outsideWriter = () => ({ key: "k", agent: "Claude Code" })
  await write("index.tsx", SOURCE.replace("x={10}", "x={11}"))
  await built(1)
  expect(projects.userEditsSince(project.id, 0).changes).toMatchObject([{ source: "agent", agent: "Claude Code" }])
  // The viewer's key equals the writer's, so the same change is reported as its own.
  expect(projects.userEditsSince(project.id, 0, { viewer: "k" }).changes).toMatchObject([{ source: "yours" }])
})

test("a whole file is saved only over what its writer saw, and only in the project", async () => {
  // `expected` is the text the writer last saw, null if there must be no file yet, and undefined
  // for no check.
  const save = (path: string, text: string, expected?: string | null) =>
    projects.writeText(project.id, path, text, { expect: expected })
  await setX(20)
  await expect(save("index.tsx", "mine", SOURCE)).rejects.toMatchObject({
    code: "conflict",
    message: "index.tsx changed on disk since it was read. Read it again, or overwrite it.",
  })
  await expect(save("index.tsx", "mine", null)).rejects.toMatchObject({ code: "conflict" })
  await expect(save("../x.md", "mine")).rejects.toThrow("../x.md is outside the project")
  await expect(save(".", "mine")).rejects.toThrow(". is outside the project")
  // The byte 0xfc is "ü" in Latin-1 but not valid UTF-8, so the file can't be taken for text and
  // saved back without loss.
  await writeFile(at("latin1.md"), Buffer.from([0x66, 0xfc, 0x72]))
  await expect(save("latin1.md", "für")).rejects.toThrow("latin1.md is in another encoding")
  expect(await save("notes/script.md", "Once", null)).toEqual({ before: null, text: "Once" })
  // A save of another file leaves the step over index.tsx alone; the whole-text write of index.tsx
  // below ends it.
  expect(projects.undoState(project.id).canUndo).toBe(true)
  await projects.writeText(project.id, "index.tsx", (text) => `// mine\n${text}`)
  expect(await read()).toMatch(/^\/\/ mine\nexport default/)
  expect(projects.undoState(project.id).canUndo).toBe(false)
  expect([...projects.userEditedSince(project.id, 0)!]).toEqual(["index.tsx", "notes/script.md"])
})

test("a chat's turn goes back as the person's own edit", async () => {
  await mkdir(at("scenes"))
  await write("scenes/new.tsx", "export const a = 1")
  await built(1)
  // Each entry names the text it expects to replace, and a null `text` removes the file, which
  // shows in the log as a patch of removed lines.
  await projects.rewrite(project.id, [
    { path: "index.tsx", expect: SOURCE, text: SOURCE.replace("x={10}", "x={5}") },
    { path: "scenes/new.tsx", expect: "export const a = 1", text: null },
  ])
  await builtWith(`"x",5`)
  expect(projects.userEditsSince(project.id, 0).changes).toMatchObject([
    { file: "index.tsx", source: "editor" },
    { file: "scenes/new.tsx", source: "editor", patch: expect.stringContaining("-export const a = 1") },
  ])
})

test("windows hear what kind of thing changed, of a long copy only now and then", async () => {
  const told: string[] = []
  for (const event of ["assets", "files", "skills", "script"] as const) projects.on(event, () => told.push(event))
  await mkdir(at("exports"))
  await write("exports/film.mp4", "x")
  const began = performance.now()
  // The length differs from write to write, so each one really changes the file.
  for (let part = 0; part < 100; part++) await writeFile(at("assets/clip.mp4"), "x".repeat(part))
  await write("script.md", "Once")
  await vi.waitFor(() => expect(new Set(told)).toEqual(new Set(["assets", "script", "files"])))
  await sleep(300)
  const seconds = (performance.now() - began) / 1000
  // The bound grows with the time taken: after half a second fewer than 7 notices may have come
  // for 100 writes.
  expect(told.filter((event) => event === "assets").length).toBeLessThan(4 * seconds + 5)
  // None of these files is source or was read by the last build.
  expect(builds).toEqual([])
})

test("windows hear of media that a program writes through its link in the library", async () => {
  await mkdir(at(".pelmor/media"), { recursive: true })
  await mkdir(at(".pelmor/cache"), { recursive: true })
  await write(".pelmor/media/f1.png", "red")
  await symlink("../.pelmor/media/f1.png", at("assets/f1.png"))
  // Lets the notices of the setup pass, so that the listener added next hears only of what
  // follows.
  await sleep(600)
  const told = vi.fn()
  projects.on("assets", told)
  await write(".pelmor/cache/f1.png", "x")
  await sleep(300)
  expect(told).not.toHaveBeenCalled()
  // Writing through the link changes the file in the media folder, while the link itself in
  // `assets` stays as it is.
  await writeFile(at("assets/f1.png"), "blue")
  await vi.waitFor(() => expect(told).toHaveBeenCalled())
})

test("a build that lacked a file works once the file is there, whoever tells of it", async () => {
  const scene = `export default () => <stage id="s" name={String(logo)} />`
  await write("index.tsx", `import logo from "./assets/logo.svg"; ${scene}`)
  await vi.waitFor(() => expect(builds.at(-1)?.error).toContain("Could not resolve"))
  // A build that lacked a file treats a change at any path as its concern. Once it has read the
  // logo, the second change is followed through its digest.
  await write("assets/logo.svg", "<svg>first</svg>")
  await builtWith("first")
  await write("assets/logo.svg", "<svg>second</svg>")
  await builtWith("second")

  await write("index.tsx", `import logo from "logo"; ${scene}`)
  await vi.waitFor(() => expect(builds.at(-1)?.error).toContain("Could not resolve"))
  await mkdir(at("node_modules/logo"), { recursive: true })
  await write("node_modules/logo/index.js", `export default "packaged"`)
  // Packages are not watched.
  expect((await projects.compile(project.id)).code).toContain("packaged")
  // A build made on request is announced to listeners as well.
  expect(builds.at(-1)?.code).toContain("packaged")
})

test("a project follows what it shares with others of its workspace", async () => {
  // Lies outside the project's folder, so the watch on that folder can't see it. Files that the
  // build reads from elsewhere are followed separately, by their absolute paths.
  const theme = join(projects.workspaceOf(project.id)!.dir, "theme.ts")
  await writeFile(theme, `export const color = "red"`)
  await write("index.tsx", `import { color } from "../theme"; export default () => <stage id="s" name={color} />`)
  await builtWith("red")
  await writeFile(theme, `export const color = "blue"`)
  await builtWith("blue")
  // Closing also ends the watch on shared files. The change to green is found by comparing digests
  // when the build is asked for.
  projects.close(project.id)
  await writeFile(theme, `export const color = "green"`)
  expect((await projects.compile(project.id)).code).toContain("green")
})
