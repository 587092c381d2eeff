/*
 * Starts one app for the whole suite, makes one film project in it, and calls the agents' tools by
 * name, checking both what they answer and what lies on disk afterwards. The tests share that app
 * and run in order: the skill reels from the first is what the second expects to find in the
 * workspace, and the third leaves another workspace open. Context such as a chat's id or workspace
 * goes in with a single call, so one test can act as several chats.
 */
import { readdir, readFile, writeFile } from "node:fs/promises"
import { basename, join, resolve } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { Tool, ToolContext } from "../calls/tool"
import { startTestApp, type TestApp } from "../ipc/test-app"
import { testFolder } from "../media/test-media"
import type { ProjectRecord } from "../registry/registry"
import { openSkillExample } from "./open-skill-example"

// How a film's making becomes a skill, by the tools that agents have.

const FILM = `export default () => (
  <stage id="stage">
    <scene id="main" width={320} height={180} active>
      <text id="titlePop" x={20} y={20} fontSize={40} fill="white" end={3}>
        <animation type="slideUp" duration={0.6} />
        Hi
      </text>
    </scene>
  </stage>
)
`

const media = testFolder()
let on: TestApp
let film: ProjectRecord
let tools: readonly Tool[]

beforeAll(async () => {
  // Dialogs and system are empty objects, so a test that reached a method of theirs would throw.
  on = await startTestApp({ dialogs: {} as never, system: {} as never }, resolve("dist"))
  tools = await on.app.tools()
  film = await on.app.services.projects.create("Film")
  // The project's own index.tsx gives way to FILM, because add_motion below looks for the element
  // titlePop.
  await writeFile(join(film.dir, "index.tsx"), FILM)
})
afterAll(() => on.close())

// biome-ignore lint/suspicious/noExplicitAny: each tool answers in its own form
const call = (name: string, args: Record<string, unknown>, context: Partial<ToolContext> = {}): Promise<any> =>
  tools
    .find((tool) => tool.name === name)!
    .run(args, { signal: new AbortController().signal, progress() {}, mcpUrl: "", ...context })

const open = (slug: string) => openSkillExample(on.app.services, "reels", slug)
/**
 * No scope is passed, so a skill created this way lands in the workspace, as the second test
 * expects.
 */
const change = (...operations: object[]) => call("skill", { projectId: film.id, operations })

test("a skill gets a reference that is studied, an element's motion and the whole film", async () => {
  const content = "---\nname: reels\ndescription: Use when cutting reels.\n---\n\nCut fast.\n"
  // Two seconds of red and one of green make a video of 3 s with a single cut, at 2 s. The frame's
  // name and the numbers in the notes below follow from this.
  const cuts = "color=red:s=160x284:r=25:d=2[a];color=green:s=160x284:r=25:d=1[b];[a][b]concat=n=2"
  const video = await media.make("My Reel (final).mp4", "-filter_complex", cuts, "-f", "lavfi", "-i", "sine=d=3")
  // One call carries a change of text and four file operations. The create runs first, and each
  // later operation finds what those before it left, so the study has a reference to measure.
  const { changes, added } = await change(
    { action: "create", name: "reels", content },
    { action: "add_reference", name: "reels", source: video },
    { action: "study_reference", name: "reels" },
    { action: "add_motion", name: "reels", element: "titlePop" },
    { action: "add_example", name: "reels", as: "First Film" },
  )
  expect(changes).toEqual([
    "created reels",
    "added a reference to reels",
    "studied 1 reference of reels",
    "added motion to reels",
    "added the example first-film to reels",
  ])
  // Only file operations put something in added. The create has no entry, so index 3 is the
  // example: reference, study, motion, example.
  expect(added[3].note).toContain("no preview")
  const { dir, files } = await call("skill", { action: "read", name: "reels" })
  const paths: string[] = files.map(({ path }: { path: string }) => path)
  // Names are made plain on the way in: "My Reel (final).mp4" becomes my-reel-final.mp4, titlePop
  // becomes title-pop and "First Film" becomes first-film. Other files may lie beside these.
  expect(paths).toEqual(
    expect.arrayContaining([
      "examples/first-film/index.tsx",
      "motion/title-pop.jsx",
      "motion/title-pop.png",
      "references/my-reel-final.mp4.frames/01-cut-2.0s.png",
      "references/my-reel-final.mp4.frames/overview.png",
    ]),
  )
  const notes = await readFile(join(dir, "references/my-reel-final.mp4.md"), "utf8")
  // One cut in 3 s is 20 a minute. The shots last 2 s and 1 s, and of such a pair the median is
  // expected to be the longer.
  expect(notes).toMatch(/Cuts: 1 \(20 a minute\)\n- Shots: median 2 s, shortest 1 s, longest 2 s/)
  expect(notes).toMatch(/Loudness: -\d+\.\d LUFS/)
  // The 0.6 s is the duration of the animation in FILM. The s flag lets the pattern run across
  // line breaks up to the element itself.
  expect(await readFile(join(dir, "motion/title-pop.jsx"), "utf8")).toMatch(/slideUp in: 0s to 0.6s .*<text x=\{20\}/s)

  // The second open starts only when the first is done, so it finds the folder's name taken and
  // gets a number.
  const copies = [await open("first-film"), await open("first-film")]
  expect(copies.map(({ dir }) => basename(dir))).toEqual(["Film (example)", "Film (example 2)"])
  // Two refusals that must stay apart: a slug with path parts is no name at all, while a
  // well-formed one is looked up and reported as absent.
  await expect(open("../../x")).rejects.toThrow('"../../x" is not an example name.')
  await expect(open("second")).rejects.toThrow("reels has no example second.")

  // The slug equals what "First Film" became above, so the clash is found on the plain name.
  await expect(change({ action: "add_example", name: "reels", as: "first-film" })).rejects.toThrow("already has")
  await expect(change({ action: "add_motion", name: "reels", element: "nothing" })).rejects.toThrow("nothing")
})

