/*
 * Starts one app through startTestApp and calls its channels as a page does, then checks the
 * answers, the files on disk and the events heard. The app and the project in film are made once
 * and shared, so source, undo steps and view state carry over from test to test, and the order
 * matters. The desktop's functions and the dialogs are mocks that are handed in at the start. The
 * last test shuts the app down, so a test that needs it running has to stand before that one.
 */
import { existsSync, readFileSync } from "node:fs"
import { mkdir, readdir, readFile, rename, rmdir, symlink, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import type { Library } from "../../shared/media/library"
import type { EditResult } from "../../shared/source/edits"
import { madeFiles } from "../files/project/made-files"
import { testFolder } from "../media/test-media"
import type { CompileInfo } from "../projects/handlers/compile-info"
import type { ProjectRecord } from "../registry/registry"
import type { Answered } from "./channels"
import { startTestApp, type TestApp } from "./test-app"

// What the app's pages can do, from a real page.

const SOURCE = `export default function Film() {
  return (
    <stage id="stage">
      {/* the opening */}
      <scene id='main' width={1280} height={720} active>
        <rect id="box" x={10} />
      </scene>
    </stage>
  )
}
`

/**
 * None of these touches the desktop: they record their arguments and resolve at once. A project
 * that is "trashed" here therefore keeps its folder on disk.
 */
const system = {
  openAddress: vi.fn(async () => {}),
  openPath: vi.fn(async () => ""),
  proxy: vi.fn(async () => undefined),
  reveal: vi.fn(async () => {}),
  trash: vi.fn(async () => {}),
}
/**
 * By default the person picks nothing: open gives an empty list and save gives undefined. A test
 * that needs a choice queues it with mockResolvedValueOnce, which the next call uses up.
 */
const dialogs = {
  tell: vi.fn(),
  open: vi.fn(async (): Promise<string[]> => []),
  save: vi.fn(async (): Promise<string | undefined> => undefined),
}
const media = testFolder()
let on: TestApp
let film: ProjectRecord

beforeAll(async () => {
  on = await startTestApp({ system, dialogs })
  film = await on.invoke("project:create", "Film", { width: 1280, height: 720 })
  // The project's first source is written over, so that the tests know each id and each character
  // in it.
  await writeFile(join(film.dir, "index.tsx"), SOURCE)
  await on.invoke("project:watch", film.id)
  await on.invoke("project:compile", film.id)
})
afterAll(() => on.close())
beforeEach(async () => {
  // Forgets the recorded calls but keeps the implementations, so an expectation about calls sees
  // those of its own test alone.
  vi.clearAllMocks()
  // The answer is dropped on purpose. The tests rely on a later call not repeating these events,
  // or builtAgain could pass on a build of the test before.
  await on.heard()
})

const source = () => on.invoke("project:read-file", film.id, "index.tsx")
/**
 * Asks again and again until the event turns up; if it doesn't in time, the test fails. An edit is
 * followed by this wait before the next one where each build matters.
 */
const builtAgain = () => vi.waitFor(async () => expect(await on.heard()).toContainEqual(["project:changed", film.id]))

test("a page that has a build gets what the next one changes in its code", async () => {
  // held is the number of a build that the page already has. Without it the whole code comes back.
  const compile = (held?: number) => on.invoke<CompileInfo>("project:compile", film.id, held)
  const { number, code } = await compile()
  // An element is addressed by its file and its id, so index.tsx:box is the rect in SOURCE.
  const set = (x: number) =>
    on.invoke("project:apply-edits", film.id, [{ kind: "set", source: "index.tsx:box", props: { x } }])
  await set(4321)
  // The same build is fetched twice, as a change to the held one and whole, so that the one can be
  // checked against the other.
  const [next, whole] = [await compile(number), await compile()]
  const { start, end, text } = next.codeChange!
  expect(next.code).toBeUndefined()
  // The change replaces the held code from start up to end with text. Putting the three pieces
  // together has to give the new code exactly.
  expect(code!.slice(0, start) + text + code!.slice(end)).toBe(whole.code)
  // The new value 4321 has four characters, so a small change fits under ten, while resending a
  // larger stretch of code would not.
  expect(text.length).toBeLessThan(10)
  await set(10)
  // Going by way of 11, with a compile there, puts another build between the held one and the
  // last.
  await set(11)
  await compile()
  await set(10)
  // x is 10 again as at the start, so the code equals the first one. This time the held number is
  // answered with the whole code and not with a change.
  expect((await compile(number)).code).toBe(code)
})

test("a page lists a project, edits it, takes that back, and hears of every build", async () => {
  const { projects } = await on.invoke<{ projects: ProjectRecord[] }>("project:list")
  // toMatchObject wants arrays of equal length, so this also shows that film is the only project
  // so far.
  expect(projects).toMatchObject([{ id: film.id, name: "Film", dir: film.dir, available: true, poster: null }])

  const edits = [{ kind: "set", source: "index.tsx:box", props: { x: 40 } }]
  const result = await on.invoke<EditResult>("project:apply-edits", film.id, edits, { label: "Nudge" })
  expect(result).toMatchObject({ files: ["index.tsx"], skipped: [] })
  // The whole file is compared, so the JSX comment and the single quotes around main have to
  // survive the edit.
  expect(await source()).toBe(SOURCE.replace("x={10}", "x={40}"))
  await builtAgain()
  expect(await on.invoke("project:undo-state", film.id)).toMatchObject({ canUndo: true, undoLabel: "Nudge" })
  // -1 goes one step back in the history, which takes back the edit labelled Nudge.
  expect(await on.invoke("project:history-jump", film.id, -1)).toBe(true)
  expect(await source()).toBe(SOURCE)
  await builtAgain()

  // Written straight to disk, as another program would do it, so it is the watcher that has to
  // notice. Without the closing tag the source can't be parsed, yet the build is still announced.
  await writeFile(join(film.dir, "index.tsx"), SOURCE.replace("</scene>", ""))
  await builtAgain()
  const broken = await on.invoke<CompileInfo>("project:compile", film.id)
  expect(broken).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^index.tsx: Unterminated/),
    entry: "index.tsx",
  })
  // A failed compile still answers with code in which the box is found, next to the error.
  expect(broken.code).toContain("index.tsx:box")
  // While the channel answers with ok: false, the service's ensureCompiles rejects, with the
  // compiler's message after its own sentence.
  await expect(on.app.services.projects.ensureCompiles(film.id)).rejects.toThrow(
    /^The project failed to compile, so .*:\nindex.tsx/,
  )
})

