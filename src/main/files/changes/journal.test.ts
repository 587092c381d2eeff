/*
 * Plays an app that ends in the middle of an edit, by giving `journaled` work that never finishes,
 * and then calls `finishJournal` as the next start would. The process itself goes on, so what the
 * journal module remembers in memory stays; it is kept by project, and each test has its own
 * folder. The results are judged by the texts left in the project.
 */
import { mkdtemp, readdir, readFile, rename, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { withoutHandles } from "../test-no-handles"
import { finishJournal, journaled, noteMoves, settleMoves } from "./journal"

let project: string
const at = (file: string) => join(project, file)

beforeEach(async () => {
  project = await mkdtemp(join(tmpdir(), "pelmor-journal-"))
})
afterEach(() => rm(project, { recursive: true }))

/** A title moves from one file to another, a third file goes, and the app ends after the first write. */
async function endHalfWay(): Promise<void> {
  for (const [file, text] of Object.entries({ a: "title", b: "", old: "note" })) await writeFile(at(file), text)
  const changes = [
    { path: at("a"), before: "title", text: "" },
    { path: at("b"), before: "", text: "title" },
    { path: at("old"), before: "note", text: null },
  ]
  // Resolves from inside the work, once the first write is done. The call to `journaled` itself
  // never settles, so its `finally`, which would clear the journal, doesn't run.
  const firstWrite = new Promise<void>((written) => {
    void journaled(project, changes, async () => {
      await writeFile(at("a"), "")
      written()
      await new Promise(() => {})
    })
  })
  await firstWrite
}

async function texts(): Promise<Record<string, string>> {
  // The folder of the journal is left out, as it can't be read as a text.
  const files = (await readdir(project)).filter((name) => name !== ".pelmor")
  return Object.fromEntries(await Promise.all(files.map(async (file) => [file, await readFile(at(file), "utf8")])))
}

test("an edit of several files that was cut off is finished by the next start", async () => {
  await endHalfWay()
  // Each file holds its text before or after: `a` is already empty, `b` is still empty and `old`
  // still has its note. So the edit goes forward.
  await finishJournal(project)
  expect(await texts()).toEqual({ a: "", b: "title" })
  // This is the text of `a` before the edit, so a journal that was still there would empty the
  // file again.
  await writeFile(at("a"), "title")
  await finishJournal(project)
  expect((await texts()).a).toBe("title")
})

test("one that can't be read at this start is finished by the next", async () => {
  await endHalfWay()
  // A journal that can't be read ends `finishJournal` before it clears anything, so the next call
  // still finds it.
  await withoutHandles(() => finishJournal(project))
  expect(await texts()).toEqual({ a: "", b: "", old: "note" })
  await finishJournal(project)
  expect(await texts()).toEqual({ a: "", b: "title" })
})

test("where a person has edited one of them since, the others are as they were before", async () => {
  await endHalfWay()
  // "theirs" is neither the empty text before nor "title", so the edit is taken back: `a` gets its
  // title again, and `b` is left alone because it doesn't hold "title".
  await writeFile(at("b"), "theirs")
  await finishJournal(project)
  expect(await texts()).toEqual({ a: "title", b: "theirs", old: "note" })
})

test.each([
  ["before its clips were told is taken back", async () => {}, { film: "old.mov", "old.mov": "" }],
  [
    "while its clips were told stays",
    async () => {
      // One change alone would get no journal, but the noted move counts too: 1 + 1 = 2. `film`
      // still holds its text before, so the next start writes "new.mov" and leaves the moved file.
      const told = new Promise<void>((written) => {
        void journaled(project, [{ path: at("film"), before: "old.mov", text: "new.mov" }], async () => {
          written()
          await new Promise(() => {})
        })
      })
      await told
    },
    { film: "new.mov", "new.mov": "" },
  ],
  ["and was settled stays", () => settleMoves(project), { film: "old.mov", "new.mov": "" }],
])("a file that was moved %s", async (_name, goOn, after) => {
  await writeFile(at("film"), "old.mov")
  await writeFile(at("old.mov"), "")
  // Noted before the rename, so that an end between the two is covered as well; a move is taken
  // back only if the new path is taken and the old one free.
  await noteMoves(project, [{ from: "old.mov", to: "new.mov" }])
  await rename(at("old.mov"), at("new.mov"))
  await goOn()
  await finishJournal(project)
  expect(await texts()).toEqual(after)
})

test("a journal that a received project brings writes nothing outside it, and one cut short does no harm", async () => {
  const outside = at("../pelmor-journal-outside")
  await journaled(project, [], async () => {})
  await endHalfWay()
  const journal = at(".pelmor/unfinished-edit.json")
  await writeFile(
    journal,
    JSON.stringify({ changes: [{ path: "../pelmor-journal-outside", before: null, text: "x" }] }),
  )
  await finishJournal(project)
  await expect(readFile(outside)).rejects.toThrow("ENOENT")
  // JSON that doesn't parse counts as no moves and no changes, so the journal is just removed. The
  // edit it described stays half made, as the texts below show.
  await writeFile(journal, '{"changes":[{"path":"a"')
  await finishJournal(project)
  expect(await texts()).toEqual({ a: "", b: "", old: "note" })
  expect(await readdir(at(".pelmor"))).toEqual([])
})