test("whoever opens a project hears of the skills that it uses, has and lacks", async () => {
  const own = "---\nname: own\ndescription: Use here.\n---\n\nText.\n"
  await call("skill", {
    projectId: film.id,
    scope: "project",
    operations: [{ action: "create", name: "own", content: own }],
  })
  const pkg = join(film.dir, "package.json")
  const settings = { skills: ["reels", "gone"] }
  // The other fields of package.json are read and written back. Of the two skills named, reels
  // exists and gone doesn't, which fills missing below.
  await writeFile(pkg, JSON.stringify({ ...JSON.parse(await readFile(pkg, "utf8")), pelmor: settings }))
  const { skills } = await call("open", { dir: film.dir })
  // An array here must match in length too, so exactly these two skills are listed.
  expect(skills.list).toMatchObject([
    { name: "reels", scope: "workspace", use: true },
    { name: "own", scope: "project" },
  ])
  expect(skills.note).toContain("perhaps from somebody else")
  expect(skills.missing).toEqual(["gone"])
  expect((await call("context", { projectId: film.id })).skills).toEqual(skills)
})

test("what a chat's agent learns stays in the chat's workspace, whichever is open by then", async () => {
  const { chats, workspaces } = on.app.services
  const home = workspaces.of(film.id)!
  const { id } = await chats.create({ harness: "claude", projectId: film.id })
  // From here the open workspace is not the chat's, so a tool that looked at the open one would
  // fail the checks below.
  await workspaces.open((await workspaces.create("Other")).id)
  const context = { workspace: chats.workspaceOf(id) }
  await call("memory", { target: "memory", action: "add", content: "Exports go to ~/Films" }, context)
  expect(await call("memory", {}, context)).toMatchObject({ memory: ["Exports go to ~/Films"], workspace: home.name })
  // Without a context the same tool answers for the open workspace, where nothing was remembered.
  expect(await call("memory", {})).toMatchObject({ memory: [], workspace: "Other" })
  const content = "---\nname: calm\ndescription: Use for calm films.\n---\n\nCut slowly.\n"
  // With no projectId, the workspace in the context decides where the new skill goes.
  await call("skill", { operations: [{ action: "create", name: "calm", content }] }, context)
  expect((await call("skill", { action: "read", name: "calm" }, context)).dir).toContain(home.dir)
  expect((await call("workspace", { action: "set_identity", content: "Calm films" }, context)).id).toBe(home.id)
})

test("an agent writes over nothing of a workspace that it has not read", async () => {
  const { workspaces } = on.app.services
  const { id, dir } = await workspaces.create("Channel")
  const own = { action: "get", workspace: id }
  const set = (content: string, chatId: string) =>
    call("workspace", { action: "set_identity", workspace: id, content }, { chatId })
  await call("workspace", own, { chatId: "one" })
  await set("Birds", "one")
  // This change goes past the tool, so chat one doesn't know of it although it wrote the text
  // before.
  await workspaces.setIdentity(id, "Birds\n\nNever use red.")
  // The refusal carries the present text, and that counts as reading it: the same chat's next
  // write goes through without another get.
  await expect(set("Calm birds", "one")).rejects.toThrow(/have not read.*Birds\n\nNever use red/s)
  // What was read is kept for each chat, so what chat one has seen doesn't help chat two.
  await expect(set("Other birds", "two")).rejects.toThrow("have not read")
  await set("Calm birds\n\nNever use red.", "one")
  expect(await readFile(join(dir, ".pelmor/workspace.md"), "utf8")).toBe("Calm birds\n\nNever use red.\n")

  const labels = (...names: string[]) =>
    call(
      "workspace",
      { action: "set_labels", workspace: id, labels: names.map((name) => ({ name })) },
      { chatId: "one" },
    )
  await labels("shorts")
  await workspaces.addLabel(id, "sponsored")
  // The list replaces the labels, and this one would drop sponsored, which the chat hasn't seen.
  // The refusal names it, and the next call, which includes it, is accepted.
  await expect(labels("shorts", "vlog")).rejects.toThrow("sponsored")
  expect((await labels("shorts", "sponsored", "vlog")).labels).toHaveLength(3)
})

test("a fault is reported once", async () => {
  const report = { title: "It fell", category: "bug", initiatedBy: "agent", signature: "capture failed" }
  const { id, duplicate, path } = await call("feedback", report)
  expect([id.length, duplicate]).toEqual([12, false])
  // An equal report gives back the first one's id and path, and the folder still holds a single
  // file.
  expect(await call("feedback", report)).toEqual({ id, duplicate: true, path })
  expect(JSON.parse(await readFile(path, "utf8"))).toMatchObject({ id, title: "It fell", version: "1.2.3" })
  expect(await readdir(join(path, ".."))).toEqual([basename(path)])
  // The report is initiated by the agent, and files may go only with one that the user asked for.
  await expect(call("feedback", { ...report, files: ["/a"] })).rejects.toThrow("Only a report the user asked for")
})
