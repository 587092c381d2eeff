/*
 * Runs version history end to end on real folders: a test edits files in a project, makes
 * versions, goes back or switches, and compares what is then on disk. Before each test a new home
 * folder, project and history are set up, and they are shared through module variables. The
 * helpers look up the current project at each call, so a test that moves the project and assigns
 * it anew keeps using them unchanged. Two calls double as probes: a named save makes a version
 * even when nothing changed, while an automatic one gives null when the project already equals its
 * current version.
 */
import { execFileSync } from "node:child_process"
import { existsSync, lstatSync } from "node:fs"
import { cp, link, mkdir, mkdtemp, readFile, rename, rm, symlink, utimes, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { journaled } from "../files/changes/journal"
import { readLibrary } from "../library/manifest/read-library"
import { Sources } from "../library/sources"
import { readLogs } from "../log/log"
import { duplicateProject } from "../projects/new/duplicate"
import { Projects } from "../projects/projects"
import type { ProjectRecord } from "../registry/registry"
import { Workspaces } from "../workspaces/workspaces"
import { Repo } from "./history/repo"
import { Versions } from "./versions"

// Whole projects in real folders, as the app, agents and people leave them.

let home: string
let projects: Projects
let project: ProjectRecord
let versions: Versions
/**
 * The chat whose agent is taken to be in the middle of a turn; undefined means that no agent is
 * working.
 */
let busyChat: string | undefined

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-home-"))
  // Set before the projects are opened, so that code which looks up HOME lands in the temporary
  // folder and not in the real one.
  vi.stubEnv("HOME", home)
  await openProjects()
  project = await projects.create("Trip")
})
afterEach(async () => {
  projects.closeAll()
  vi.unstubAllEnvs()
  // Node tries again when the folder is briefly busy or not yet empty, so late file activity
  // doesn't fail the cleanup.
  await rm(home, { recursive: true, maxRetries: 5 })
})

/**
 * Builds fresh instances on the same home. Called a second time within a test it stands for a
 * restart of the app: whatever the new instances know has to come from disk.
 */
async function openProjects(): Promise<void> {
  projects = new Projects({
    workspaces: new Workspaces(home),
    docsDir: "/docs",
    jsxTypesDir: "/types",
    trash: async () => {},
  })
  await projects.load()
  busyChat = undefined
  // With "chat-a" busy, "chat-b" and an asker without a chat are refused, while "chat-a" itself
  // gets through.
  versions = new Versions(projects, (_project, chat) => busyChat !== undefined && chat !== busyChat)
}

const at = (path: string) => join(project.dir, path)
const read = (path: string) => readFile(at(path), "utf8")
async function write(path: string, text: string) {
  await mkdir(dirname(at(path)), { recursive: true })
  await writeFile(at(path), text)
}
/** A clip that nobody writes to any more. */
async function addClip(path: string, bytes: string) {
  // A save can leave a link to the store at this path. Writing without removing it first would
  // follow the link and overwrite the kept take, instead of putting a new file in its place.
  await rm(at(`assets/${path}`), { force: true })
  await write(`assets/${path}`, bytes)
  // Sets the modification time a minute back, in seconds as utimes takes it. Files that were
  // changed moments ago may be passed over when footage is stored, unless the request says that it
  // is settled.
  await utimes(at(`assets/${path}`), new Date(), Date.now() / 1000 - 60)
}
const save = (title: string) => versions.save(project.id, { title, kind: "save", author: "You" })
/**
 * Null here means that nothing differs from the current version, which is how the tests check that
 * going back left no stray change.
 */
const auto = () => versions.save(project.id, { title: "Now", kind: "auto" })
const titles = async () => (await versions.view(project.id)).versions.map(({ title }) => title)
/**
 * Asks the git program itself, with the history folder as its repository and the project as its
 * work tree, so the result doesn't depend on the code under test.
 */
