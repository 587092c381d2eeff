// A whole chat with a real agent program against a scripted model: it edits a film, the person undoes and redoes that,
// edits by hand and undoes again. `node build.mjs` first, then `node bench/run.mjs chat claude` with the program on the
// PATH, or that of another one.
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { ChangesItem, HarnessId, Item } from "../src/shared/chat/transcript"
import { programs } from "./agents/programs"
import { type Step, script, scriptedModel } from "./agents/scripted-model"

const harness = (process.argv[3] ?? "claude") as HarnessId
const program = programs[harness]!
const home = await mkdtemp(join(tmpdir(), "pelmor-chat-"))
const model = await scriptedModel()
const free = createServer().listen(0, "127.0.0.1")
await new Promise((ready) => free.once("listening", ready))
const { port } = free.address() as { port: number }
free.close()
Object.assign(process.env, program.env?.(model.url), {
  HOME: home,
  PELMOR_MCP_PORT: `${port}`,
  PELMOR_AUTO_REVIEW: "0",
  PELMOR_NO_SHELL_PATH: "1",
})
for (const [path, text] of Object.entries(program.files?.(model.url) ?? {})) await write(join(home, path), text)

// The port is read when the app's modules load.
const { startHiddenApp } = await import("./hidden-app")
const { app, stop } = await startHiddenApp(home)
const { chats, projects } = app.services
await app.mcp.start()

const film = (title: string) => `export default () => (
  <stage id="stage">
    <scene id="main" width={640} height={360} fill="#123" active>
      <text id="title" x={40} y={40} text="${title}" end={2} />
    </scene>
  </stage>
)
`
const project = await projects.create("Film")
const index = join(project.dir, "index.tsx")
await writeFile(index, film("First"))
await projects.settle(project.id)
const chat = await chats.create({ harness, projectId: project.id, autoApprove: true })

let failed = 0
function expect(what: string, isTrue: boolean) {
  console.log(`${isTrue ? "ok  " : "FAIL"} ${what}`)
  if (!isTrue) failed++
}

async function turn(...steps: Step[]): Promise<Item[]> {
  const startedMs = performance.now()
  const before = (await chats.store.open(chat.id)).items.length
  await chats.turns.send(chat.id, { text: script(...steps) })
  await chats.store.get(chat.id).turn?.done
  const items = (await chats.store.open(chat.id)).items.slice(before)
  console.log(`\nturn of ${Math.round(performance.now() - startedMs)} ms`)
  for (const item of items)
    console.log("   ", item.kind, "text" in item ? item.text.slice(0, 300) : JSON.stringify(item).slice(0, 300))
  return items
}
const text = () => readFile(index, "utf8")
const changesIn = (items: Item[]) => items.find((item): item is ChangesItem => item.kind === "changes")
const refusal = (work: Promise<unknown>) =>
  work.then(
    () => "",
    ({ message }: Error) => message,
  )

const first = changesIn(await turn(program.read(index), program.write(index, film("By the agent")), "Done."))!
expect("the turn shows what it changed", first?.files[0]?.path === "index.tsx")
expect("the film is the agent's", (await text()).includes("By the agent"))
expect("it compiles", (await projects.compile(project.id)).ok)

await chats.checkpoints.apply(chat.id, first.id, "undo")
expect("undone", (await text()).includes("First"))
await chats.checkpoints.apply(chat.id, first.id, "redo")
expect("redone", (await text()).includes("By the agent"))

const hand = (await text()).replace("By the agent", "By hand")
await projects.writeText(project.id, "index.tsx", hand)
const conflict = await refusal(chats.checkpoints.apply(chat.id, first.id, "undo"))
expect(`an undo over a hand's edit is refused: ${conflict}`, conflict.startsWith("index.tsx changed after this turn."))
expect("the hand's edit stays", (await text()).includes("By hand"))

await turn("I see.")
const told = JSON.stringify(model.requests.at(-1))
expect(
  "the agent hears of the hand's edit",
  told.includes("By hand") && told.includes("the user changed these project files"),
)

const slow = chats.turns.send(chat.id, { text: script([{ wait: 60_000 }, "Late."]) })
await slow
await new Promise((later) => setTimeout(later, 1500))
const stopMs = performance.now()
expect("a turn is stopped", await chats.interrupt(chat.id))
console.log(`stopped in ${Math.round(performance.now() - stopMs)} ms`)

await stop()
model.close()
await rm(home, { recursive: true, force: true, maxRetries: 5 })
console.log(failed === 0 ? "\nall as it should be" : `\n${failed} failed`)
process.exit(failed === 0 ? 0 : 1)

async function write(path: string, text: string): Promise<void> {
  const { mkdir } = await import("node:fs/promises")
  await mkdir(join(path, ".."), { recursive: true })
  await writeFile(path, text)
}