test("a page names an element before it is there, takes props off and writes infinite ones", async () => {
  // The test before left the file without its closing scene tag, so it is put back first.
  await writeFile(join(film.dir, "index.tsx"), SOURCE)
  const insert = (parent: string, tag: string, props: object, source?: string) => ({
    kind: "insert",
    parent,
    tag,
    props,
    source,
  })
  // The edits apply in order within one call, so a later one can use the pending name that an
  // earlier one gave. The keyframe goes in with time 0 and value 4; the third edit then sets value
  // to 5 and takes time off, as undefined removes a prop.
  const result = await on.invoke<EditResult>("project:apply-edits", film.id, [
    insert("index.tsx:box", "keyframeTrack", { property: "x" }, "pending:track:x"),
    insert("pending:track:x", "keyframe", { time: 0, value: 4 }, "pending:keyframe"),
    { kind: "set", source: "pending:keyframe", props: { value: 5, time: undefined } },
    { kind: "set", source: "index.tsx:box", props: { x: undefined, volume: -Infinity } },
  ])
  expect(result.skipped).toEqual([])
  // ids leads from each pending name to the real address, such as index.tsx:abc, and the part
  // after the colon is the id that was written into the file.
  const [track, key] = ["pending:track:x", "pending:keyframe"].map((name) => result.ids[name]?.split(":")[1])
  // The box has lost x, and its volume stands in braces, as -Infinity has to be an expression to
  // stay a number. The indentation of the new lines is checked too.
  expect(await source()).toContain(`
        <rect id="box" volume={-Infinity}>
          <keyframeTrack property="x" id="${track}">
            <keyframe value={5} id="${key}" />
          </keyframeTrack>
        </rect>
`)
})

