/*
 * Checks the skills panel at two levels. The first tests call plain functions with small made-up
 * inputs: sorting files, naming, wording, library cards and search. The last two drive the whole
 * panel through Puppeteer, in one page that beforeAll opens and afterAll closes. They share that
 * page, so their order counts: the second starts from the list, where the first has left the
 * panel.
 */
import { createHash } from "node:crypto"
import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { buffer } from "node:stream/consumers"
import { gzipSync } from "node:zlib"
import type { Page } from "puppeteer-core"
import { pack } from "tar-stream"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { serveModels } from "../../../../main/models/test-server"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"
import { cardAction, filterLibrary } from "./library/cards"
import { nameProblem, newSkillText, skillName } from "./list/new-skill"
import { groups, type SkillRow } from "./scopes"
import { saveRequest, studyRequest } from "./skill/agent-requests"
import { sortFiles } from "./skill/skill-files"
import { blurb, exampleTitle, size } from "./texts"

test("files are sorted into what people look for", () => {
  const frames = "references/hook.mp4.frames"
  // Holds near misses beside the plain cases: notes.txt is no medium, and title-popper.png begins
  // like title-pop but isn't a frame of it.
  const paths = [
    ...["references/hook.mp4", "references/hook.mp4.md", `${frames}/overview.png`, `${frames}/01-cut-1.0s.png`],
    ...["references/still.png", "references/notes.txt"],
    ...["motion/title-pop.jsx", "motion/title-pop.png", "motion/title-pop-2.png", "motion/title-popper.png"],
    ...["examples/a/index.tsx", "examples/a/preview.jpg"],
  ]
  const { references, motion, examples, other, bytes } = sortFiles(paths.map((path) => ({ path, bytes: 10 })))
  // toMatchObject looks only at the fields named here, so path and bytes may be left out.
  expect(references).toMatchObject([
    {
      kind: "video",
      notes: "references/hook.mp4.md",
      overview: `${frames}/overview.png`,
      strips: [`${frames}/01-cut-1.0s.png`],
    },
    { kind: "image", notes: undefined, strips: [] },
  ])
  expect(motion).toEqual([
    { path: "motion/title-pop.jsx", name: "title-pop", frames: ["motion/title-pop.png", "motion/title-pop-2.png"] },
  ])
  expect(examples).toEqual([
    {
      slug: "a",
      files: ["examples/a/index.tsx", "examples/a/preview.jpg"],
      bytes: 20,
      poster: "examples/a/preview.jpg",
    },
  ])
  // The near misses must turn up here, since a file that no group takes would otherwise vanish
  // from the page.
  expect(other.map(({ path }) => path)).toEqual(["references/notes.txt", "motion/title-popper.png"])
  // Twelve files of 10 bytes each; the total counts those in groups as well as the rest.
  expect(bytes).toBe(120)
})

test("a skill has a name that it can be found by, and a text from the start", () => {
  // Accents are dropped from letters, other signs become single hyphens or fall away at the ends,
  // and a name of signs alone comes out empty.
  expect(["  Client Reels! v2 ", "Café Ñ", "!"].map(skillName)).toEqual(["client-reels-v2", "cafe-n", ""])
  // One name for each answer, in the same order; "reels" is refused only because it is in the list
  // of taken names.
  expect(["", "a b", "pelmor-mine", "reels", "new"].map((name) => nameProblem(name, ["reels"]))).toEqual([
    "Give the skill a name.",
    "Use letters, digits and hyphens.",
    "Names starting with pelmor- belong to the app.",
    "There is already a skill called reels.",
    undefined,
  ])
  // The third line of the text is the description, after the opening dashes and the name.
  const described = (purpose: string) => newSkillText("reels", purpose).split("\n")[2]
  // The purpose is fitted into one sentence: a line break becomes a space, "Use when" and the full
  // stop are not doubled, and a blank purpose falls back to the skill's name.
  expect(["making fast\n reels.", "Use when cutting reels", " "].map(described)).toEqual([
    "description: Use when making fast reels.",
    "description: Use when cutting reels.",
    "description: Use when making videos in the reels style.",
  ])
})

test("what the panel says", () => {
  // Only the scope is filled in, as grouping needs no more; the cast hides the missing fields from
  // the type checker.
  const row = (scope: SkillRow["scope"]) => ({ scope }) as SkillRow
  const titles = groups([row("builtin"), row("project"), row("library")], " Tech Channel ")
  // Empty groups keep their place with 0 rows, and the workspace's name is trimmed. Three rows go
  // in but the counts add up to 2, because the builtin one is in none of these groups.
  expect(titles.map(({ title, rows }) => [title, rows.length])).toEqual([
    ["This Project", 1],
    ["Tech Channel", 0],
    ["Shared", 0],
    ["Library", 1],
  ])
  // A megabyte value has one decimal below 10 MB and none from there on, hence "2.5 MB" beside "20
  // MB"; gigabytes keep theirs, even in "3.0 GB".
  expect([512, 2048, 2.5 * 1024 ** 2, 20 * 1024 ** 2, 3 * 1024 ** 3].map(size)).toEqual([
    ...["512 B", "2 KB", "2.5 MB", "20 MB", "3.0 GB"],
  ])
  expect([blurb("Use when making reels."), blurb("Making reels."), exampleTitle("ui-tips-for-tv")]).toEqual([
    ...["Making reels.", "Making reels.", "UI Tips For TV"],
  ])
  expect(studyRequest("reels", "workspace")).toContain(
    "skill of this workspace.\n\n1. Read its SKILL.md with the skill tool (pass",
  )
  expect(studyRequest("reels", "global")).not.toContain("this project's id")
  expect(saveRequest("global")).toContain("all my workspaces (scope global)")
})

