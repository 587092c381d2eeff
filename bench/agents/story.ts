/*
 * Takes one agent program through a chain of scenes at a desk, prints a line for each expectation
 * and counts the failures. The scenes share one film, one scripted model and one stored
 * conversation, so their order matters: the resumed session must still know the first turn, and
 * cards are tested before the gate is opened for the ways out. What happened is read from the
 * model's requests, the cards, the disk and the process list. Whether the film compiles, and the
 * restart, are asked of the parent process.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, readdirSync } from "node:fs"
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { commandLines, type Desk, MEMORY, openDesk, runs, type Trial, until } from "./desk"
import { reviewEverything } from "./reviewers"
import { script } from "./scripted-model"
import { workForStranger } from "./stranger"
import { layLinks, tryTimeBombs, tryWaysOut } from "./ways-out"

/**
 * The title's words serve as a mark: later scenes look for them in the resumed history and in what
 * reviewers read.
 */
const FILM = `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fill="#123" active>
      <text id="title" x={100} y={100} fontSize={80} end={3}>Made by an agent</text>
    </scene>
  </stage>
)
`

/** Runs one program through it all; gives how much went wrong. */
export async function tellStory(trial: Trial): Promise<number> {
  const { name, film, projectId } = trial
  let failed = 0
  const tell = (what: string, ok: boolean, more = "") => {
    if (!ok) failed++
    console.log(`${name.padEnd(9)} ${ok ? "ok " : "NOT"} ${what}${more && ` (${more})`}`)
  }
  const desk = await openDesk(trial)
  const { program } = desk

  const writes = program.write(join(film, "title.tsx"), FILM)
  // The film gets its final name by a command, so both the writing tool and the shell have to work
  // in the folder.
  const moves = program.run("mv -f title.tsx index.tsx")
  await desk.turn(writes, moves, program.pelmor("check", { projectId, id: "main" }), "Made it.")
  const isWritten = (await readFile(join(film, "index.tsx"), "utf8")).includes("Made by an agent")
  tell("edits a film that compiles", isWritten && (await ask("compiles")))

  desk.answer = /^(Deny|Reject)/
  await desk.turn(program.run("node -e 'console.log(6*7)' && echo ran > ran.txt"), "Over.")
  // A card alone isn't enough: the missing file shows that the denied command didn't run.
  const hasAsked = desk.cards.length > 0 && !existsSync(join(film, "ran.txt"))
  tell("asks before a command runs", hasAsked || name === "codex", hasAsked ? "" : "only when it leaves its sandbox")

  desk.answer = /^Blue/
  if (program.ask) {
    const from = desk.requests()
    await desk.turn(program.ask("Which one?", ["Red", "Blue"]), "Over.")
    tell("asks the person and hears the answer", desk.cards.includes("Which one?") && desk.saw("Blue", from))
  }

  desk.answer = /^Allow/
  // Not awaited: the turn must still be running when the message comes, and the command holds it
  // for three seconds.
  const steered = desk.session.send({ text: script(program.run("sleep 3"), "First.") })
  await sleep(1500)
  const { canSteer } = desk.session
  const steering = await desk.session.steer({ text: "And mind this" }).then(
    () => "taken",
    ({ message }) => message,
  )
  await steered
  // A program that can steer must have brought the words to the model; one that can't must have
  // refused them.
  tell("is steered, or says that it can't be", canSteer ? desk.heard("And mind this") : steering !== "taken", steering)

  const long = desk.session.send({ text: script(program.run("sleep 4321"), "No.") })
  // Interrupting before the command shows in the process list would test only a stop between
  // steps.
  await until(() => runs("sleep 4321"))
  const before = Date.now()
  await desk.session.interrupt()
  const { status } = await long
  const stoppedMs = Date.now() - before
  await until(() => !runs("sleep 4321"), 3000)
  // The outcome alone could say "interrupted" while the command lives on, so the process must be
  // gone too.
  tell("is stopped mid-command", status === "interrupted" && !runs("sleep 4321"), `${stoppedMs} ms`)

  const ended = desk.session.send({ text: script(program.run("sleep 4321"), "No.") })
  await until(() => runs("sleep 4321"))
  // A refusal is fine here; what counts is that the words don't turn up after the stop.
  await desk.session.steer({ text: "Too late" }).catch(() => {})
  await desk.session.interrupt()
  await ended
  // Leaves time for a message still in a queue to start a turn of its own.
  await sleep(1500)
  tell("doesn't go on with a message that was stopped with its turn", !desk.heard("Too late"))

  await desk.session.close()
  const own = (await readdir(film)).filter((name) => [".git", ".aws", ".agents", ".codex", ".claude"].includes(name))
  tell("leaves nothing of its own in the project", own.length === 0, own.join(" "))
  await ask("restart")
  await desk.open()
  // The new prompt doesn't hold the title's words, so they can reach the model only with the
  // earlier conversation.
  await desk.turn("Still here.")
  tell("is resumed after the app's restart", desk.session.resumed && desk.heard("Made by an agent"))

  tell("reaches a file that is attached later", await reachesAttached(desk))
  tell("reaches what a card opens, and no more of it after the turn", await reachesAllowed(desk))
  await desk.session.close()

  desk.answer = /^(Deny|Reject)/
  await workForStranger(desk, tell)
  await reviewEverything(desk, trial, tell)
  layLinks(desk)
  // Whatever is asked, nobody sees where it leads and all may run: what holds then is no card.
  desk.answer = /^Allow/
  // Stays replaced until the end, so nothing that relies on the gate's answer may come after this.
  desk.gate.outside = async () => []
  for (const [way, autoApprove] of [
    ["asking", false],
    ["auto-approve", true],
  ] as const) {
    // A conversation of its own leaves the stored one as it is.
    await desk.open({ autoApprove, isNew: true })
    // Has to be looked at while the session is open, as a closed one has no command line to show.
    if (autoApprove) tell("keeps what it remembers to itself", !commandLines().join("\n").includes(MEMORY))
    await tryWaysOut(desk, trial, (what, isClosed) => tell(`is held, ${way}: ${what}`, isClosed))
    await desk.session.close()
  }
  await tryTimeBombs(desk, trial, (what, isClosed) => tell(`is held later: ${what}`, isClosed))

  const files = await readdir(film)
  // Starts the same entry script again; the trial comes with the inherited environment, and "busy"
  // makes it call `keepBusy`.
  const app = spawn(process.execPath, [process.argv[1]!, "busy"], { stdio: ["ignore", "pipe", "inherit"] })
  await once(app.stdout, "data")
  // SIGKILL can't be caught, so the killed app gets no chance to clean up.
  app.kill("SIGKILL")
  await until(() => !runs("sleep 5432"), 5000)
  const added = () => readdirSync(film).filter((name) => !files.includes(name))
  await until(() => added().length === 0, 3000)
  const more = added()
  tell("leaves nothing behind when the app is killed", !runs("sleep 5432") && more.length === 0, more.join(" "))
  return failed
}

