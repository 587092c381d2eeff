/*
 * Tests skills from the outside, through Skills, the mention functions and the page's handlers, on
 * real files in a temporary folder. Each test begins with two skills, the bundled editor and the
 * library's reels. Below root, .pelmor/skills holds the global skills, space/.pelmor/skills those
 * of the workspace and space/film/skills those of the project. As root is made anew each time, no
 * test sees what another left.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import type { Projects } from "../projects/projects"
import { skillHandlers } from "./handlers"
import { skillInstructions } from "./instructions"
import { mentionCandidates, mentionLine, resolveMentions } from "./resolve-mentions"
import { Skills } from "./skills"

let root: string
let skills: Skills
/**
 * Only a path at first; a test that needs the project's folder makes it.
 */
let film: string

/**
 * The least that passes as a skill: frontmatter with a name and a description, then a body. Tests
 * give it a wrong name to get a text that must be refused.
 */
const text = (name: string, body = "Do it.") => `---\nname: ${name}\ndescription: Use when asked.\n---\n\n${body}\n`

/**
 * Writes past Skills, as a person or another program would, and makes the folders on the way.
 * Paths are relative to root.
 */
async function put(path: string, content: string): Promise<void> {
  await mkdir(dirname(join(root, path)), { recursive: true })
  await writeFile(join(root, path), content)
}
const read = (path: string) => readFile(join(root, path), "utf8")

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), "pelmor-skills-"))
  film = join(root, "space", "film")
  // The workspace is space whatever project is asked for, so a change without a scope or project
  // has somewhere to go.
  skills = new Skills({ root: () => root, workspaceDir: () => join(root, "space"), bundled: join(root, "app") })
  await put("app/editor/SKILL.md", text("editor"))
  await put(".pelmor/library/reels/SKILL.md", text("reels"))
})
afterEach(() => rm(root, { recursive: true, force: true }))

test("the narrowest skill of a name counts, and names that are paths or half-made copies are no skills", async () => {
  await put(".pelmor/skills/reels/SKILL.md", text("reels"))
  await put("space/film/skills/reels/SKILL.md", text("reels"))
  // The folder's name is fine here, but the frontmatter holds a path. In the next one the folder
  // begins with a dot. Neither may be listed.
  await put("space/film/skills/bad/SKILL.md", text("../../.."))
  await put("space/film/skills/.reels-1.copy/SKILL.md", text("half-made"))
  const names = async (projectDir?: string) =>
    (await skills.catalog({ projectDir })).map(({ name, scope, shadows }) => [name, scope, shadows])
  // Three scopes have a reels. The project's counts, and shadows names only the next one, global,
  // not the library's behind it.
  expect(await names(film)).toEqual([
    ["reels", "project", "global"],
    ["editor", "builtin", undefined],
  ])
  expect((await names())[0]).toEqual(["reels", "global", "library"])
})

test("an agent that connects learns which skills there are, each on a line of its own", async () => {
  // Quotes in a description have to come out escaped, or the quoted fields of its line would run
  // together.
  await put(".pelmor/skills/cuts/SKILL.md", text("cuts").replace("asked.", 'asked "now".'))
  const [rules, , lead, ...rows] = (await skillInstructions(skills)).split("\n")
  expect(rules).toContain(`(${join(root, ".pelmor/library")})`)
  // The first 30 characters are enough to know the lead by. The rows go from the narrower scope to
  // the wider: global, library, builtin.
  expect([lead!.slice(0, 30), ...rows]).toEqual([
    "When a task matches a skill de",
    `- "cuts": "Use when asked \\"now\\"." - "${join(root, ".pelmor/skills/cuts/SKILL.md")}"`,
    `- "reels": "Use when asked." - "${join(root, ".pelmor/library/reels/SKILL.md")}"`,
    `- "editor": "Use when asked." - "${join(root, "app/editor/SKILL.md")}"`,
  ])
})