/**
 * An entry that can be installed and isn't yet; the cases below each change only what they are
 * about.
 */
const entry = { version: "2.0.0", compatible: true, update: false }

// The cases show what wins: a running install shows its percent, and an update that needs a newer
// app gives a hint but no action.
test.each([
  [{ ...entry, installing: 40 }, { label: "40%" }],
  [
    { ...entry, compatible: false, update: true, installed: "1.0.0", minAppVersion: "9.0.0" },
    { label: "Installed", hint: "Needs Pelmor 9.0.0 or newer. Update Pelmor first." },
  ],
  [
    { ...entry, update: true, installed: "1.0.0" },
    { label: "Update", action: "update", hint: "Update 1.0.0 to 2.0.0" },
  ],
  [{ ...entry, installed: "2.0.0" }, { label: "Installed" }],
  [entry, { label: "Install", action: "install" }],
])("%j offers %j", (skill, action) => expect(cardAction(skill)).toEqual(action))

test("a search finds skills by all of its words", () => {
  const skill = { title: "Fast Reels", name: "reels", description: "", author: "Ana", tags: ["vertical"] }
  // Words may match in different fields and by their beginning: "ANA" is the author and "vert"
  // starts a tag. "slow" is found nowhere, so "ana slow" fails, while an empty query keeps
  // everything.
  expect(["", " ANA  vert", "ana slow"].map((query) => filterLibrary([skill], query).length)).toEqual([1, 1, 0])
})

let view: OpenView
let page: Page

// Starting the view may take up to 120,000 ms, far beyond the usual limit for a hook.
beforeAll(async () => {
  view = await openView("skills")
  page = view.page
}, 120_000)
// The view is undefined if opening it failed, and closing must not throw on top of that.
afterAll(() => view?.close())

/**
 * These find elements by accessible name and role, so renaming a label in the panel breaks the
 * tests here.
 */
const button = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`)
const box = (name: string) => page.locator(`::-p-aria([name="${name}"][role="checkbox"])`)
const shows = (text: string) => page.waitForSelector(`::-p-text(${text})`)
const projects = () => join(process.env.HOME!, "Pelmor")

test("a person writes a skill, has the project follow it, and shares it", async () => {
  await button("New Skill").click()
  await page.locator('input[aria-label="Name"]').fill("Client Reels")
  await shows("Saved as client-reels")
  await page.locator("textarea").fill("cutting reels for this client")
  await page.keyboard.press("Enter")
  await box("Use in This Project").click()
  await button("More Skill Actions").click()
  await page.locator("::-p-text(Applies To)").click()
  await page.locator("::-p-text(Shared)").click()
  await shows("Every workspace")
  // Exactly one folder may be here: the skill has moved to the shared place under its cleaned
  // name.
  expect(await readdir(join(projects(), ".pelmor/skills"))).toEqual(["client-reels"])
  await button("Back to Skills").click()
  await shows("Cutting reels for this client.")
  // Moving copies the skill and then deletes the first one, and the project must still follow it
  // by name afterwards.
  expect(await page.$eval("input[type=checkbox]", ({ checked }) => checked)).toBe(true)
})

test("a skill of the library is installed, and copied to be changed", async () => {
  // Builds a small library in memory: a tar archive with one skill, and an index that describes
  // it.
  const archive = pack()
  archive.entry(
    { name: "vlog/SKILL.md" },
    "---\nname: vlog\ndescription: Use when cutting vlogs.\n---\n\nWide shots first.\n",
  )
  // Ends the archive; without it buffer() below would wait for more data and never finish.
  archive.finalize()
  const bytes = gzipSync(await buffer(archive))
  // Taken over the zipped bytes, as is the size, because those are what the server hands out.
  const sha256 = createHash("sha256").update(bytes).digest("hex")
  const facts = { name: "vlog", title: "Travel Vlog", description: "Use when cutting vlogs.", version: "1.0.0" }
  const skills = [{ ...facts, url: "vlog.tar.gz", size: bytes.length, sha256 }]
  const server = await serveModels({ "vlog.tar.gz": bytes, "index.json": Buffer.from(JSON.stringify({ skills })) })
  vi.stubEnv("PELMOR_SKILLS_URL", `${server.address}/index.json`)

  await button("Skill Library").click()
  await button("Install").click()
  await shows("Travel Vlog is installed.")
  await button("Travel Vlog").click()
  await button("Show in Skills").click()
  await shows("Installed from the library")
  await button("Copy to My Skills").click()
  await shows("Every workspace")
  // Reads the copy on disk, to see that the archive's text has come through installing and
  // copying.
  expect(await readFile(join(projects(), ".pelmor/skills/vlog/SKILL.md"), "utf8")).toContain("Wide shots first.")
})
