// Ends the whole app by force at many moments of a turn with a real agent program, starts it again, and looks: the chat
// reads as it was, its turn has an end, the film compiles, and every turn can be undone. Run it as `chat`.
import { spawnSync } from "node:child_process"
import { readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { ChangesItem, HarnessId } from "../src/shared/chat/transcript"
import { expect, finish, lineOf, newHome, startChatApp } from "./agents/chat-app"
import { script } from "./agents/scripted-model"

/**
 * Each number is a delay before the kill and gets a fresh home folder, so no run sees what another
 * one left.
 */
const MOMENTS_MS = [50, 250, 500, 900, 1400, 2000, 3000, 4500]

/**
 * The same program plays three parts: without an act it is the parent, which starts itself again
 * with "fall" and then with "look", passing on the harness, the home and the moment.
 */
const [harness = "claude", act, home, moment] = process.argv.slice(3)
const film = (title: string) => `export default () => (
  <stage id="stage">
    <scene id="main" width={640} height={360} fill="#123" active>
      <text id="title" x={40} y={40} fill="#fff" end={2}>${title}</text>
    </scene>
  </stage>
)
`

if (act === "fall") await fall(home!, Number(moment))
else if (act === "look") await look(home!)
else {
  for (const ms of MOMENTS_MS) {
    const home = await newHome()
    const again = (act: string) => {
      const args = ["bench/run.mjs", "chat-crash", harness, act, home, `${ms}`]
      // Calling spawnSync makes the order sure: "look" starts only once the "fall" process is
      // dead. A separate process is needed because the kill ends whoever calls it.
      return spawnSync(process.execPath, args, { encoding: "utf8", stdio: ["ignore", "pipe", "inherit"] })
    }
    const fallen = again("fall")
    const looked = again("look")
    const shown = looked.stdout.split("\n").filter((line) => /^(ok|FAIL| {4})/.test(line))
    console.log(`\nended ${ms} ms after the message (${fallen.signal})\n${shown.join("\n")}`)
    // The signal proves that the timer ended the first process; one that failed earlier would have
    // exited with a code and no signal.
    expect("all of that", fallen.signal === "SIGKILL" && looked.status === 0)
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  }
  finish()
}

async function fall(home: string, ms: number): Promise<void> {
  process.env.PELMOR_AUTO_REVIEW = "0"
  const { chats, chat, project, program, projects, turn } = await startChatApp(harness as HarnessId, undefined, home)
  const index = join(project.dir, "index.tsx")
  // "First" stands before any turn, so undoing every turn has to lead back to it.
  await writeFile(index, film("First"))
  await projects.settle(project.id)
  await turn(script(program.read(index), program.write(index, film("Second")), "Done."))
  const steps = ["Third", "Fourth", "Fifth"].map((title) => [{ wait: 300 }, program.write(index, film(title))])
  // The three waits of 300 put at least 900 ms between the message and the last write, so the
  // early moments strike before or between writes.
  await chats.turns.send(chat.id, { text: script(program.read(index), ...steps, "Done.") })
  // SIGKILL can't be caught, so no handler, cleanup or stop runs.
  setTimeout(() => process.kill(process.pid, "SIGKILL"), ms)
}

async function look(home: string): Promise<void> {
  const { chats, chat, project, projects, items, stop } = await startChatApp(harness as HarnessId, undefined, home)
  const text = () => readFile(join(project.dir, "index.tsx"), "utf8")
  const all = await items()
  for (const item of all.slice(-4)) console.log(`    ${lineOf(item).slice(0, 160)}`)
  const { lastTurn } = await chats.store.transcript(chats.store.get(chat.id))
  expect("the chat is there", all.filter(({ kind }) => kind === "user").length >= 1)
  expect("its turn has an end", lastTurn?.status !== undefined && chats.store.get(chat.id).meta.status === "idle")
  expect("the film compiles", (await projects.compile(project.id)).ok)
  const changes = all.filter((item): item is ChangesItem => item.kind === "changes")
  // Newest first: an undo is refused where the file has changed since its turn, so the later turn
  // must give way before the earlier one.
  for (const { id } of changes.toReversed()) await chats.checkpoints.apply(chat.id, id, "undo")
  expect(`${changes.length} turns are undone`, (await text()).includes("First"))
  await stop()
  finish()
}