test("a batch lands whole or not at all", async () => {
  await skills.change([{ action: "create", name: "cuts", content: text("cuts", "Old.") }])
  expect(await read("space/.pelmor/skills/cuts/SKILL.md")).toContain("Old.")
  // A folder lies where the third operation wants a file. Planning doesn't look there, so the
  // batch fails only once it is being written.
  await mkdir(join(root, "space/.pelmor/skills/cuts/templates/taken"), { recursive: true })
  const batch = skills.change([
    { action: "rewrite", name: "cuts", content: text("cuts", "New.") },
    { action: "write_file", name: "cuts", filePath: "templates/a.md", fileContent: "a" },
    { action: "write_file", name: "cuts", filePath: "templates/taken", fileContent: "b" },
  ])
  await expect(batch).rejects.toThrow()
  // The rewrite has to be undone and templates/a.md taken away again.
  expect((await skills.read("cuts")).text).toContain("Old.")
  expect((await skills.read("cuts")).files).toEqual([])
})

test("a video is removed like any file, and comes back as it was when its batch fails", async () => {
  await skills.change([{ action: "create", name: "cuts", content: text("cuts") }])
  const { dir } = await skills.read("cuts")
  // These bytes aren't valid UTF-8, so a detour through a string would change them and the
  // comparisons below would fail.
  const video = Uint8Array.of(0, 0xff, 0xfe, 0x80)
  await mkdir(join(dir, "references/folder"), { recursive: true })
  await writeFile(join(dir, "references/look.mp4"), video)
  const removal = { action: "remove_file" as const, name: "cuts", filePath: "references/look.mp4" }
  // The second removal names a folder and fails, which has to bring the video back.
  await expect(skills.change([removal, { ...removal, filePath: "references/folder" }])).rejects.toThrow()
  expect(Uint8Array.from(await readFile(join(dir, "references/look.mp4")))).toEqual(video)
  await rm(join(dir, "references/folder"), { recursive: true })
  await skills.change([removal])
  // The references folder, empty after the removal, is gone too.
  expect(await readdir(dir)).toEqual(["SKILL.md"])
  const archive = join(root, "space/.pelmor/skills-archive")
  // Only the end of the path is compared, so the archive may name its own folders as it likes.
  const kept = (await readdir(archive, { recursive: true })).filter((path) => path.endsWith("references/look.mp4"))
  expect(Uint8Array.from(await readFile(join(archive, kept[0]!)))).toEqual(video)
})

test("what was made for a skill is made anew, and what somebody mended in it stays beside", async () => {
  await skills.change([{ action: "create", name: "cuts", content: text("cuts") }])
  const write = (notes: string) => skills.writeSupport("cuts", "references/look.mp4.md", notes)
  await write("First study")
  // Nobody touched the first study, so the second simply replaces it. The third finds a text that
  // was edited by hand and sets that aside under a numbered name before it writes its own.
  const path = await write("Second study")
  await writeFile(path, "My own notes")
  await write("Third study")
  expect((await readdir(dirname(path))).sort()).toEqual(["look.mp4 2.md", "look.mp4.md"])
  expect(await readFile(join(dirname(path), "look.mp4 2.md"), "utf8")).toBe("My own notes")
})

test("what changed meanwhile isn't overwritten, and a patch writes its text as it is", async () => {
  await skills.change([{ action: "create", name: "cuts", content: text("cuts") }])
  const rewrite = { action: "rewrite" as const, name: "cuts", content: text("cuts", "Mine.") }
  const expected = (seen: string) => ({ expect: new Map([["cuts/SKILL.md", seen]]) })
  // The text that the writer claims to have seen isn't the one on disk. The code is what lets a
  // caller tell this from other failures.
  await expect(skills.change([rewrite], expected("older"))).rejects.toMatchObject({ code: "conflict" })
  // As a replacement string, $& would stand for the match and $1 for a group; the patch has to put
  // them in as plain characters.
  await skills.change([{ action: "patch", name: "cuts", oldString: "Do it.", newString: "$& $1" }])
  expect((await skills.read("cuts")).text).toContain("\n$& $1\n")
  const earlier = text("cuts")
  // Two steps in one batch: the rewrite archives the patched text, and the delete then archives
  // the rewritten one.
  await skills.change([rewrite, { action: "delete", name: "cuts" }])
  // Each text that was replaced can be had back, and the skill.
  const archive = join(root, "space/.pelmor/skills-archive")
  const kept = (await readdir(archive, { recursive: true })).filter((path) => path.endsWith("SKILL.md"))
  const texts = await Promise.all(kept.map((path) => readFile(join(archive, path), "utf8")))
  // Three texts in all: the created, the patched and the rewritten one. They are compared as sets
  // because the order in the archive doesn't matter, and the replacer function keeps $& literal
  // here as well.
  expect(new Set(texts)).toEqual(new Set([earlier, earlier.replace("Do it.", () => "$& $1"), rewrite.content]))
})