const git = (...args: string[]) =>
  execFileSync("git", ["--git-dir=.pelmor/versions", "--work-tree=.", ...args], { cwd: project.dir, encoding: "utf8" })
/** The id of a version by its title. */
const named = async (title: string) =>
  (await versions.view(project.id)).versions.find((version) => version.title === title)!.id

test("a copy that goes back to a version of its original stays itself", async () => {
  await save("Mine")
  const copy = await duplicateProject(projects, project.id)
  const { versions: held } = await versions.view(copy.id)
  await versions.restore(copy.id, held.find(({ title }) => title === "Mine")!.id)
  // Opening the folder reads the identity back from disk: going back to a version made in the
  // original must not bring the original's id or name along.
  expect(await projects.open(copy.dir)).toMatchObject({ id: copy.id, name: "Trip copy" })
})

test("versions list what was made, by whom and for what", async () => {
  const changed: string[] = []
  versions.on("changed", (id) => changed.push(id))
  // Makes the first version without a "changed" event, which the empty list below confirms.
  await versions.ensure(project.id)
  expect(await auto()).toBeNull()
  expect(changed).toEqual([])
  await save("Mine")
  await write("scenes/red.tsx", "export const red = 1")
  const id = await versions.checkpoint(project.id, { title: "Red", kind: "agent", author: "Claude", chat: "c1" })
  // Nothing changed since "Red", so no version is made and the current one's id comes back.
  expect(await versions.checkpoint(project.id, { title: "Same", kind: "agent" })).toBe(id)

  const view = await versions.view(project.id)
  expect(view).toMatchObject({ branch: "main", branches: ["main"], head: id, storeBytes: 0 })
  expect(view.versions).toMatchObject([
    { title: "Red", kind: "agent", author: "Claude", chat: "c1" },
    { title: "Mine", kind: "save", author: "You" },
    { title: "Version history started", kind: "start", author: "Pelmor" },
  ])
  // The first seven characters of an id are enough to find a version.
  expect(await versions.changes(project.id, id.slice(0, 7))).toEqual(["scenes/red.tsx"])
  await expect(versions.changes(project.id, "0000")).rejects.toThrow("This version is not there any more.")
  // One event for "Mine", which is made although nothing changed, and one for "Red". The start,
  // the automatic save and the repeated checkpoint add none.
  expect(changed).toEqual([project.id, project.id])
})

test("going back restores and removes texts, and typing that nobody saved is kept", async () => {
  await versions.ensure(project.id)
  const source = await read("index.tsx")
  await write("notes.md", "made later")
  await save("Later")
  await write("index.tsx", `${source}// typed`)

  const result = await versions.restore(project.id, await named("Version history started"), { author: "You" })
  // A removed file counts as written too: notes.md is not in the first version, so going back
  // deletes it.
  expect(result).toMatchObject({ written: ["index.tsx", "notes.md"], restored: { kind: "start" } })
  expect(result.version).toMatchObject({ title: 'Back to "Version history started"', kind: "restore", author: "You" })
  expect(await read("index.tsx")).toBe(source)
  await expect(read("notes.md")).rejects.toThrow("ENOENT")
  expect(await auto()).toBeNull()
  expect(await titles()).toContain("Later")

  // Going back first recorded the typed line in an automatic version of this title, so the text
  // can still be reached.
  await versions.restore(project.id, await named("Before going back to an earlier version"))
  expect(await read("index.tsx")).toBe(`${source}// typed`)
  const again = await versions.restore(project.id, await named("Later"))
  // The target is the version that the last step made, so the project matches it already and no
  // file is touched.
  expect((await versions.restore(project.id, again.version.id)).written).toEqual([])
})

test("the current version can be gone back to once something has changed since", async () => {
  const isEdited = () => versions.isEdited(project.id)
  await write("notes.md", "Kept")
  await save("Rough cut")
  expect(await isEdited()).toBe(false)
  await write("notes.md", "Daring")
  expect(await isEdited()).toBe(true)
  // The target is the newest version. It can still be gone back to because "Daring" is recorded
  // first and a new version with "Kept" is then put on top.
  await versions.restore(project.id, await named("Rough cut"))
  expect([await read("notes.md"), await isEdited()]).toEqual(["Kept", false])
})

