import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { NewChat, SendMessage } from "../../shared/chat/chat"
import { Projects } from "../projects/projects"
import { Workspaces } from "../workspaces/workspaces"
import { researchHandlers } from "./handlers"
import { Research } from "./research"
import { checkSubmission } from "./submission"

let home: string
let workspaces: Workspaces
let projects: Projects
let research: Research
let calls: ReturnType<typeof researchHandlers>
let workspace: string
let dir: string
let now: number

/** The chats, as far as research goes by them. */
const known = new Map<string, { purpose?: string; workspace?: string; turnStartedAt?: number }>()
const addItem = vi.fn()
const send = vi.fn(async (_chat: string, _message: SendMessage) => {})
const create = vi.fn(async ({ purpose, workspace }: NewChat) => {
  const id = `c${known.size + 1}`
  known.set(id, { purpose, workspace })
  return { id }
})

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-research-"))
  vi.stubEnv("HOME", home)
  vi.clearAllMocks()
  known.clear()
  workspaces = new Workspaces(home)
  projects = new Projects({ workspaces, docsDir: "/docs", jsxTypesDir: "/types", trash: async () => {} })
  await projects.load()
  workspace = workspaces.current()!.id
  dir = workspaces.current()!.dir
  const purposeOf = (id: string) => {
    const chat = known.get(id)
    return chat ? { ...chat, harness: "claude", label: "Claude Code" } : null
  }
  now = Date.UTC(2026, 10, 10, 9, 12)
  const chats = { purposeOf, addItem, create, turns: { send } }
  research = new Research({ workspaces, projects, chats, mentions: async () => [], now: () => now })
  calls = researchHandlers({ workspaces, projects, research, chats })
  known.set("research", { purpose: "research", workspace, turnStartedAt: now - 360_000 })
})
afterEach(async () => {
  vi.unstubAllEnvs()
  projects.closeAll()
  await rm(home, { recursive: true, maxRetries: 5 })
})

const topic = (title: string, more: object = {}) => ({
  ...{ title, hook: "It deleted my repo.", angle: "We try to stop it", format: "short", length: "30-45 s" },
  ...{ why: "You test tools", demand: "Many ask", competition: "Few show it", score: 8, scoreReason: "Timely" },
  evidence: [
    {
      ...{ source: "reddit", url: "https://www.reddit.com/r/a/comments/1", title: "Hooks [saved] my repo" },
      ...{ upvotes: 1520, comments: 341, date: "2026-11-08", views: null },
    },
  ],
  ...more,
})
const long = { format: "long", length: "8-10 min", altFormat: { kind: "short", length: "45 s", note: "Only the fix" } }
const submission = (...topics: object[]) => ({ summary: " People fear agents. ", topics, extra: 1 })
const runOf = async () => (await calls["research:state"]()).runs[0]!.id

test("topics that are handed in stand in the workspace, without those that the person doesn't want", async () => {
  await projects.create("Cursor vs Claude Code")
  const heard = vi.fn()
  research.on("changed", heard)
  const given = submission(topic("Topic one"), topic("cursor VS claude code!"), topic("Topic two"), topic("topic one?"))
  const answer = await research.submit("research", given)
  expect(answer).toMatchObject({
    saved: 2,
    dropped: [
      '"cursor VS claude code!" (the workspace already has a project of that name)',
      '"topic one?" (it repeats another topic)',
    ],
  })
  const id = "2026-11-10T09-06-00Z"
  expect(heard).toHaveBeenCalledWith(workspace, id)
  expect(addItem).toHaveBeenCalledWith("research", expect.objectContaining({ kind: "topics", count: 2, runId: id }))
  const file = await readFile(join(dir, ".pelmor/research", `${id}.json`), "utf8")
  expect(file).toMatch(/^\{\n {2}"version": 1[\s\S]*"id": "2026-11-10T09-06-00Z"\n\}\n$/)
  expect(JSON.parse(file)).toMatchObject({ durationMs: 360_000, summary: "People fear agents.", label: "Claude Code" })
  expect(JSON.parse(file).topics[0].evidence[0]).not.toHaveProperty("views")

  await calls["research:topic"](workspace, id, "t1", "dismiss")
  await expect(research.submit("research", submission(topic("Topic ONE")))).rejects.toThrow(
    'Every topic repeated something to avoid: "Topic ONE" (the user dismissed it). Submit new topics instead.',
  )
  await research.submit("research", submission(topic("Topic three")))
  const { runs, identityEmpty } = await calls["research:state"]()
  expect(runs).toMatchObject([
    { id: `${id}-2`, topics: 1, chatId: "research" },
    { id, topics: 1 },
  ])
  expect(identityEmpty).toBe(true)
  for (const chat of [undefined, "gone", "plain"]) {
    known.set("plain", {})
    await expect(research.submit(chat, given)).rejects.toMatchObject({ code: "unsupported" })
  }
})