test("what can't be changed is copied first, under its own or another name, and takes no private files along", async () => {
  const patch = { action: "patch" as const, name: "reels", oldString: "Do it.", newString: "Mine." }
  // So far reels exists only in the library, which isn't a writable scope.
  await expect(skills.change([patch])).rejects.toThrow("read-only and replaces it on update")
  await skills.copy("reels")
  // The same patch now finds the global copy, which is narrower than the library's, and the
  // original stays as it was.
  await skills.change([patch])
  expect([await read(".pelmor/skills/reels/SKILL.md"), await read(".pelmor/library/reels/SKILL.md")]).toMatchObject([
    expect.stringContaining("Mine."),
    expect.stringContaining("Do it."),
  ])
  await expect(skills.copy("reels")).rejects.toThrow("There is already a global skill reels")
  // The name is in quotes here, and the copy has to replace it all the same.
  await put("app/editor/SKILL.md", text("editor").replace("editor", '"editor"'))
  await skills.copy("editor", { as: "my-editor" })
  expect(await read(".pelmor/skills/my-editor/SKILL.md")).toMatch(/^name: my-editor$/m)

  await put("secret", "key")
  await put("space/film/skills/trap/SKILL.md", text("trap"))
  // A link out of the skill to a file elsewhere. The copy must leave it behind, or the secret's
  // content would land in the global skills.
  await symlink(join(root, "secret"), join(film, "skills/trap/notes"))
  await skills.copy("trap", { projectDir: film })
  expect(await readdir(join(root, ".pelmor/skills/trap"))).toEqual(["SKILL.md"])
})

test("a project whose skills folder leads elsewhere has no skills, and gets none", async () => {
  await put("private/notes/SKILL.md", text("notes"))
  await mkdir(film, { recursive: true })
  await symlink(join(root, "private"), join(film, "skills"))
  // Listing passes over a linked folder without an error, while the changes below are refused
  // aloud.
  expect((await skills.catalog({ projectDir: film })).map(({ name }) => name)).toEqual(["reels", "editor"])
  const create = { action: "create" as const, name: "cuts", content: text("cuts") }
  await expect(skills.change([create], { projectDir: film, scope: "project" })).rejects.toThrow("is a link to")
  const remove = { action: "delete" as const, name: "notes" }
  // No scope is given this time, and the link still stops it before anything in private is
  // touched.
  await expect(skills.change([remove], { projectDir: film })).rejects.toThrow("is a link to")
  expect(await readdir(join(root, "private"))).toEqual(["notes"])
})

test("a background review changes only what it made, where it made it", async () => {
  await put("space/film/skills/reels/SKILL.md", text("reels"))
  // The spreads below copy this object but share its one set, so what the first change adds to it
  // counts in the later ones.
  const review = { review: true, createdInReview: new Set<string>(), projectDir: film }
  await skills.change([{ action: "create", name: "reels", content: text("reels") }], { ...review, scope: "workspace" })
  const patch = { action: "patch" as const, name: "reels", oldString: "Do it.", newString: "Mine." }
  // Without a scope the patch meets the project's reels, which is narrower than the one the review
  // made in the workspace.
  await expect(skills.change([patch], review)).rejects.toThrow("only change skills it created")
  await skills.change([patch], { ...review, scope: "workspace" })
  expect(await read("space/film/skills/reels/SKILL.md")).toContain("Do it.")
  const refused = [
    { action: "create" as const, name: "other", content: text("other") },
    { ...patch, oldString: "none" },
  ]
  // The create is fine by itself, but the patch after it fails, so other must not be counted as
  // made by the review.
  await expect(skills.change(refused, { ...review, scope: "workspace" })).rejects.toThrow("oldString not found")
  expect(review.createdInReview.size).toBe(1)
})