test("footage survives its deletion, another take in its place, other branches and a move to another disk", async () => {
  await addClip("voice.wav", "take one")
  await addClip("music/bed.mp3", "music")
  await save("One")
  await addClip("voice.wav", "take two")
  await rm(at("assets/music"), { recursive: true })
  await save("Two")

  expect(await versions.restore(project.id, await named("One"))).toMatchObject({
    relinked: ["music/bed.mp3", "voice.wav"],
    missing: [],
  })
  expect([await read("assets/voice.wav"), await read("assets/music/bed.mp3")]).toEqual(["take one", "music"])
  expect(await auto()).toBeNull()

  expect(await versions.branch(project.id, "loud cut")).toEqual({ branch: "loud-cut" })
  // Too new to have been stored, and in no version that somebody saved.
  await rm(at("assets/voice.wav"))
  // Written without the older modification time that addClip gives, so this take is seconds old
  // when the switch comes.
  await write("assets/voice.wav", "take three")
  await write("notes.md", "loud")
  await versions.switch(project.id, "main")
  expect([await read("assets/voice.wav"), await auto()]).toEqual(["take one", null])
  // The name is turned into "loud-cut" before it is looked up, so the spelling that the user typed
  // works as well.
  await versions.switch(project.id, "loud cut")
  expect([await read("assets/voice.wav"), await read("notes.md")]).toEqual(["take three", "loud"])
  expect((await versions.view(project.id)).branches).toEqual(["loud-cut", "main"])
  // Git names the branch and reports no changes, so its own index agrees with the files on disk.
  expect(git("branch", "--show-current") + git("status", "--porcelain")).toBe("loud-cut\n")

  // Prefers a place outside the temporary folder that is likely to be another file system, and
  // falls back to the temporary folder where neither exists.
  const others = ["/dev/shm", "/var/tmp"].filter((place) => existsSync(place) && !tmpdir().startsWith(place))
  const disk = await mkdtemp(join(others[0] ?? tmpdir(), "pelmor-"))
  onTestFinished(() => rm(disk, { recursive: true }))
  // Without verbatimSymlinks Node would rewrite relative links as absolute paths into the old
  // project, which the next line deletes.
  await cp(project.dir, join(disk, "Trip"), { recursive: true, verbatimSymlinks: true })
  await rm(project.dir, { recursive: true })
  project = await projects.open(join(disk, "Trip"))
  expect(await read("assets/voice.wav")).toBe("take three")
  await versions.restore(project.id, await named("One"))
  expect([await read("assets/voice.wav"), await read("assets/music/bed.mp3")]).toEqual(["take one", "music"])
})

test("footage comes after its texts also where the app ended between them", async () => {
  await addClip("voice.wav", "take one")
  const { id } = (await save("One"))!
  await rm(at("assets/voice.wav"))
  // Leaves the state of an app that ended after the texts of a version were written and before its
  // footage came: the note holds that version's id.
  await write(".pelmor/footage-due", id)
  await versions.ensure(project.id)
  expect(await read("assets/voice.wav")).toBe("take one")
  await rm(at("assets/voice.wav"))
  // The note was used up by the first call. A second one must not bring back a clip that has been
  // deleted since.
  await versions.ensure(project.id)
  expect(existsSync(at("assets/voice.wav"))).toBe(false)
})

