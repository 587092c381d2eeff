// Frames drawn while a film plays beside a chat of 500 turns, alone and with a reply of 200 tokens a second coming in, in
// turns: the best round of each counts. `node bench/run.mjs chat-stream`, on the built app.
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { makeSampleFilm } from "../src/renderer/test-view/sample-film"
import type { ChatEvent } from "../src/shared/chat/transcript"

const TURNS = 500
const TOKENS_PER_SECOND = 200
const SECONDS = 4
const ROUNDS = 2

// The app says a lot about each build.
const print = console.log
console.log = console.warn = () => {}

const editor = await startTestEditor()
const film = join(editor.home, "Film")
await makeSampleFilm(film)
await writeFile(
  join(film, "index.tsx"),
  `export default () => (
    <stage>
      <scene id="main" name="Main" width={1280} height={720} fps={25} active>
        <video src="shore.mp4" width={1280} height={720} />
        <text x={80} y={560} fontSize={64} color="white" end={10}>The long shore</text>
      </scene>
    </stage>
  )`,
)
const { id: projectId } = await editor.projects.open(film)
const { store } = editor.chats
const { id } = await editor.chats.create({ harness: "claude", projectId })
await store.files.append(id, ...Array.from({ length: TURNS }, (_, turn) => eventsOf(turn)).flat())

const page = await editor.open(projectId)
await page.setViewport({ width: 1440, height: 900 })
await page.waitForSelector("[aria-label=Messages] article")
const [alone, streaming]: [number[], number[]] = [[], []]
for (let round = 0; round < ROUNDS; round++) {
  alone.push(await play(page))
  const stop = stream(`reply-${round}`)
  streaming.push(await play(page))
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

/** How many frames of the film came to the screen each second. */
function play(page: Page): Promise<number> {
  return page.evaluate(async (seconds) => {
    const project = __pelmorEditor.project()!
    project.setTime(0)
    project.play()
    const drawn = new Set<number>()
    const end = performance.now() + 1000 * seconds
    while (performance.now() < end) {
      await new Promise(requestAnimationFrame)
      drawn.add(Math.floor(project.time() * project.fps()))
    }
    project.pause()
    return drawn.size / seconds
  }, SECONDS)
}