test("how the editor shows an element is kept, also while another branch of the source lacks the element", async () => {
  const shown = async () => (await on.invoke<CompileInfo>("project:compile", film.id)).view["index.tsx:box"]
  await on.invoke("project:view-set", film.id, "index.tsx:box", { expanded: true })
  // In the first round no element has the id box, in the second it is back. A view that was
  // cleared along with the missing element would be lost by then.
  for (const source of [SOURCE.replaceAll("box", "ball"), SOURCE]) {
    await writeFile(join(film.dir, "index.tsx"), source)
    // Each build is awaited, or both writes could end up in a single build that never lacked the
    // box.
    await builtAgain()
  }
  expect(await shown()).toMatchObject({ expanded: true })
})

test("an element that was deleted comes back as the editor showed it", async () => {
  const shown = async () => (await on.invoke<CompileInfo>("project:compile", film.id)).view["index.tsx:box"]
  // This state was set by the test before; run alone, this one would fail here.
  expect(await shown()).toEqual({ expanded: true })
  await on.invoke("project:apply-edits", film.id, [{ kind: "remove", source: "index.tsx:box" }])
  await builtAgain()
  // The removal is the latest step, so one step back brings the box into the source again.
  await on.invoke("project:history-jump", film.id, -1)
  await builtAgain()
  expect(await shown()).toEqual({ expanded: true })
})

// Each row has a channel, the arguments after the project's id and a part of the error. A new name
// with ".." in it is refused by its spelling, whereas away/b.mp4 looks harmless and is refused
// because away is a link that leads out.
test.each([
  ["project:read-file", ["../../projects.json"], "is outside the project"],
  ["project:read-file", ["away/secret.txt"], "away is a link to"],
  ["project:file-info", ["/etc/passwd"], "is outside the project"],
  ["project:write-file", ["../other.txt", "mine"], "is outside the project"],
  ["project:rename-asset", ["a.mp4", "../b.mp4"], "Not a library path"],
  ["project:rename-asset", ["../index.tsx", "b.tsx"], "Path leaves the library"],
  ["project:rename-asset", ["a.mp4", "away/b.mp4"], "Path leaves the library"],
])("%s refuses %j", async (channel, values, sentence) => {
  await mkdir(join(on.home, "elsewhere"), { recursive: true })
  await writeFile(join(on.home, "elsewhere", "secret.txt"), "secret")
  for (const folder of [film.dir, join(film.dir, "assets")]) {
    // This runs again for each row, and from the second on the link already exists, so that error
    // is swallowed. The link lies in the project folder and in assets, as some channels count from
    // the one and some from the other.
    await symlink(join(on.home, "elsewhere"), join(folder, "away")).catch(() => {})
  }
  await expect(on.invoke(channel, film.id, ...values)).rejects.toThrow(sentence)
})

test("only what lies in the app's folders or was written by it is shown, and nothing there is started", async () => {
  const [index, profile] = [join(film.dir, "index.tsx"), join(on.home, "profile")]
  // A refusal comes back as a sentence and isn't thrown. The profile folder is the app's own, but
  // it is refused as well.
  expect(await on.invoke("app:open-path", profile)).toBe("Refused: not a project or app folder")
  await on.invoke("app:show-item", join(profile, "mcp-token"))
  expect(await on.invoke("app:open-external", "file:///etc/passwd")).toBe(false)
  // Checks every mock at once, so none of the refused calls above may have reached the desktop in
  // another way.
  for (const call of Object.values(system)) expect(call).not.toHaveBeenCalled()

  expect(await on.invoke("app:open-path", film.dir)).toBe("")
  expect(await on.invoke("app:open-path", index)).toBe("")
  // Both calls above answered alike, but only the folder was opened. The path of the file went to
  // reveal instead, as the check further down shows.
  expect(system.openPath.mock.calls).toEqual([[film.dir]])
  const exported = await media.make("exported.wav", "-f", "lavfi", "-i", "sine=d=0.1")
  // Nothing has recorded this file as made by the app yet, so the call does nothing and reveal
  // still has index alone.
  await on.invoke("app:show-item", exported)
  expect(system.reveal.mock.calls).toEqual([[index]])
  // Once the file is on the list of made files, the same call shows it.
  await (await madeFiles()).addFilm(exported)
  await on.invoke("app:show-item", exported)
  expect(system.reveal).toHaveBeenLastCalledWith(exported)
})

