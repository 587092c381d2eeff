/*
 * Makes `replaceFiles` fail on real files and looks at what is left. First a write in the middle
 * fails and the earlier ones are put back; then putting back fails too, and the next edit of the
 * same project has to repair it through the journal.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { takeHandles } from "../test-no-handles"
import { replaceFiles } from "./replace-files"

test.each([
  ["one can't be written", "blocked", /EISDIR/],
  ["one holds something else by now", "edited", /^edited is another one$/],
])("all files are as they were when %s", async (_name, last, why) => {
  const project = await mkdtemp(join(tmpdir(), "pelmor-files-"))
  const at = (path: string) => join(project, path)
  await writeFile(at("old"), "old text")
  await writeFile(at("edited"), "theirs")
  await mkdir(at("blocked"))
  // The first two land, the third fails and the fourth is never reached. "blocked" is a folder, so
  // the system refuses the write; "edited" doesn't hold "was", so the error comes from `changed`.
  const writes = [
    { path: at("old"), text: "new text", before: "old text" },
    { path: at("fresh"), text: "fresh text", before: null },
    { path: at(last), text: "lost", before: "was" },
    { path: at("never"), text: "never", before: null },
  ]
  const heard: unknown[] = []
  const nameOf = (path: string) => path.slice(project.length + 1)
  const changed = (path: string) => new Error(`${nameOf(path)} is another one`)
  const failed = replaceFiles(project, writes, changed, (path, text) => heard.push([nameOf(path), text]))
  await expect(failed).rejects.toThrow(why)
  expect(await readFile(at("old"), "utf8")).toBe("old text")
  expect(await readFile(at("edited"), "utf8")).toBe("theirs")
  // "fresh" is gone again. The folder of the journal stays, though the journal in it was cleared.
  expect((await readdir(project)).sort()).toEqual([".pelmor", "blocked", "edited", "old"])
  // A watcher has to know each of these texts as the app's own.
  expect(heard).toEqual([
    ["old", "new text"],
    ["fresh", "fresh text"],
    [last, "lost"],
    [last, "was"],
    ["fresh", null],
    ["old", "old text"],
  ])
  await rm(project, { recursive: true })
})

test("what a disk takes back only in part is whole again with the next edit", async () => {
  const project = await mkdtemp(join(tmpdir(), "pelmor-files-"))
  const at = (path: string) => join(project, path)
  const texts = () => Promise.all(["a", "b"].map((path) => readFile(at(path), "utf8")))
  for (const path of ["a", "b"]) await writeFile(at(path), "old")
  const changes = ["a", "b"].map((path) => ({ path: at(path), before: "old", text: "new" }))
  let free = () => {}
  // The handles go just before `b` is written, so that write fails and so does putting `a` back.
  const failed = replaceFiles(project, changes, Error, (path, text) => {
    if (path === at("b") && text === "new") free = takeHandles()
  })
  // The handles are given back before the texts are read. What arrives is the first error, not the
  // `HalfMade` around it.
  await expect(failed.finally(() => free())).rejects.toThrow("EMFILE")
  expect(await texts()).toEqual(["new", "old"])
  // A single new file needs no journal, but a project marked as half made is finished before that
  // is decided.
  await replaceFiles(project, [{ path: at("c"), before: null, text: "more" }], Error)
  // Both old or both new will do: it depends on whether the journal could still be cut down to
  // what was left to put back.
  expect(new Set(await texts()).size).toBe(1)
  await rm(project, { recursive: true })
})
