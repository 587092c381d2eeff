import { mkdir, mkdtemp, rm, rmdir, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { notice } from "../../shared/chat/transcript"
import { ChatFiles } from "./chat-files"

test("what comes after a line that a full disk has torn is kept", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-chats-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  const files = new ChatFiles(dir)
  const events = join(dir, "chat", "events.jsonl")
  await files.create("chat")

  await rm(events)
  await mkdir(events)
  await files.append("chat", notice("This one can't be written."))
  await rmdir(events)
  await writeFile(events, '{"type":"item.comp')

  const next = notice("There is room again.")
  await files.append("chat", next)
  expect((await files.readEvents("chat")).split("\n")).toEqual(['{"type":"item.comp', JSON.stringify(next), ""])
})