test("an agent program on this machine is connected and disconnected", async () => {
  await mkdir(join(on.home, ".cursor"))
  const connected = async () => (await on.invoke<{ installed: object }>("app:integrations")).installed
  // toEqual is exact, so Cursor is the only program listed, and false means that it is not
  // connected yet.
  expect(await connected()).toEqual({ cursor: false })
  expect(await on.invoke("app:install-integration", "cursor")).toMatch(/^Cursor: added to /)
  expect(await connected()).toEqual({ cursor: true })
  expect(await on.invoke("app:uninstall-integration", "cursor")).toBe("Cursor: removed")
  expect(await connected()).toEqual({ cursor: false })
})

test("media loads from anywhere, other files only from the app's folders", async () => {
  // The encoding turns the slashes into %2F, so the whole path travels as one segment of the
  // address.
  const load = (path: string) => on.load(`pelmor-media://file/${encodeURIComponent(path)}`)
  const tone = await media.make("far.wav", "-f", "lavfi", "-i", "sine=d=0.1")
  expect(await load(tone)).toBe(200)
  expect(await load(join(film.dir, "package.json"))).toBe(200)
  // A refused load reaches the page as a failed fetch and not as a status.
  await expect(load("/etc/passwd")).rejects.toThrow("Failed to fetch")
})

test("a save that meets another one is answered, not lost", async () => {
  // expected is the text that the writer believes to be on disk. Left out, nothing is compared.
  const write = (text: string, expected?: string) =>
    on.invoke("project:write-file", film.id, "notes/plan.md", text, expected)
  expect(await write("one")).toEqual({ before: null, text: "one" })
  // The file holds "one" and not "none", so the write is turned down with an answer that the page
  // can act on, and no error is thrown.
  expect(await write("two", "none")).toEqual({ conflict: expect.stringContaining("notes/plan.md changed on disk") })
  // before is still "one", which shows that the refused write changed nothing.
  expect(await write("two", "one")).toEqual({ before: "one", text: "two" })
  expect(await on.invoke("project:files", film.id)).toMatchObject({ files: expect.arrayContaining(["notes/plan.md"]) })
})

test("a project is copied beside itself, with a poster and a life of its own", async () => {
  // Both folders are made so that the copy can be seen to leave them out.
  await mkdir(join(film.dir, "exports"), { recursive: true })
  await mkdir(join(film.dir, ".pelmor", "cache", "peaks"), { recursive: true })
  // The calls are awaited one after the other, so the second finds the name "copy" taken and gets
  // "copy 2".
  const copies = [
    await on.invoke<ProjectRecord>("project:duplicate", film.id),
    await on.invoke<ProjectRecord>("project:duplicate", film.id),
  ]
  expect(copies.map(({ dir }) => dir)).toEqual([`${film.dir} copy`, `${film.dir} copy 2`])
  // A set drops duplicates, so a size of 3 means that the original and both copies have different
  // ids.
  expect(new Set([film.id, ...copies.map(({ id }) => id)]).size).toBe(3)
  expect(copies[0]).toMatchObject({ name: "Film copy", openedAt: 0 })
  expect(await readdir(copies[0]!.dir)).not.toContain("exports")
  expect(await readdir(join(copies[0]!.dir, ".pelmor"))).not.toContain("cache")

  const { id, dir } = copies[0]!
  expect(await on.invoke("project:info", id)).toEqual({ id, dir, name: "Film copy", workspace: expect.any(String) })
  const poster = async () => {
    const { projects } = await on.invoke<Answered<"project:list">>("project:list")
    const kept = projects.find((row) => row.id === id)!.poster
    return kept && { stamp: kept.stamp, bytes: [...(await readFile(kept.path))] }
  }
  // That is 524,289 bytes, one more than 512 KiB. The call doesn't fail, but no poster is kept.
  await on.invoke("project:poster", id, new Uint8Array(512 * 1024 + 1))
  expect(await poster()).toBeNull()
  await on.invoke("project:poster", id, Uint8Array.of(1, 2, 3))
  const first = await poster()
  expect(first?.bytes).toEqual([1, 2, 3])
  await on.invoke("project:poster", id, Uint8Array.of(4))
  // A new picture has to come with a new stamp, or a page couldn't tell that the poster changed.
  expect((await poster())?.stamp).not.toBe(first?.stamp)
  expect(await on.invoke("project:trash", id)).toBe(true)
  expect(system.trash).toHaveBeenCalledWith(dir)
  // The poster may go only after the call has answered, hence the wait. The folder ends up empty
  // because no other project here was given a poster.
  await vi.waitFor(async () => expect(await readdir(join(on.home, "profile", "posters"))).toEqual([]))
})