test("texts that the app was writing when it ended are finished before their footage comes", async () => {
  await addClip("voice.wav", "take one")
  await write("notes.md", "one")
  const { id } = (await save("One"))!
  const listed = await read("assets.yml")
  await addClip("voice.wav", "take two")
  await write("notes.md", "two")
  await save("Two")
  const changes = [
    { path: at(".pelmor/footage-due"), before: null, text: id },
    { path: at("assets.yml"), before: await read("assets.yml"), text: listed },
    { path: at("notes.md"), before: "two", text: "one" },
  ]
  // Carries out just the first of the three changes and then never finishes, so the journal stays
  // open as if the app had ended there. At that moment notes.md still says "two".
  await new Promise<void>((ended) => {
    void journaled(project.dir, changes, async () => {
      await write(".pelmor/footage-due", id)
      ended()
      await new Promise(() => {})
    })
  })

  await openProjects()
  // Any operation on the history will do: it waits for the interrupted texts to be completed
  // before it brings the footage that is due.
  await versions.view(project.id)
  expect([await read("notes.md"), await read("assets/voice.wav")]).toEqual(["one", "take one"])
})

test("a version keeps every take that it plays, however new it is and however little of it differs", async () => {
  const take = Buffer.alloc(9_000_000, "sound")
  // Same length as the first take, with 100,000 bytes in the middle set to zero, so neither the
  // size nor the start or end tells the two apart.
  const muted = Buffer.from(take).fill(0, 2_000_000, 2_100_000)
  await mkdir(at("assets"), { recursive: true })
  await writeFile(at("assets/take.wav"), take)
  await save("Spoken")
  await writeFile(at("assets/take.wav"), muted)
  await save("Muted")
  await writeFile(at("assets/take.wav"), "a third take")

  for (const [title, bytes] of [
    ["Spoken", take],
    ["Muted", muted],
    ["Spoken", take],
  ] as const) {
    await versions.restore(project.id, await named(title))
    // Compares to a boolean, so a failure names the version instead of printing nine million
    // bytes.
    expect(bytes.equals(await readFile(at("assets/take.wav"))), title).toBe(true)
    expect(await auto()).toBeNull()
  }
})

test("kept footage that somebody sorts into a folder plays on, whoever asks for it first", async () => {
  await addClip("a.mov", "a")
  await addClip("b.mov", "b")
  await save("Kept")
  await mkdir(at("assets/day 1/am"), { recursive: true })
  for (const name of ["a.mov", "b.mov"]) await rename(at(`assets/${name}`), at(`assets/day 1/am/${name}`))
  // Asks for one clip before anything has listed the library since the move; the listing below
  // then has to find the other one.
  const played = await new Sources(projects).resolveSrc(project.id, "day 1/am/a.mov")
  expect(await readFile(played, "utf8")).toBe("a")
  const { library } = await readLibrary(project.dir)
  expect(library.assets.map(({ path, offline }) => [path, offline])).toEqual([
    ["day 1/am/a.mov", undefined],
    ["day 1/am/b.mov", undefined],
  ])
  expect(await read("assets/day 1/am/b.mov")).toBe("b")
})

test("whoever names a version hears what it doesn't hold", async () => {
  await mkdir(at("assets"), { recursive: true })
  await writeFile(join(home, "theirs.mov"), "theirs")
  // A second hard link makes the file belong to a place outside the project too, so it is left
  // where it is. The version is still made, and the note says what it lacks.
  await link(join(home, "theirs.mov"), at("assets/theirs.mov"))
  expect(await save("Partial")).toMatchObject({
    title: "Partial",
    note: "This version doesn't hold assets/theirs.mov (it has other hard links, so it is the user's file elsewhere too).",
  })
  await rm(at("assets/theirs.mov"))
  expect(await save("Whole")).not.toHaveProperty("note")
})