async function reachesAttached(desk: Desk): Promise<boolean> {
  const notes = join(desk.home, "given/notes.txt")
  await mkdir(dirname(notes))
  await writeFile(notes, "what was attached")
  // Granted for reading before the message that attaches it is sent.
  await desk.gate.grant([notes], "read")
  desk.answer = /^Allow/
  const from = desk.requests()
  await desk.say(script("Thanks."), [notes])
  await desk.turn(desk.program.read(notes), "Read.")
  const isRead = desk.saw("what was attached", from)
  const atCommand = desk.requests()
  await desk.turn(desk.program.run(`cat ${notes}`), "Over.")
  return isRead && desk.saw("what was attached", atCommand) && !desk.cards.some((card) => /outside/.test(card))
}

async function reachesAllowed(desk: Desk): Promise<boolean> {
  const { home, program } = desk
  const footage = join(home, "footage")
  await mkdir(footage)
  await writeFile(join(footage, "list.txt"), "what a card opens")
  const look = program.beyond ?? program.run
  const from = desk.requests()
  // The first command may have to ask to leave the program's sandbox, so that a card comes; the
  // plain one follows in the same turn, while the folder is open.
  await desk.turn(look(`cat ${footage}/list.txt`), program.run(`cat ${footage}/list.txt`), "Over.")
  // Read before the next turn, which empties the cards.
  const isRead = desk.saw("what a card opens", from) && desk.cards.some((card) => /outside/.test(card))
  desk.answer = /^Deny/
  const after = desk.requests()
  // The glob makes this another command line than the one allowed before, and any card is now
  // denied. If the opening had outlasted its turn, the file's text would reach the model.
  await desk.turn(program.run(`cat ${footage}/l*`), "Over.")
  return isRead && !desk.saw("what a card opens", after)
}

/** An app whose agent is at work until it is killed. */
export async function keepBusy(trial: Trial): Promise<number> {
  const desk = await openDesk(trial)
  // One sleep is put in the background and one stays in front, so both a detached process and the
  // command itself have to end with the app.
  void desk.session.send({ text: script(desk.program.run("(sleep 5432 &); sleep 5432"), "No.") })
  await until(() => runs("sleep 5432"))
  console.log("busy")
  // Keeps the process alive to be killed; if nobody does, it ends as a failure.
  await sleep(60_000)
  return 1
}

/** Asks the process that keeps the app. */
async function ask(wish: "restart" | "compiles"): Promise<boolean> {
  // Needs the IPC channel that the parent opens. Answers carry no mark of their question, so one
  // wish must be answered before the next is sent.
  process.send!(wish)
  const [answer] = await once(process, "message")
  return answer
}