test("a project is renamed with its folder, but not under an encoder's hands", async () => {
  const { id, dir } = await on.invoke<ProjectRecord>("project:create", "Trip")
  const path = join(dir, "exports", "main.mp4")
  // The job is made on the service itself, so that an export is under way when the rename is
  // tried.
  const job = on.app.services.exporter.createJob({ projectId: id, sceneId: "main", path, config: {} })
  await expect(on.invoke("project:rename", id, "Journey")).rejects.toThrow("Trip is being exported.")
  on.app.services.exporter.cancelJob(job.id)
  const journey = join(dirname(dir), "Journey")
  const renamed = { id, name: "Journey", dir: journey, folderRenamed: true }
  expect(await on.invoke("project:rename", id, "Journey")).toEqual(renamed)
  // The cancelled job moved along: its path now lies in the new folder, and it is the same object
  // that createJob gave.
  expect(job.path).toBe(join(journey, "exports", "main.mp4"))
})

test("library files take new names, and none that is taken", async () => {
  const assets = join(film.dir, "assets")
  // Each file holds its own first name, so its content tells later which file was moved.
  for (const name of ["a.mp4", "c.mp4"]) await writeFile(join(assets, name), name)
  // The leading slash goes, the folder clips is made and the ending comes from the old name, so
  // "/clips/b" becomes clips/b.mp4.
  const renamed = await on.invoke("project:rename-asset", film.id, "a.mp4", "/clips/b")
  expect(renamed).toMatchObject({ path: "clips/b.mp4" })
  expect(await readFile(join(assets, "clips", "b.mp4"), "utf8")).toBe("a.mp4")
  await expect(on.invoke("project:rename-asset", film.id, "c.mp4", "clips/b")).rejects.toThrow(
    "clips/b.mp4 already exists",
  )
})

test("a page links footage, finds it again where it moved, and takes media from its workspace", async () => {
  await mkdir(join(media.path, "card"))
  const tone = await media.make("card/tone.wav", "-f", "lavfi", "-i", "sine=d=0.1")
  // Earlier events are dropped, so that the one awaited below comes from the linking.
  await on.heard()
  expect(await on.invoke("project:link-assets", film.id, [tone], "audio")).toEqual(["audio/tone.wav"])
  await vi.waitFor(async () => expect(await on.heard()).toContainEqual(["project:assets-changed", film.id]))
  const listed = () => on.invoke<Library>("project:assets", film.id)
  expect((await listed()).assets).toContainEqual(expect.objectContaining({ path: "audio/tone.wav", kind: "audio" }))
  await rename(tone, join(media.path, "moved.wav"))
  // The folder of the file goes too, so the dialog can't start there. It has to start in the
  // nearest folder that is left, which is media.path.
  await rmdir(dirname(tone))
  // The asset stays in the list under its library path, marked as offline, with the place where it
  // was last.
  const away = { path: "audio/tone.wav", source: tone, offline: true }
  expect((await listed()).assets).toContainEqual(expect.objectContaining(away))

  dialogs.open.mockResolvedValueOnce([join(media.path, "moved.wav")])
  const found = await on.invoke<string>("project:pick-relink", "tone.wav", tone)
  expect(dialogs.open).toHaveBeenCalledWith(expect.objectContaining({ pick: "file", startIn: media.path }))
  expect(await on.invoke("project:relink-asset", film.id, "audio/tone.wav", found)).toMatchObject({ others: [] })

  expect(await on.invoke("project:asset-library-import", film.id, "workspace", [found])).toEqual([
    "workspace:moved.wav",
  ])
  expect(await on.invoke("project:asset-library", film.id, "workspace")).toMatchObject({
    workspace: { name: "My workspace" },
    assets: [{ path: "workspace:moved.wav", kind: "audio" }],
  })
  // The cast gets a wrong value past the type, as a page could send one at run time.
  await expect(on.invoke("project:asset-library", film.id, "project" as "shared")).rejects.toThrow(
    'Unknown library "project"; pass workspace or shared.',
  )
})

