/*
 * Runs the list of projects against real folders in a temporary home, so that what is checked is
 * what ends up on the disk. Before each test a new home is made and start() loads a Projects from
 * it; a test that calls start() again plays the next launch of the app, which knows just what the
 * files tell it. The trash is a mock that moves folders within the home, and tests replace it for
 * one call to make it fail or to record the order of events. Several tests start operations
 * without awaiting them, because the overlap is what they check.
 */
import { spawnSync } from "node:child_process"
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm, stat, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { tempPath, writeFileAtomic } from "../files/writing/write-file"
import { Workspaces } from "../workspaces/workspaces"
import { MARK } from "./new/agents-guide"
import { duplicateProject } from "./new/duplicate"
import { Projects } from "./projects"

// Which folders are projects: making, opening, renaming and removing them, with real folders.

let home: string
let projects: Projects
let workspaces: Workspaces
const at = (...path: string[]) => join(home, ...path)
/**
 * The path is worked out at the call and not here, as home has no value until beforeEach has run.
 */
const trash = vi.fn((path: string) => rename(path, at("trash")))

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-home-"))
  // Stubbed before start(), so that whatever is looked up under the home folder stays inside the
  // temporary one.
  vi.stubEnv("HOME", home)
  await mkdir(at("types"))
  await writeFile(at("types/index.d.ts"), "export {}")
  await start()
})
afterEach(async () => {
  // Open projects are closed before their folders go. The retries help where a write or a watcher
  // still holds something as the tree is removed.
  projects.closeAll()
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, maxRetries: 5 })
})

/**
 * Replaces both variables, so a test has to read `projects` again after a restart and must not
 * keep the old object.
 */
async function start(): Promise<void> {
  workspaces = new Workspaces(home)
  projects = new Projects({ workspaces, docsDir: "/docs", jsxTypesDir: at("types"), trash })
  await projects.load()
}

const packageOf = async (dir: string) => JSON.parse(await readFile(join(dir, "package.json"), "utf8"))