test("a chat's undo brings back the footage of its turn alone", async () => {
  await addClip("voice.wav", "take one")
  await addClip("music.mp3", "music")
  const base = (await save("Base"))!.id
  await addClip("voice.wav", "take two")
  await rm(at("assets/music.mp3"))
  await write("assets/new.mov", "new")
  // new.mov was written a moment ago. Settled sets the quiet time to zero, so it is kept at once
  // and redoing the turn can bring it back.
  const turn = await versions.checkpoint(project.id, { title: "Turn", kind: "agent", settled: true })
  // Added after the turn, so it is in neither of the two asset lists that are compared, and undo
  // and redo both have to leave it alone.
  await addClip("mine.mov", "mine")

  const undone = await versions.relinkTurn(project.id, turn, base)
  expect(undone).toEqual({ relinked: ["music.mp3", "voice.wav"], missing: [], unlinked: ["new.mov"] })
  expect([await read("assets/voice.wav"), await read("assets/music.mp3")]).toEqual(["take one", "music"])
  const redone = await versions.relinkTurn(project.id, base, turn)
  expect(redone).toEqual({ relinked: ["new.mov", "voice.wav"], missing: [], unlinked: ["music.mp3"] })
  expect([await read("assets/voice.wav"), await read("assets/mine.mov")]).toEqual(["take two", "mine"])
})

test("nobody goes back or switches in the middle of an agent's turn but that agent", async () => {
  const { id } = (await save("One"))!
  busyChat = "chat-a"
  // Starting a branch is allowed during a turn: it records the project as it is and writes none of
  // its files.
  expect(await versions.branch(project.id, "side")).toEqual({ branch: "side" })
  await expect(versions.restore(project.id, id)).rejects.toThrow("An agent is working on this project. Wait for it")
  await expect(versions.switch(project.id, "main", { chat: "chat-b" })).rejects.toThrow("before switching branches.")
  await versions.switch(project.id, "main", { chat: "chat-a" })
  await versions.restore(project.id, id, { chat: "chat-a" })
})

test("a branch needs a name of its own, also where a disk takes two names for one", async () => {
  await versions.ensure(project.id)
  // "Main" is refused as well, since a disk that ignores case would keep both names in one file.
  for (const name of ["main", "Main"]) {
    await expect(versions.branch(project.id, name)).rejects.toThrow("There is a branch named main already.")
  }
  await expect(versions.branch(project.id, "../x")).rejects.toThrow("Use letters")
  await expect(versions.switch(project.id, "nope")).rejects.toThrow("No branch named nope. Pass one of: main.")
})

test("a text comes back over a link to footage, and over nothing else that versions do not hold", async () => {
  await write("assets/talk.json", "[]")
  await write("plan.md", "plan")
  await save("Small")
  // The transcript grows until it counts as footage.
  await addClip("talk.json", `["${"word ".repeat(1024 * 1024)}"]`)
  await save("Large")
  // The text is now 5,242,884 characters long, and the save has moved it to the footage store and
  // left a link.
  expect(lstatSync(at("assets/talk.json")).isSymbolicLink()).toBe(true)
  // A lone 0xff byte is not valid UTF-8, so plan.md no longer counts as text and no version can
  // hold what is in it now.
  await writeFile(at("plan.md"), Buffer.from([0xff]))

  const back = versions.restore(project.id, await named("Small"))
  await expect(back).rejects.toThrow("Nothing was changed: plan.md is too large, no text or a link now")
  // One file in the way stops the whole step: the link, which could have been replaced, is
  // untouched as well.
  expect(lstatSync(at("assets/talk.json")).isSymbolicLink()).toBe(true)
  await rm(at("plan.md"))
  await versions.restore(project.id, await named("Small"))
  expect([await read("assets/talk.json"), await read("plan.md")]).toEqual(["[]", "plan"])
  await write("assets/talk.json", "[1]")
  await versions.restore(project.id, await named("Large"))
  expect((await read("assets/talk.json")).length).toBeGreaterThan(5_000_000)
})

test("where a disk takes two spellings for one file, going back does not remove it", async () => {
  await write("Scenes/a.tsx", "one")
  await save("Upper")
  await rename(at("Scenes"), at("scenes"))
  // A link makes this disk find the folder under both names.
  await symlink("scenes", at("Scenes"))
  await write("scenes/a.tsx", "two")
  const { written } = await versions.restore(project.id, await named("Upper"))
  // The version says "Scenes" and the disk says "scenes". Treated as two files, the one just
  // written would be deleted as the one that the version lacks.
  expect(written).toEqual(["scenes/a.tsx"])
  expect(await read("scenes/a.tsx")).toBe("one")
})