test.each([
  [{ action: "write_file", name: "editor-x", filePath: "../escape.txt", fileContent: "" }, "No skill editor-x"],
  [{ action: "create", name: "Brand", content: "" }, "Skill names use lowercase letters"],
  [{ action: "create", name: "brand", content: "text" }, "must start with frontmatter"],
  [{ action: "create", name: "brand", content: text("other") }, 'frontmatter name "other" must equal'],
] as const)("%j is refused", async (operation, why) => {
  await expect(skills.change([operation])).rejects.toThrow(why)
})

test("a skill that can't be read is named with what to mend", async () => {
  const at = (name: string) => join(skills.folders().skillsDir, name, "SKILL.md")
  // Each of the first three breaks one rule: no frontmatter, a name with capitals and a space, no
  // description. The last begins with a byte order mark, which must not hide its frontmatter.
  const texts = {
    plain: "Cut fast.",
    nameless: text("Cut Fast"),
    vague: "---\nname: vague\n---\nCut.",
    good: `\ufeff${text("good")}`,
  }
  for (const [name, content] of Object.entries(texts)) {
    await mkdir(dirname(at(name)), { recursive: true })
    await writeFile(at(name), content)
  }
  const broken = await skills.broken()
  // Sorted by folder, which makes the entry at index 1 below the one for plain.
  expect(broken.map(({ folder }) => folder)).toEqual(["nameless", "plain", "vague"])
  expect(broken[1]?.problem).toContain("begin with a line ---")
  expect((await skills.catalog()).map(({ name }) => name)).toContain("good")
})

test("mentions stand for files of the workspace, and broken ones say why", async () => {
  await put("space/.pelmor/assets/logos/mark.png", "png")
  await put("space/.pelmor/assets/My Logo.png", "png")
  await put("space/notes/brand.md", "")
  const workspace = { id: "w", name: "Space", dir: join(root, "space") }
  const places = { root: () => root, workspace: () => workspace as never, skills }
  // The comma and the full stop right after a mention belong to the sentence, not to the path.
  const said =
    "#editor @workspace:logos/mark.png, @workspace:logos/old.png. @notes/brand.md @notes/../../../etc/passwd.md #nope"
  const lines = (await resolveMentions(places, "w", said)).map((mention) => mentionLine(mention).replaceAll(root, ""))
  expect(lines).toEqual([
    "#editor: /app/editor/SKILL.md (builtin skill)",
    "@workspace:logos/mark.png: /space/.pelmor/assets/logos/mark.png",
    "@workspace:logos/old.png: broken, no such file in the library. Tell the user rather than guess.",
    "@notes/brand.md: /space/notes/brand.md",
    "@notes/../../../etc/passwd.md: broken, no such file in the workspace folder. Tell the user rather than guess.",
    "#nope: broken, no skill has this name. Tell the user rather than guess.",
  ])
  const offered = (await mentionCandidates(places, "w")).map(({ insert }) => insert)
  // Skills come first, then assets, then texts. My Logo.png is missing because it wouldn't read
  // back as it was picked.
  expect(offered).toEqual(["reels", "editor", "workspace:logos/mark.png", "notes/brand.md"])
})

test("the page reads and saves a skill's files, and hears when somebody else wrote one meanwhile", async () => {
  const projects = { ids: () => ["film"], get: () => ({ dir: film }) } as unknown as Projects
  const calls = skillHandlers({ skills, projects, worker: {} as never, ytDlp: {} as never })
  const content = text("cuts", "Old.")
  await calls["skills:call"]({ operations: [{ action: "create", name: "cuts", content }] })
  expect(await calls["skills:file"]("film", "cuts", "SKILL.md")).toMatchObject({ text: content, readOnly: false })
  // Both writes name the same earlier text. It holds for the first, which replaces it, so the
  // second is out of date and gets a conflict as its answer instead of an error.
  await calls["skills:write"]("film", "cuts", "SKILL.md", text("cuts", "Mine."), content)
  expect(await calls["skills:write"]("film", "cuts", "SKILL.md", text("cuts", "Late."), content)).toEqual({
    conflict: expect.stringContaining("cuts"),
  })
  expect(await read("space/.pelmor/skills/cuts/SKILL.md")).toContain("Mine.")
  await expect(calls["skills:file"]("film", "cuts", "../../../secret")).rejects.toThrow("outside")
  await expect(calls["skills:call"]({ operations: [{ action: "patch", name: "cuts" }] })).rejects.toThrow("oldString")
})