test("a new project has all that its people, their editors and agents need", async () => {
  // One title gives three names: the project keeps "Promo: cut", the folder becomes "Promo- cut",
  // and the package is "promo--cut". The height of 2160.4 is there to show that sizes are rounded
  // before they reach the source.
  const cut = await projects.create("Promo: cut", { parent: at("elsewhere"), width: 3840, height: 2160.4, fps: 25 })
  expect(cut).toMatchObject({
    name: "Promo: cut",
    dir: at("elsewhere/Promo- cut"),
    workspace: projects.workspaceOf()?.id,
  })
  const source = await readFile(join(cut.dir, "index.tsx"), "utf8")
  expect(source).toContain("width={3840} height={2160} fps={25}")
  expect(source).toContain("camera={[0.3, 0, 0, 0.3, 85, 150]}")
  expect(await packageOf(cut.dir)).toMatchObject({ name: "promo--cut", projectId: cut.id, main: "index.tsx" })
  expect(await readFile(join(cut.dir, ".pelmor/jsx/index.d.ts"), "utf8")).toBe("export {}")
  const files = ["AGENTS.md", "CLAUDE.md", "README.md", "assets", "assets.yml", "index.tsx", "package.json"]
  // The whole list is compared, so a temporary file left behind by the making would fail here too.
  expect(await readdir(cut.dir)).toEqual([".gitignore", ".pelmor", ...files, "tsconfig.json"])
  expect((await projects.compile(cut.id)).ok).toBe(true)

  const again = await projects.create("Promo: cut", { parent: at("elsewhere"), width: 1080, height: 1920 })
  // The second project has the same title, and only its folder gets a number.
  expect(again.dir).toBe(at("elsewhere/Promo- cut 2"))
  // The s flag lets the dot cross line ends, so the lookahead checks the rest of the source: no
  // rate was given, and none may be written.
  expect(await readFile(join(again.dir, "index.tsx"), "utf8")).toMatch(/camera=\{\[0\.25(?!.*fps)/s)
  // A title of blanks falls back to Untitled, and without a parent the folder is made in the open
  // workspace.
  expect((await projects.create("   ")).dir).toBe(at("Pelmor/My workspace/Untitled"))
  expect(await projects.create("...und dann")).toMatchObject({
    name: "...und dann",
    dir: at("Pelmor/My workspace/und dann"),
  })
  // With three bytes a letter, a title of this length is longer than a folder's name may be.
  const title = "समुद्र के किनारे ".repeat(8).trim()
  // Eight repeats come to 359 bytes in UTF-8, while common file systems allow 255 for one name.
  // The title is kept whole and the folder gets a beginning of it.
  const long = await projects.create(title)
  expect([long.name, title.startsWith(basename(long.dir))]).toEqual([title, true])
  // A rate of 0 must be refused, not taken for a rate that was left out.
  await expect(projects.create("x", { fps: 0 })).rejects.toThrow("0 is not a frame rate; use one of 23.976, 24, 25,")
  await expect(projects.create("x", { parent: "x" })).rejects.toThrow("The location must be an absolute folder path.")
})

test("any folder becomes a project once, and its person's files stay as they are", async () => {
  await mkdir(at("Trip"))
  await writeFile(at("Trip/package.json"), '{"theirs":1}')
  await writeFile(at("Trip/AGENTS.md"), "# Mine")
  const { id } = await projects.open(at("Trip"))
  // toEqual and not toMatchObject: the person's own key stays, and nothing but these four is
  // added.
  expect(await packageOf(at("Trip"))).toEqual({
    theirs: 1,
    projectId: id,
    displayName: "Trip",
    main: "index.tsx",
    name: "trip",
  })
  expect(await readFile(at("Trip/AGENTS.md"), "utf8")).toBe("# Mine")
  const before = await stat(at("Trip/package.json"))
  expect((await projects.open(at("Trip"))).id).toBe(id)
  // An unchanged modification time shows that opening a finished project again doesn't rewrite its
  // package.json.
  expect((await stat(at("Trip/package.json"))).mtimeMs).toBe(before.mtimeMs)

  await mkdir(at("Broken"))
  await writeFile(at("Broken/package.json"), "{,}")
  await expect(projects.open(at("Broken"))).rejects.toThrow("has a syntax error")
  // The refusal comes before anything is written, so a folder that couldn't be adopted is left as
  // it was.
  expect(await readdir(at("Broken"))).toEqual(["package.json"])
})

test("notes below the mark of the agents' guide outlive a new name", async () => {
  const { id, dir } = await projects.create("Teaser")
  const guide = await readFile(join(dir, "AGENTS.md"), "utf8")
  expect(guide).toMatch(/^# Teaser: a Pelmor video project\n/)
  expect(guide.endsWith(`${MARK}\n`)).toBe(true)
  // The note goes right after the mark at the guide's end. What stands above the mark belongs to
  // the app and may be replaced.
  await writeFile(join(dir, "AGENTS.md"), `${guide}- Never use red.`)
  const { record } = await projects.renameProject(id, "Launch")
  // Opening adopts the folder once more, at the path that the rename returned, before the guide is
  // read.
  await projects.open(record.dir)
  const renamed = await readFile(join(record.dir, "AGENTS.md"), "utf8")
  expect(renamed).toMatch(/^# Launch: [\s\S]*- Never use red\.$/)
  expect(renamed).not.toContain("Teaser")
})

test("a copy gets an id of its own; the copy of a project that is gone takes its place", async () => {
  const { id, dir } = await projects.create("One")
  await cp(dir, at("Copy"), { recursive: true })
  // The original is still in its place, so its id counts as taken and the copy gets another. With
  // touch off, the new record keeps its openedAt of 0.
  const copy = await projects.open(at("Copy"), { touch: false })
  expect([copy.id === id, copy.openedAt]).toEqual([false, 0])
  await cp(dir, at("Moved"), { recursive: true })
  await rm(dir, { recursive: true })
  // Now the old folder is gone while its parent is still there, which reads as a move: the
  // existing record takes the new path and keeps its position before the copy.
  expect(await projects.open(at("Moved"))).toMatchObject({ id, dir: at("Moved") })
  expect(projects.dirs()).toEqual([at("Moved"), at("Copy")])
})

test("two copies that are opened at the same moment are two projects", async () => {
  const { dir } = await projects.create("One")
  await projects.remove(dir)
  await cp(dir, at("A"), { recursive: true })
  await cp(dir, at("B"), { recursive: true })
  // With the record removed, neither folder's id is in the list, and only the note of ids being
  // opened can tell A from B. The second A waits for the first and finds its record, hence three
  // results and two ids.
  const opened = await Promise.all([at("A"), at("B"), at("A")].map((folder) => projects.open(folder)))
  expect(opened.map((project) => project.dir)).toEqual([at("A"), at("B"), at("A")])
  expect(new Set(projects.ids()).size).toBe(2)
})

test("a project whose folder was renamed while the app was ended is where it is now", async () => {
  const one = await projects.create("One")
  const two = await projects.create("Two")
  // A copy that was being made is no other place where it could be.
  await cp(one.dir, at("Pelmor/My workspace/.dstmp-copy.1-1"), { recursive: true })
  // Renamed behind the app's back; the list still holds the old path when it is loaded again.
  await rename(one.dir, `${one.dir} (final)`)
  await start()
  expect((await projects.list())[0]).toMatchObject({ id: one.id, dir: `${one.dir} (final)`, available: true })
  // This time the parent gets another name, so the search can't stop at the neighbours of the old
  // path.
  await rename(at("Pelmor/My workspace"), at("Pelmor/Films"))
  await start()
  expect((await projects.list())[1]).toMatchObject({ id: two.id, dir: at("Pelmor/Films/Two") })
  // By now the record of Two points into Films, so opening its old path makes a new project there.
  expect((await projects.open(at("Pelmor/My workspace/Two"))).id).not.toBe(two.id)
})

test("nothing but opening makes the folder of a project that is away", async () => {
  const { id, dir } = await projects.create("One")
  await rename(dir, at("away"))
  // Stands for a save that arrives late. If it made the parent folders, an almost empty project
  // folder would appear at the old path.
  const late = writeFileAtomic(join(dir, "assets/voiceover/take.wav"), "late")
  await expect(late).rejects.toThrow(`The project folder ${dir} is missing (moved or deleted); open the project again`)
  await expect(stat(dir)).rejects.toThrow("ENOENT")
  // The folder is made anew without a package.json to bring the old id, so a new id is given.
  expect((await projects.open(dir)).id).not.toBe(id)
})

test("two projects never share a folder", async () => {
  const one = await projects.create("One")
  const two = await projects.create("Two")
  // The folder of One now carries the id of Two, and Two's own folder is gone. Opening it moves
  // Two's record there and takes One's off the list, or both would point to one folder.
  await cp(join(two.dir, "package.json"), join(one.dir, "package.json"))
  await rm(two.dir, { recursive: true })
  expect(await projects.open(one.dir)).toMatchObject({ id: two.id, dir: one.dir })
  expect(projects.ids()).toEqual([two.id])
})

test("a folder opened by another spelling is the same project", async () => {
  const { id, dir } = await projects.create("One")
  await symlink(at("Pelmor"), at("link"))
  // The path through the link differs as text, yet the record is found and its original spelling
  // of the folder is kept.
  expect(await projects.open(at("link/My workspace/One"))).toMatchObject({ id, dir })
  expect(projects.ids()).toEqual([id])
  await mkdir(at("Pelmor/Received"))
  await writeFile(at("Pelmor/Received/package.json"), '{"projectId":"abcdefghijkl"}')
  // Both are opened at once, by two spellings, before a record exists. They queue under the real
  // path, so the second finds what the first registered.
  const both = [at("Pelmor/Received"), at("link/Received")].map((folder) => projects.open(folder))
  expect((await Promise.all(both)).map(({ id }) => id)).toEqual(["abcdefghijkl", "abcdefghijkl"])
  expect(projects.ids()).toHaveLength(2)
})

test("an id that a received project brings never leads to the app's own files", async () => {
  await mkdir(at("Received"))
  // As part of a file name this id would lead up and out to projects.json, so it is replaced by a
  // new one and not adopted.
  await writeFile(at("Received/package.json"), '{"projectId":"../projects"}')
  expect((await projects.open(at("Received"))).id).toMatch(/^[0-9a-z]{12}$/)
})

test("a folder follows its project's new name, unless its person chose the place", async () => {
  const { id } = await projects.create("One")
  await projects.create("Taken")
  // The name is trimmed before it is used for the project and for the folder.
  expect(await projects.renameProject(id, " Ticker study ")).toMatchObject({ folderRenamed: true })
  expect(projects.get(id).dir).toBe(at("Pelmor/My workspace/Ticker study"))
  const note = "The folder keeps its name, Ticker study: there is already a folder called Taken."
  expect(await projects.renameProject(id, "Taken")).toMatchObject({ folderRenamed: false, folderNote: note })
  // Where the folder can't follow, the new name is saved all the same.
  expect((await packageOf(projects.get(id).dir)).displayName).toBe("Taken")
  projects.isExported = (project) => project === id
  const whileExported = "The folder keeps its name, Ticker study, while the project is being exported."
  expect(await projects.renameProject(id, "Free")).toMatchObject({ folderRenamed: false, folderNote: whileExported })
  // This folder lies outside the root and the workspaces, so the app takes its place as chosen by
  // the person and leaves it alone.
  const chosen = await projects.open(at("Chosen"))
  expect((await projects.renameProject(chosen.id, "New")).folderNote).toContain("because you chose where it lives.")
  await expect(projects.renameProject(id, " ")).rejects.toThrow("A project needs a name.")
})

test("a save that waits while the folder is renamed lands in the new one", async () => {
  const { id, dir } = await projects.create("One")
  // Twenty saves start before the rename and twenty after it, none awaited, so that some are
  // likely to wait while the folder moves.
  const saves = Array.from({ length: 20 }, (_, count) => projects.writeText(id, `notes/${count}.md`, "note"))
  const renamed = projects.renameProject(id, "Two")
  saves.push(...Array.from({ length: 20 }, (_, count) => projects.writeText(id, `late/${count}.md`, "note")))
  await Promise.all([...saves, renamed])
  // The old path must not come back: a save that still wrote there would have made the folder
  // again.
  await expect(stat(dir)).rejects.toThrow("ENOENT")
  const now = projects.get(id).dir
  expect([(await readdir(join(now, "notes"))).length, (await readdir(join(now, "late"))).length]).toEqual([20, 20])
})

test("a folder with other projects in it becomes none, and never goes to the trash", async () => {
  const { dir } = await projects.create("Trip")
  await expect(projects.open(join(dir, "assets"))).rejects.toThrow(`belongs to the project Trip. Open ${dir} instead.`)
  await mkdir(at("received/film"), { recursive: true })
  // Never opened, so no record knows it. The project is found by the package.json on the disk.
  await writeFile(at("received/film/package.json"), `{ "projectId": "abc" }`)
  const held = { "": "Trip", Pelmor: "Trip", "Pelmor/My workspace": "Trip", received: "film" }
  for (const [folder, name] of Object.entries(held)) {
    await expect(projects.open(at(folder))).rejects.toThrow(
      `holds the project ${name}, so it can't be a project itself`,
    )
  }
  // Off the list, with its files still there. What rules out the parent folder now is the
  // workspace in it.
  await projects.remove(dir)
  await expect(projects.open(at("Pelmor"))).rejects.toThrow("holds the workspace My workspace")

  const outer = await projects.open(at("outer"))
  await projects.create("Inner", { parent: at("outer") })
  // Moving the outer folder to the trash would take Inner along, so it is refused and both stay
  // listed.
  await expect(projects.remove(outer.id, true)).rejects.toThrow("also holds the project Inner, so it stays")
  expect([await readdir(at("outer")), projects.ids()]).toEqual([
    expect.arrayContaining(["Inner"]),
    expect.arrayContaining([outer.id]),
  ])
})

test("a project leaves the list once its folder is in the trash, and stays where that fails", async () => {
  const { id, dir } = await projects.create("One")
  const told: string[] = []
  projects.on("removed", (removed) => told.push(removed)).on("list", () => told.push("list"))
  trash.mockRejectedValueOnce(new Error("The trash is full."))
  await expect(projects.remove(id, true)).rejects.toThrow("The trash is full.")
  // The folder goes first and the record after it, so a failed trash leaves the list as it was and
  // tells no listener.
  expect([told, projects.ids()]).toEqual([[], [id]])

  trash.mockImplementationOnce(async () => void told.push("trash"))
  await projects.remove(id, true)
  // The order matters to listeners: by the time they hear of the removal, the folder has gone.
  expect(told).toEqual(["trash", id, "list"])
  expect(() => projects.get(dir)).toThrow("Pelmor doesn't know this project any more.")

  const gone = await projects.create("Gone")
  // With no folder left there is nothing to move, and the trash is not asked.
  await rm(gone.dir, { recursive: true })
  await projects.remove(gone.id, true)
  expect(projects.ids()).toEqual([])
})

test("a folder goes to the trash with its own project, and with no other", async () => {
  // The mock is shared by the whole file; without this the calls of earlier tests would count in
  // the last check.
  trash.mockClear()
  const [one, outer] = [await projects.create("One"), await projects.create("Outer")]
  await rename(one.dir, at("moved away"))
  const other = JSON.stringify({ projectId: "another1", main: "index.tsx" })
  await mkdir(one.dir)
  // Another project now lies at the path that One's record holds. Going by the path alone would
  // throw away the wrong film.
  await writeFile(join(one.dir, "package.json"), other)
  await expect(projects.remove(one.id, true)).rejects.toThrow("is not the folder of One any more")

  await mkdir(join(outer.dir, "Inner"))
  // This inner project is known to no record, so the folder itself has to be searched before it
  // goes.
  await writeFile(join(outer.dir, "Inner", "package.json"), other)
  await expect(projects.remove(outer.id, true)).rejects.toThrow("also holds the project Inner")
  expect(projects.ids().sort()).toEqual([one.id, outer.id].sort())
  expect(trash).not.toHaveBeenCalled()
})

test("the next start knows every project, also where the list has a mistake, which is kept aside", async () => {
  const { id } = await projects.create("One")
  const seen = { width: 1919.6, height: 1080.2, fps: 29.97002 }
  // Two summaries at once, of which the later one must win and be saved. Its duration of 12.3449
  // is kept with two digits, as 12.34, and the rate of 29.97002 with three, as 29.97.
  await Promise.all([100, 12.3449].map((duration) => projects.setSummary(id, { ...seen, duration })))
  await projects.setPlan(id, { stage: "editing" })
  await start()
  expect(await projects.list()).toMatchObject([
    {
      id,
      available: true,
      plan: { stage: "editing" },
      summary: { width: 1920, height: 1080, fps: 29.97, duration: 12.34 },
    },
  ])
  // The comma before the brace makes this invalid JSON. The project has to be found without the
  // list, and the bad file is kept under another name, unchanged.
  await writeFile(at("projects.json"), '{"root":"/x",}')
  await start()
  expect(await projects.list()).toMatchObject([{ id, available: true }])
  const aside = (await readdir(home)).find((name) => name.startsWith("projects.json.broken-"))
  expect(await readFile(at(aside!), "utf8")).toBe('{"root":"/x",}')
})

test("a backup is a film of its own while the drive of the original is away, and a film that was moved is itself", async () => {
  const { id } = await projects.create("Trip")
  await mkdir(at("drive"))
  const { dir } = (await projects.list())[0]!
  await rename(dir, at("drive/Trip"))
  expect((await projects.open(at("drive/Trip"))).id).toBe(id)
  await cp(at("drive/Trip"), at("backup/Trip"), { recursive: true })
  // Now even the parent of the recorded folder is gone, so a move can't be told from a backup by
  // paths. The inode decides: the backup has another one and becomes a new project, while the
  // renamed drive still holds the same folder.
  await rename(at("drive"), at("away"))
  expect((await projects.open(at("backup/Trip"))).id).not.toBe(id)
  // Its parent folder has another name now, and it is the same folder.
  expect((await projects.open(at("away/Trip"))).id).toBe(id)
})

test("a film that is made in a workspace as that is removed has one all the same", async () => {
  const { id } = await workspaces.create("Channel")
  // Making the folder takes a while, and its workspace may be gone by the time the record is
  // written. The project then goes to the open workspace.
  await Promise.all([projects.create("Trip", { workspace: id }), workspaces.remove(id)])
  const [trip] = await projects.list()
  expect(workspaces.list().map(({ id }) => id)).toContain(trip!.workspace)
})

test("the list of projects keeps what a newer version wrote into it, and a copy where it has to drop something", async () => {
  const { id, dir } = await projects.create("One")
  const saved = JSON.parse(await readFile(at("projects.json"), "utf8"))
  // Three things from a newer version: an unknown key of the file, an unknown key of a project,
  // and an entry without an id or a folder. The first two can be carried along; the last has to be
  // dropped.
  const newer = { ...saved, tours: ["trim"], projects: [{ id, dir, name: "One", starred: true }, { uri: "cloud:2" }] }
  await writeFile(at("projects.json"), JSON.stringify(newer))
  await start()
  await projects.touch(id)
  const now = JSON.parse(await readFile(at("projects.json"), "utf8"))
  expect(now).toMatchObject({ tours: ["trim"], projects: [{ id, starred: true }] })
  // Because an entry was dropped, the file as it stood is kept under this name.
  const copy = (await readdir(home)).find((name) => name.startsWith("projects.json.before-"))
  expect(JSON.parse(await readFile(at(copy!), "utf8"))).toEqual(newer)

  // Valid JSON, but its projects are not a list, so it is set aside just as a file with a syntax
  // error is.
  await writeFile(at("projects.json"), '{"projects":{"a":1}}')
  await start()
  const aside = (await readdir(home)).find((name) => name.startsWith("projects.json.broken-"))
  expect(await readFile(at(aside!), "utf8")).toBe('{"projects":{"a":1}}')
})

test("a copy has the texts of one moment, though the original is edited while it is made", async () => {
  const { id, dir } = await projects.create("Trip")
  const write = async (text: string) => {
    for (const file of ["index.tsx", "notes.md"]) await writeFile(join(dir, file), text)
  }
  await write("before")
  // The copy starts while this test holds the project's source turn. It can copy files meanwhile
  // but can't finish, which gives the test time to change both texts.
  const { copying } = await projects.state(id).sourceTurn(async () => {
    const copying = duplicateProject(projects, id)
    const copied = async () => (await readdir(dirname(dir), { recursive: true })).join("\n")
    await expect.poll(copied).toMatch(/copy.*index\.tsx(.|\n)*copy.*notes\.md/)
    await write("after")
    // Wrapped in an object on purpose: a bare promise returned from an async function is awaited,
    // and the turn would then wait for a copy that itself waits for the turn.
    return { copying }
  })
  const copy = await copying
  const texts = ["index.tsx", "notes.md"].map((file) => readFile(join(copy.dir, file), "utf8"))
  // Both files were first copied as "before", so the copy must have taken the changed texts again
  // once it had the turn.
  expect(await Promise.all(texts)).toEqual(["after", "after"])
})

test("a copy has the clips of one moment, though they are moved while it is made, and others clear up", async () => {
  const { id, dir } = await projects.create("Trip")
  const clips = ["a/1.mov", "a/2.mov", "b/3.mov"].map((clip) => join(dir, "assets", clip))
  for (const clip of clips) {
    await mkdir(dirname(clip), { recursive: true })
    await writeFile(clip, "film")
  }
  // The same arrangement as with the texts, but with the history turn, which holds back the end of
  // a copy's clips.
  const { copying } = await projects.state(id).historyTurn(async () => {
    const copying = duplicateProject(projects, id)
    const copied = async () =>
      (await readdir(dirname(dir), { recursive: true })).filter((path) => /copy.*mov$/.test(path)).sort()
    await expect.poll(copied).toHaveLength(3)
    await rename(clips[0]!, join(dir, "assets/b/1.mov"))
    // Sorted, the second path is a/2.mov. Deleting it from the unfinished copy plays someone else
    // clearing up, and the copy has to put it back.
    await rm(join(dirname(dir), (await copied())[1]!))
    return { copying }
  })
  const copy = await copying
  const assets = async (folder: string) => (await readdir(join(folder, "assets"), { recursive: true })).sort()
  // The first clip is at its new place and no longer at the old one; a/2.mov is there again.
  expect(await assets(copy.dir)).toEqual(["a", "a/2.mov", "b", "b/1.mov", "b/3.mov"])
})

test("a copy outlasts the project that it was made from, with all that its films play", async () => {
  const { id, dir } = await projects.create("Trip")
  const played = { "footage/card.mov": "card", "exports/intro.mp4": "intro" }
  for (const [path, text] of Object.entries(played)) {
    await mkdir(dirname(join(dir, path)), { recursive: true })
    await writeFile(join(dir, path), text)
  }
  await writeFile(join(dir, "exports/other.mp4"), "nobody plays it")
  // One link is absolute and the other relative. The absolute one, copied as it is, would still
  // point into the original and break once that is deleted.
  await symlink(join(dir, "footage/card.mov"), join(dir, "assets/card.mov"))
  await symlink("../exports/intro.mp4", join(dir, "assets/intro.mp4"))
  const copy = await duplicateProject(projects, id)
  await rm(dir, { recursive: true })
  const texts = ["card.mov", "intro.mp4"].map((name) => readFile(join(copy.dir, "assets", name), "utf8"))
  expect(await Promise.all(texts)).toEqual(["card", "intro"])
  // Of the exports just the one that an asset links to comes along; other.mp4 is left behind.
  expect(await readdir(join(copy.dir, "exports"))).toEqual(["intro.mp4"])
})

test("the next start removes a copy that was being made as the app ended", async () => {
  const { dir } = await projects.create("Trip")
  // spawnSync returns once the process has ended, so this is a real process id that is no longer
  // running.
  const { pid: ended } = spawnSync(process.execPath, ["--version"])
  // The id in a temporary name tells whose work it is. With the ended one in place of this
  // process's own, the copy looks abandoned.
  const copy = tempPath(join(dirname(dir), "copy")).replace(`-${process.pid}-`, `-${ended}-`)
  await cp(dir, copy, { recursive: true })
  await start()
  // Polled, since the clearing up may go on after start() has returned.
  await expect.poll(() => readdir(dirname(dir))).toEqual([".pelmor", "Trip"])
})
