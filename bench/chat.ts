// A whole chat with a real agent program and a scripted model: it edits a film; the person undoes and redoes that, edits
// by hand and undoes again. `node build.mjs` first, then `node bench/run.mjs chat claude`.
import { appendFile, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { ChangesItem, HarnessId, Item } from "../src/shared/chat/transcript"
import { expect, finish, startChatApp } from "./agents/chat-app"
import { script } from "./agents/scripted-model"

// Set before the app starts, so that no review adds turns or model requests to those counted on
// here.
process.env.PELMOR_AUTO_REVIEW = "0"
const on = await startChatApp((process.argv[3] ?? "claude") as HarnessId)
const { chats, projects, program, project, chat, model, turn } = on

const film = (title: string) => `export default () => (
  <stage id="stage">
    <scene id="main" width={640} height={360} fill="#123" active>
      <text id="title" x={40} y={40} fill="#fff" end={2}>${title}</text>
    </scene>
  </stage>
)
`
const index = join(project.dir, "index.tsx")
await writeFile(index, film("First"))
const NOTE = "Titles are never red"
await appendFile(join(project.dir, "AGENTS.md"), `${NOTE}\n`)
await projects.settle(project.id)
const text = () => readFile(index, "utf8")
const changesIn = (items: Item[]) => items.find((item): item is ChangesItem => item.kind === "changes")
/**
 * Turns a rejection into its message. Work that succeeds gives an empty string, which fails the
 * check on how the refusal begins.
 */
const refusalOf = async (work: Promise<unknown>) => {
  try {
    await work
    return ""
  } catch (error) {
    return (error as Error).message
  }
}

const steps = [program.read(index), program.write(index, film("By the agent")), "Done."]
const first = changesIn(await turn(script(...steps)))!
// Looks at what the model was really sent, not at the file, so it shows that the program passed
// the note on.
expect("the agent knows the folder's AGENTS.md", JSON.stringify(model.requests).includes(NOTE))
expect("the turn shows what it changed", first?.files[0]?.path === "index.tsx")
expect("the film is the agent's", (await text()).includes("By the agent"))
expect("it compiles", (await projects.compile(project.id)).ok)

const look = { projectId: project.id, id: "main", times: [0] }
/**
 * The same capture twice, first with an output folder and then without one. The listing afterwards
 * must name one png for each.
 */
const pictures = [{ ...look, output: "/tmp/shots" }, look].map((input) => program.pelmor("capture", input))
const shots = program.run("ls /tmp/shots /tmp/pelmor-capture-* > shots.txt")
await turn(script(...pictures, shots, "Seen."))
const seen = (await readFile(join(project.dir, "shots.txt"), "utf8")).match(/png/g) ?? []
expect("the agent finds Pelmor's pictures, where it wants them and where it doesn't say", seen.length === 2)

await chats.checkpoints.apply(chat.id, first.id, "undo")
expect("undone", (await text()).includes("First"))
await chats.checkpoints.apply(chat.id, first.id, "redo")
expect("redone", (await text()).includes("By the agent"))

// The file now differs from what the turn left, which is the condition for the refusal below. The
// text is replaced through the app's own projects, as an edit by hand.
await projects.writeText(project.id, "index.tsx", (await text()).replace("By the agent", "By hand"))
const refusal = await refusalOf(chats.checkpoints.apply(chat.id, first.id, "undo"))
expect(`an undo over a hand's edit is refused: ${refusal}`, refusal.startsWith("index.tsx changed after this turn."))
expect("the hand's edit stays", (await text()).includes("By hand"))

await turn(script("I see."))
/**
 * Only the last request is searched, since "By hand" must reach the model with the turn that
 * follows the edit.
 */
const told = JSON.stringify(model.requests.at(-1))
expect("the agent hears of it", told.includes("By hand") && told.includes("the user changed these project files"))

// Sent without waiting for its end, unlike the turns above: the model holds back its answer for a
// minute, and the turn must still be running when it is interrupted.
await chats.turns.send(chat.id, { text: script([{ wait: 60_000 }, "Late."]) })
// Time for the agent program to start on the message before it is stopped.
await sleep(1500)
const askedMs = performance.now()
expect("a turn is stopped", await chats.interrupt(chat.id))
console.log(`stopped in ${Math.round(performance.now() - askedMs)} ms`)

await on.stop()
finish()