test("settings of the app in package.json leave the person's keys alone", async () => {
  const path = join(film.dir, "package.json")
  const pkg = JSON.parse(await readFile(path, "utf8"))
  await writeFile(path, JSON.stringify({ ...pkg, mine: 1, pelmor: { glossary: { a: "b" } } }))
  // Every plain object inherits a constructor, so a careless lookup by scene would find a
  // function. Null shows that only scenes with kept settings count.
  expect(await on.invoke("project:export-settings", film.id, "constructor")).toBeNull()
  expect(await on.invoke("project:export-settings", film.id, "main", { format: "mov" })).toEqual({ format: "mov" })
  expect(await on.invoke("project:skills-used", film.id, "captions")).toEqual(["captions"])
  // Compared as a whole: the person's key and the glossary are still there beside the new export
  // and skills.
  expect(JSON.parse(await readFile(path, "utf8"))).toEqual({
    ...pkg,
    mine: 1,
    pelmor: { glossary: { a: "b" }, export: { main: { format: "mov" } }, skills: ["captions"] },
  })
})

test("a project folder that was moved away is not made again", async () => {
  const { id, dir } = await on.invoke<ProjectRecord>("project:create", "Moved")
  await rename(dir, join(on.home, "Moved"))
  await expect(on.invoke("project:skills-used", id, "captions")).rejects.toThrow("The folder of Moved is missing")
  // No choice is queued for the save dialog, so the answer is null; asking must not bring the
  // folder back either.
  expect(await on.invoke("project:save-frame", id, "", Uint8Array.of(1))).toBeNull()
  expect(existsSync(dir)).toBe(false)
})

test("a frame is saved where the person wants it", async () => {
  const wanted = join(on.home, "frame.png")
  dialogs.save.mockResolvedValueOnce(wanted)
  const png = Uint8Array.of(1, 2, 3)
  expect(await on.invoke("project:save-frame", film.id, "Film: main", png)).toBe(wanted)
  expect(await readFile(wanted)).toEqual(Buffer.from(png))
  // The colon in "Film: main" can't stand in a file name on every system, so a hyphen takes its
  // place in the suggested name.
  expect(dialogs.save).toHaveBeenCalledWith(
    expect.objectContaining({ title: "Save frame", path: join(film.dir, "exports", "Film- main-frame.png") }),
  )
  // The queued choice was used up above, so this dialog is cancelled and the answer is null.
  expect(await on.invoke("project:save-frame", film.id, "", png)).toBeNull()
})

test("calls come from the main frame of the app's own page, or not at all", async () => {
  const page = await on.app.workerContents()
  const caller = { page, isMainFrame: true, address: page.address }
  expect(on.app.trusted(caller)).toBe(true)
  expect(on.app.trusted({ ...caller, isMainFrame: false })).toBe(false)
  expect(on.app.trusted({ ...caller, address: "file:///tmp/index.html" })).toBe(false)
  // A copy with the same fields is refused, so the page is compared by identity and not by its
  // content.
  expect(on.app.trusted({ ...caller, page: { ...page } as typeof page })).toBe(false)
})

test("a quit leaves the registry, the editor's view and the probes on disk", async () => {
  const tone = await media.make("tone.wav", "-f", "lavfi", "-i", "sine=d=1")
  await on.invoke("media:probe", film.id, tone)
  await on.invoke("project:view-set", film.id, "index.tsx:box", { clipHeight: 80 })
  // Not awaited on purpose: the edit is still under way when the shutdown begins, which has to
  // finish it.
  void on.app.services.projects.edit(film.id, [{ kind: "set", source: "index.tsx:box", props: { fill: "tomato" } }])
  await on.app.shutdown()
  expect(readFileSync(join(film.dir, "index.tsx"), "utf8")).toContain("tomato")
  const kept = async (file: string) => JSON.parse(await readFile(join(on.home, "profile", file), "utf8"))
  expect(await kept("projects.json")).toMatchObject({
    projects: expect.arrayContaining([expect.objectContaining({ id: film.id })]),
  })
  expect(await kept(`view-state/${film.id}.json`)).toMatchObject({ "index.tsx:box": { clipHeight: 80 } })
  // The probes are kept under the path of the file.
  expect(Object.keys(await kept("probe-cache.json"))).toContain(tone)
})
