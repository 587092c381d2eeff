// Twenty chats, as they are after a year: how long the app takes to know them, one takes to open, and all to be searched,
// as their messages grow from 250 to two thousand. The last two columns should grow in step with the messages.
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Attachments } from "../src/main/chats/attachments"
import { ChatStore } from "../src/main/chats/chat-store"
import { searchChats } from "../src/main/chats/search"
import type { ChatEvent } from "../src/shared/chat/event"
import { median } from "./figures/measure"

const CHATS = 20
const ROUNDS = 5

console.log("messages   start   open one   search all   (ms)")
for (const messages of [250, 500, 1000, 2000]) {
  const home = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
  const dir = join(home, "chats")
  for (let n = 0; n < CHATS; n++) await writeChat(dir, `chat-${n}`, messages)
  const startedMs = performance.now()
  const store = new ChatStore({ dir, attachments: new Attachments(home), tell: () => {} })
  await store.ready
  const startMs = performance.now() - startedMs
  const openMs = await timed(() => store.open("chat-7"))
  const searchMs = await timed(() => searchChats(store, { query: "the captions nowhere" }))
  const columns = [startMs, openMs, searchMs].map((ms, n) => ms.toFixed(1).padStart([8, 11, 13][n]!))
  console.log(`${String(messages).padStart(8)}${columns.join("")}`)
  await rm(home, { recursive: true })
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const startedMs = performance.now()
    await work()
    times.push(performance.now() - startedMs)
  }
  return median(times)
}

/** Half of the messages are the person's; each is answered with a tool call and some words. */
async function writeChat(dir: string, id: string, messages: number): Promise<void> {
  await mkdir(join(dir, id), { recursive: true })
  const record = { version: 2, id, title: id, harness: "claude", cwd: dir, createdAt: 1, updatedAt: 1, status: "idle" }
  await writeFile(join(dir, id, "meta.json"), JSON.stringify(record))
  const words = "Move the captions up a little and make the second title shorter. ".repeat(8)
  const events = Array.from({ length: messages / 2 }, (_, n): ChatEvent[] => [
    { type: "turn.started", turnId: `t${n}`, user: { id: `u${n}`, kind: "user", text: words, at: n } },
    {
      type: "item.completed",
      item: {
        ...{ id: `c${n}`, kind: "tool", name: "Edit", title: "Edit", status: "done", output: words },
        input: { file_path: "index.tsx", old_string: words, new_string: words },
      },
    },
    { type: "item.completed", item: { id: `a${n}`, kind: "assistant", text: words } },
    { type: "turn.completed", turnId: `t${n}`, status: "completed", at: n },
  ]).flat()
  await writeFile(join(dir, id, "events.jsonl"), events.map((event) => `${JSON.stringify(event)}\n`).join(""))
}
