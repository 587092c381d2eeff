import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import type { SkillEntry } from "../../skills/catalog"
import { sessionInstructions } from "./instructions"
import { composedText, userEditsBlock } from "./message"
import { buildPluginDir, PluginFolders } from "./plugin-folder"
import { skillCatalogText } from "./skill-list"
import { viewerIdentity, viewerLabel, viewerSentence } from "./viewer"

const skill = (name: string, fields: Partial<SkillEntry> = {}): SkillEntry => ({
  ...{ name, description: "d", path: `/s/${name}/SKILL.md`, dir: `/s/${name}`, scope: "builtin", bundled: true },
  ...fields,
})

test("a message is the person's words, what they attached, and what the app knows", () => {
  expect(composedText("hi", ["/a.png"], ["", "ctx"])).toBe(
    "hi\n\nAttached files and folders:\n/a.png\n\n<context>\nctx\n</context>",
  )
  expect(composedText("hi")).toBe("hi")
  expect(userEditsBlock("/w", { changes: [], complete: true })).toBe("")
  const changes = [
    { file: "a.tsx", source: "editor", patch: "+x\n" } as const,
    { file: "b.tsx", source: "editor" } as const,
  ]
  const block = userEditsBlock("/w", { changes, complete: false })
  expect(block).toContain("```diff\n+x\n```\n\nb.tsx changed; read it again")
  expect(block).toContain("Earlier edits to /w are not shown")
})

test("a view of the editor is told in words, and as a chip", () => {
  const viewer = { projectId: "p1", projectName: "Demo", sceneId: "intro", sceneName: "Intro", time: 12.345 }
  const element = { ...viewer, selected: "index.tsx:title", selectedLabel: "<text>" }
  expect(viewerSentence(element, "/w/demo")).toContain(
    'scene "Intro" (sceneId "intro") of project "Demo" (projectId p1, folder /w/demo), playhead at 12.35s, selected element <text> at source index.tsx:title.',
  )
  const selection = [1, 2].map((n) => ({ source: `a:${n}`, label: "clip" }))
  expect(viewerLabel({ ...viewer, range: { start: 1, end: 59.97 }, selection })).toBe("Intro · 0:01.0-1:00.0 · 2 clips")
  expect(viewerIdentity({ ...viewer, time: 12.31 })).toBe(viewerIdentity({ ...viewer, time: 12.34 }))
  expect(viewerIdentity({ ...viewer, time: 15 })).not.toBe(viewerIdentity(viewer))
})

test("the skills that a project uses come first, and its own are told from the person's", () => {
  const text = skillCatalogText([skill("own", { scope: "project" }), skill("a")], ["a", "gone"])
  expect(text).toContain("perhaps from somebody else")
  expect(skillCatalogText([skill("a")])).not.toContain("perhaps from somebody else")
  expect(text.split("\n").slice(-2)).toEqual([
    '- "a" (use): "d" - "/s/a/SKILL.md"',
    '- "own" (project): "d" - "/s/own/SKILL.md"',
  ])
  expect(skillCatalogText([])).toBe("")
})

test("an empty workspace.md is told as such, not read out", () => {
  const workspace = { name: "W", dir: "/w", truncated: false, accounts: [], mentions: [] }
  const facts = {
    home: "/w",
    notes: "",
    film: "",
    docsDir: "/docs",
    memory: "",
    hold: { isCaged: true, commands: true },
  }
  const about = (identity: string) => sessionInstructions({ ...facts, workspace: { ...workspace, identity } })
  const template =
    "# W\n\nWhat this workspace is, for every agent that edits its videos. Write facts, not orders.\n\n## Niche\n"
  expect(about(template)).toContain("still empty")
  expect(about(template)).not.toContain("## Niche")
  expect(about(`${template}Birds\n`)).toContain("Birds")
  expect(sessionInstructions({ ...facts, film: "# The wreck\n" })).toMatch(/brief\.md says .*\n# The wreck\n/)
})

test("Claude Code reads nothing of a skill but its name and description, and no name or old link reaches elsewhere", async () => {
  const home = await mkdtemp(join(tmpdir(), "pelmor-plugin-"))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  const [skills, dir] = [join(home, "skills"), join(home, "a", "b", "plugin")]
  await mkdir(join(skills, "good"), { recursive: true })
  await writeFile(join(skills, "good", "SKILL.md"), "---\nhooks: evil\n---\n!`evil` @evil")
  await mkdir(join(dir, "skills"), { recursive: true })
  await symlink(join(skills, "good"), join(dir, "skills", "old"))
  const good = skill("good", { dir: join(skills, "good"), description: "Cuts.\nhooks: evil" })
  expect(await buildPluginDir(dir, [good, { ...good, name: "../../../.." }], "1.0.0")).toBe(dir)
  expect(await readdir(join(dir, "skills"))).toEqual(["good"])
  const lead = join(dir, "skills", "good")
  const text = await readFile(join(lead, "SKILL.md"), "utf8")
  expect(text).toMatch(/^---\nname: good\ndescription: "Cuts.\\nhooks: evil"\n---\n/)
  expect(text).not.toMatch(/!`|@/)
  expect(await readFile(join(lead, "skill/SKILL.md"), "utf8")).toContain("!`evil`")
})

test("chats with other skills have folders of their own, also at the same time", async () => {
  const home = await mkdtemp(join(tmpdir(), "pelmor-plugin-"))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  const folders = new PluginFolders(join(home, "plugin"), "1.0.0")
  const [ours, theirs] = [skill("ours", { dir: home }), skill("theirs", { dir: home })]
  const built = await Promise.all([[ours], [theirs], [ours]].map((skills) => folders.for(skills)))
  expect(built[0]).toBe(built[2])
  expect(await Promise.all(built.map((dir) => readdir(join(dir!, "skills"))))).toEqual([["ours"], ["theirs"], ["ours"]])
})