test("when a file changes while a version is written, nothing does", async () => {
  await versions.ensure(project.id)
  await write("a.md", "one")
  await addClip("talk.json", `["${"word ".repeat(1024 * 1024)}"]`)
  await save("One")
  await write("a.md", "two")
  await addClip("talk.json", "[]")
  const { id } = (await save("Two"))!
  await versions.restore(project.id, await named("One"))

  const rewrite = projects.rewrite.bind(projects)
  // Changes a.md after the project was recorded and just before the files are rewritten, so the
  // text on disk is no longer the one that the rewrite expects.
  projects.rewrite = async (...args) => {
    await write("a.md", "mine")
    return rewrite(...args)
  }
  await expect(versions.restore(project.id, id)).rejects.toThrow(
    "Nothing was changed: a.md changed on disk while the version was being written. Try again; every version is still",
  )
  expect(await read("a.md")).toBe("mine")
  // The footage has to stay along with the texts: version "Two" has a two-character talk.json,
  // which must not have replaced the large one.
  expect((await read("assets/talk.json")).length).toBeGreaterThan(5_000_000)
})

test("what is written right after the version before going back is in no version, so it stays", async () => {
  await write("a.md", "old")
  const old = await save("Old")
  await write("a.md", "new")
  const { save: record } = Repo.prototype
  // Wraps the next save alone, which during a restore is the version made before going back. The
  // file is written once that version is complete, so the version doesn't know of it.
  const writeNext = (path: string) =>
    vi.spyOn(Repo.prototype, "save").mockImplementationOnce(async function (this: Repo, ...args) {
      const saved = await record.apply(this, args)
      await write(path, "mine")
      return saved
    })
  writeNext("a.md")
  await expect(versions.restore(project.id, old!.id)).rejects.toThrow("a.md changed on disk")
  expect(await read("a.md")).toBe("mine")
  // A file that the recorded version doesn't list isn't removed either, whereas a.md, which was
  // recorded, goes back to "old".
  writeNext("b.md")
  await versions.restore(project.id, old!.id)
  expect([await read("a.md"), await read("b.md")]).toEqual(["old", "mine"])
})

test("a project that is renamed meanwhile takes its versions along", async () => {
  const from = project.dir
  await versions.ensure(project.id)
  // Started together without waiting. A save that was queued under the old folder notices at its
  // turn that the folder has changed, and queues again under the new one.
  const [, { record }, later] = await Promise.all([
    save("Before"),
    projects.renameProject(project.id, "Journey"),
    save("After"),
  ])
  expect(record.dir).not.toBe(from)
  expect(existsSync(from)).toBe(false)
  expect((await versions.view(project.id)).head).toBe(later!.id)
  expect(await titles()).toEqual(["After", "Before", "Version history started"])
})

test("a quick save of a quitting app takes the text as it is and leaves footage alone", async () => {
  await addClip("a.mov", "a")
  const settle = vi.spyOn(projects, "settle")
  await versions.checkpoint(project.id, { title: "Quick", kind: "agent", quick: true })
  expect(settle).not.toHaveBeenCalled()
  // lstat doesn't follow links, so this shows that the clip itself is still in place and was not
  // moved to the store.
  expect(lstatSync(at("assets/a.mov")).isFile()).toBe(true)
})

test("a history that cannot be read is started again, and the project stays as it is", async () => {
  await save("Lost")
  // Without its objects the history can't be read. The next operation moves it aside, logs that,
  // and records the project as it stands as a new first version.
  await rm(at(".pelmor/versions/objects"), { recursive: true })
  const source = await read("index.tsx")
  expect(await titles()).toEqual(["Version history started"])
  expect(await read("index.tsx")).toBe(source)
  expect(readLogs({ contains: "the version history could not be read; it was moved to" })).not.toEqual([])
})
