/*
 * Puts /dev/full, where each write fails for lack of space, in place of a chat's events file, then
 * a torn real file, and follows the events from memory to disk.
 */
import { mkdtemp, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { notice } from "../../shared/chat/event"
import { fileTroubles } from "../files/app-state/trouble"
import { ChatFiles } from "./chat-files"

test("what a full disk doesn't take is told all the same, and written as soon as there is room", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-chats-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  const files = new ChatFiles(dir)
  const path = join(dir, "chat", "events.jsonl")
  await files.create("chat")

  await rm(path)
  await symlink("/dev/full", path)
  const [first, second, third] = ["One.", "Two.", "There is room again."].map((text) => notice(text))
  // Settles although the write fails: the line stays in memory, and a retry is set for five
  // seconds later.
  await files.append("chat", first!)
  await files.append("chat", second!)
  expect(fileTroubles()).toContainEqual({ path, why: "can't be saved: its disk is full" })

  await rm(path)
  // A crash has torn its last line.
  await writeFile(path, '{"type":"item.comp')
  // Reading ends the torn line before it adds the two unsaved events; the last "" follows their
  // final line break.
  const all = ['{"type":"item.comp', ...[first, second].map((event) => JSON.stringify(event)), ""]
  expect((await files.readEvents("chat")).split("\n")).toEqual(all)
  // Takes the two waiting events along, ahead of its own.
  await files.append("chat", third!)
  expect((await readFile(path, "utf8")).split("\n")).toEqual([...all.slice(0, -1), JSON.stringify(third), ""])
  expect(fileTroubles()).not.toContainEqual(expect.objectContaining({ path }))

  await rm(path)
  await symlink("/dev/full", path)
  await files.append("chat", first!)
  expect(fileTroubles()).toContainEqual(expect.objectContaining({ path }))
  // Drops the unsaved line too, so a retry still due finds nothing to write.
  await files.remove("chat")
  expect(fileTroubles()).not.toContainEqual(expect.objectContaining({ path }))
})