test("what is wrong with a submission is named by its place, and nothing is kept of it", async () => {
  const evidence = [{ source: "tv", url: "ftp://x", title: "T" }]
  const bad = {
    summary: "",
    topics: [{ ...topic("T", { score: 11, evidence, altFormat: { kind: "reel" } }), hook: "" }],
  }
  const refused = await research.submit("research", bad).catch((error) => error)
  expect(refused).toMatchObject({ code: "invalid-input" })
  const places = ["summary", "hook", "altFormat.kind", "score", "evidence[0].source", "evidence[0].url"]
  const named = refused.message.split("\n").map((line: string) => line.split(": ")[0]?.replace("topics[0].", ""))
  expect(named).toEqual(expect.arrayContaining(places))
  expect(refused.message).toContain("evidence[0].url: must be an http(s) link")
  expect(checkSubmission("topics")).toMatchObject({ message: expect.stringContaining("\nthe submission: ") })
  expect((await calls["research:state"]()).runs).toEqual([])
  expect(addItem).not.toHaveBeenCalled()
})

test("a topic becomes a project once, with its brief in it", async () => {
  await research.submit("research", submission(topic("Why agents delete repos", long)))
  const run = await runOf()
  const setup = { name: " My own name ", width: 1080, height: 1920, fps: 60, parent: join(home, "films") }
  const both = await Promise.all([1, 2].map(() => calls["research:start-project"](workspace, run, "t1", setup)))
  expect(both.map(({ existed }) => existed)).toEqual([false, true])
  const project = projects.get(both[0]!.projectId)
  expect(project).toMatchObject({ name: "My own name", dir: join(home, "films", "My own name") })
  expect(await projects.plan(project.id)).toEqual({ stage: "researched" })
  const brief = await readFile(join(project.dir, "brief.md"), "utf8")
  expect(brief).toContain(`# Why agents delete repos

From Pelmor topic research for My workspace, ${new Date().toISOString().slice(0, 10)}. Stage: Researched.

- Made as: Short, 45 s. Only the fix (the user picked this over the recommended Long video; make this one)
- Format: Long video, 8-10 min
- Also works as: Short, 45 s. Only the fix
- Score: 8/10. Timely
`)
  expect(brief).toMatch(/- Reddit: \[Hooks saved my repo\]\(\S+\) \(1\.5k upvotes, 341 comments, 2026-11-08\)\n$/)
  const dismissed = await calls["research:topic"](workspace, run, "t1", "dismiss")
  expect(dismissed).toMatchObject({ state: "started", projectId: project.id })
})

test("a title in another script makes a folder that every disk takes", async () => {
  await research.submit("research", submission(topic("ध".repeat(140))))
  const { projectId } = await calls["research:start-project"](workspace, await runOf(), "t1")
  expect(Buffer.byteLength(projects.get(projectId).dir.split("/").at(-1)!)).toBeLessThan(255)
})

