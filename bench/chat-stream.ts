// Frames drawn while a film plays beside a chat of 500 turns, alone and with a reply of 200 tokens a second coming in, in
// turns: the best round of each counts. `node bench/run.mjs chat-stream`, on the built app.
import { join } from "node:path"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import type { ChatEvent } from "../src/shared/chat/event"
import { makeFilm, play } from "./playing/film"

const TURNS = 500
const TOKENS_PER_SECOND = 200
const SECONDS = 4
const ROUNDS = 2

// The app says a lot about each build.
const print = console.log
console.log = console.warn = () => {}

const editor = await startTestEditor()
const film = await makeFilm(editor)
const { id: projectId } = await editor.projects.open(film)
const { store } = editor.chats
const { id } = await editor.chats.create({ harness: "claude", projectId })
await store.files.append(id, ...Array.from({ length: TURNS }, (_, turn) => eventsOf(turn)).flat())

const page = await editor.open(projectId)
await page.setViewport({ width: 1440, height: 900 })
await page.waitForSelector("[aria-label=Messages] article")
const [alone, streaming]: [number[], number[]] = [[], []]
for (let round = 0; round < ROUNDS; round++) {
  alone.push(await play(page, SECONDS))
  const stop = stream(`reply-${round}`)
  streaming.push(await play(page, SECONDS))
  stop()
}
const [most, left] = [Math.max(...alone), Math.max(...streaming)]
print(`${most.toFixed(1)} frames/s drawn while playing, ${left.toFixed(1)} with a reply coming in`)
await editor.close()
process.exit()

/** A turn as agents make them: words, calls, more words. */
function eventsOf(turn: number): ChatEvent[] {
  const call = (name: string, n: number): ChatEvent => ({
    type: "item.completed",
    item: {
      ...{ id: `tool-${turn}-${n}`, kind: "tool", name, title: name, status: "done" },
      ...{ input: { file_path: join(film, "index.tsx"), new_string: "<text />" }, output: "ok\n".repeat(20) },
    },
  })
  const text = `Turn **${turn}** has changed \`index.tsx\`:\n\n- the title\n- the cut\n\n\`\`\`tsx\n<text id="a" />\n\`\`\``
  return [
    { type: "turn.started", turnId: `${turn}`, user: { id: `user-${turn}`, kind: "user", text: `Message ${turn}` } },
    ...[call("Read", 1), call("Read", 2), call("Grep", 3), call("Edit", 4)],
    { type: "item.completed", item: { id: `text-${turn}`, kind: "assistant", text } },
    { type: "turn.completed", turnId: `${turn}`, status: "completed" },
  ]
}

/** Sends a reply token by token, as an agent program's driver does. */
function stream(item: string): () => void {
  const chat = store.get(id)
  store.emit(chat, { type: "item.started", item: { id: item, kind: "assistant", text: "" } })
  const startedMs = performance.now()
  let sent = 0
  const sending = setInterval(() => {
    const due = ((performance.now() - startedMs) / 1000) * TOKENS_PER_SECOND
    for (; sent < due; sent++) {
      store.emit(chat, { type: "item.delta", itemId: item, text: sent % 60 === 59 ? "word.\n\n" : "word " })
    }
  }, 1000 / TOKENS_PER_SECOND)
  return () => clearInterval(sending)
}