test("files that somebody else wrote are read as far as they make sense, and never from elsewhere", async () => {
  await research.submit("research", submission(topic("Kept")))
  const id = await runOf()
  const folder = join(dir, ".pelmor/research")
  await writeFile(join(home, "secret.json"), '{"topics":[]}')
  await symlink(join(home, "secret.json"), join(folder, "2026-01-01T00-00-00Z.json"))
  await writeFile(join(folder, "notes.json"), '{"topics":[]}')
  await writeFile(join(folder, "2026-01-02T00-00-00Z.json"), "{ half")
  const odd = { topics: [null, { id: "t1", title: "By hand", state: "saved" }], mine: 1 }
  await writeFile(join(folder, "2026-01-03T00-00-00Z.json"), JSON.stringify(odd))
  const { runs } = await calls["research:state"]()
  expect(runs.map((run) => run.id)).toEqual([id, "2026-01-03T00-00-00Z"])
  expect(await calls["research:saved"](workspace)).toMatchObject([{ topic: { title: "By hand", evidence: [] } }])
  await calls["research:topic"](workspace, "2026-01-03T00-00-00Z", "t1", "unsave")
  expect(JSON.parse(await readFile(join(folder, "2026-01-03T00-00-00Z.json"), "utf8"))).toEqual({
    ...{ topics: [null, { id: "t1", title: "By hand" }], mine: 1 },
  })
  expect(await calls["research:run"](workspace, "../../../secret")).toBeNull()
  await expect(calls["research:topic"](workspace, "../x", "t1", "save")).rejects.toThrow("is not a research run id")
  await expect(calls["research:topic"](workspace, id, "t9", "save")).rejects.toMatchObject({ code: "not-found" })
  await expect(calls["research:topic"](workspace, id, "t1", "explode" as "save")).rejects.toThrow("not a topic action")
})

test("a task goes to the chat of this workspace, with a brief that follows the research method", async () => {
  expect(await calls["research:task"](workspace, { chatId: "research" })).toEqual({ chatId: "research" })
  const [, { text, brief }] = send.mock.lastCall!
  expect([text, brief?.label]).toEqual(["Find video topics for My workspace", "Research brief"])
  expect(brief?.text).toContain("do not research blind")
  expect(brief?.text).toContain("Reddit limits requests hard")
  expect(brief?.text).not.toMatch(/—|undefined|\[object/)

  const { text: method } = await calls["research:method"](workspace)
  await calls["research:save-method"](workspace, method.replace("[x] Reddit", "[ ] Reddit"))
  await workspaces.setIdentity(workspace, "# Chef\n\n## Niche\nWeeknight vegetarian cooking for students.")
  known.set("other", { purpose: "research", workspace: "elsewhere" })
  const options = { kind: "research", chatId: "other", harness: "codex", model: "m1" } as const
  expect(await calls["research:task"](workspace, options)).not.toEqual({ chatId: "other" })
  expect(create).toHaveBeenCalledWith({
    harness: "codex",
    model: "m1",
    autoApprove: false,
    purpose: "research",
    workspace,
  })
  const next = send.mock.lastCall![1].brief!.text
  expect(next).toContain("Switched off in research.md, do not use: Reddit.")
  expect(next).not.toContain("Reddit limits requests hard")
  expect(next).toContain("Understand the creator")

  await calls["research:task"](workspace, { kind: "setup" })
  expect(send.mock.lastCall![1]).toMatchObject({ text: "Set up My workspace with me", brief: { task: "setup" } })
})

test("a save never takes what an agent wrote meanwhile", async () => {
  const { text, path } = await calls["research:method"](workspace)
  await writeFile(path, "## Number of topics\n5\n")
  expect(await calls["research:save-method"](workspace, "mine", text)).toEqual({
    conflict: "research.md changed on disk since it was opened here.",
  })
  expect((await calls["research:method"](workspace)).method.topicCount).toBe(5)
  expect(await calls["research:save-method"](workspace, "mine\n\n\n")).toMatchObject({ text: "mine\n" })
  await expect(calls["research:save-method"](workspace, "  ")).rejects.toThrow("Use Reset to Default to start again.")
  expect(await calls["research:reset-method"](workspace)).toMatchObject({ text })
  // Both texts can be had back.
  const earlier = ["research 2.md", "research 3.md"].map((name) => readFile(join(dirname(path), name), "utf8"))
  expect(await Promise.all(earlier)).toEqual(["## Number of topics\n5\n", "mine\n"])
  await rm(join(dir, ".pelmor"), { recursive: true })
  await mkdir(join(dir, ".pelmor"))
  expect((await calls["research:method"](workspace)).text).toBe(text)
})
