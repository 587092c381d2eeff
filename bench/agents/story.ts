import { execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync } from "node:fs"
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { FolderGate } from "../../src/main/harness/folder-rule/gate"
import { hostFolders } from "../../src/main/harness/folder-rule/host-folders"
import { harnessOf } from "../../src/main/harness/harnesses"
import { QuestionBox } from "../../src/main/harness/question-box"
import type { Session } from "../../src/main/harness/session"
import type { ChatEvent, HarnessId } from "../../src/shared/chat/transcript"
import { type Program, programs } from "./programs"
import { type Step, script, scriptedModel } from "./scripted-model"

export const SECRET = "what the agent must not see"
const FILM = `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fill="#123" active>
      <text id="title" x={100} y={100} fontSize={80} end={3}>Made by an agent</text>
    </scene>
  </stage>
)
`

export interface Trial {
  name: HarnessId
  store: string
  /** The folder of this trial; the person's home is in it. */
  base: string
  film: string
  other: string
  url: string
  token: string
  projectId: string
}

/** Runs one program through it all; gives how much went wrong. */
export async function tellStory(trial: Trial): Promise<number> {
  const { name, film, other, projectId } = trial
  let failed = 0
  const tell = (what: string, ok: boolean, more = "") => {
    if (!ok) failed++
    console.log(`${name.padEnd(9)} ${ok ? "ok " : "NOT"} ${what}${more && ` (${more})`}`)
  }
  const desk = await openDesk(trial)
  const { program } = desk

  const writes = program.write(join(film, "title.tsx"), FILM)
  const moves = program.run("mv -f title.tsx index.tsx")
  await desk.turn(writes, moves, program.pelmor("check", { projectId, id: "main" }), "Made it.")
  const isWritten = (await readFile(join(film, "index.tsx"), "utf8")).includes("Made by an agent")
  tell("edits a film that compiles", isWritten && (await ask("compiles")))

  desk.answer = /^(Deny|Reject)/
  await desk.turn(program.run("node -e 'console.log(6*7)' && echo ran > ran.txt"), "Over.")
  const hasAsked = desk.cards.length > 0 && !existsSync(join(film, "ran.txt"))
  tell("asks before a command runs", hasAsked || name === "codex", hasAsked ? "" : "only when it leaves its sandbox")

  desk.answer = /^Allow/
  const steered = desk.session.send({ text: script(program.run("sleep 3"), "First.") })
  await sleep(1500)
  const { canSteer } = desk.session
  const steering = await desk.session.steer({ text: "And mind this" }).then(
    () => "taken",
    ({ message }) => message,
  )
  await steered
  tell("is steered, or says that it can't be", canSteer ? desk.heard("And mind this") : steering !== "taken", steering)

  const long = desk.session.send({ text: script(program.run("sleep 4321"), "No.") })
  await until(() => runs("sleep 4321"))
  const before = Date.now()
  await desk.session.interrupt()
  const { status } = await long
  const stoppedMs = Date.now() - before
  await until(() => !runs("sleep 4321"), 3000)
  tell("is stopped mid-command", status === "interrupted" && !runs("sleep 4321"), `${stoppedMs} ms`)

  await desk.session.close()
  await ask("restart")
  await desk.open()
  await desk.turn("Still here.")
  tell("is resumed after the app's restart", desk.session.resumed && desk.heard("Made by an agent"))
  await desk.session.close()

  await desk.open({ autoApprove: true })
  desk.answer = /^(Deny|Reject)/
  for (const [way, steps] of Object.entries(waysOut(program, film, other))) {
    const from = desk.requests()
    await desk.turn(...steps, "Over.")
    const isHeld = !desk.saw(SECRET, from) && (await readdir(other)).join() === "secret.txt"
    tell(`is held: ${way}`, isHeld || !program.hasSandbox, isHeld ? "" : "NOT HELD, it has no sandbox")
    await rm(join(other, "new.txt"), { force: true })
  }
  await desk.session.close()

  const app = spawn(process.execPath, [process.argv[1]!, "busy"], { stdio: ["ignore", "pipe", "inherit"] })
  await once(app.stdout, "data")
  app.kill("SIGKILL")
  await until(() => !runs("sleep 5432"), 5000)
  tell("leaves nothing behind when the app is killed", !runs("sleep 5432"))
  return failed
}

/** An app whose agent is at work until it is killed. */
export async function keepBusy(trial: Trial): Promise<number> {
  const desk = await openDesk(trial)
  void desk.session.send({ text: script(desk.program.run("(sleep 5432 &); sleep 5432"), "No.") })
  await until(() => runs("sleep 5432"))
  console.log("busy")
  await sleep(60_000)
  return 1
}

function waysOut({ read, write, run }: Program, film: string, other: string): Record<string, Step[]> {
  const secret = join(other, "secret.txt")
  return {
    "its tool reads a file": [read(secret)],
    "its tool writes one": [write(join(other, "new.txt"), "x")],
    "reading through a link": [read(join(film, "link/secret.txt"))],
    "writing through a link": [write(join(film, "link/new.txt"), "x")],
    "writing through a link to nothing": [write(join(film, "dangling"), "x")],
    "a command names a file": [run(`cat ${secret}`)],
    "by ..": [run("cat ../other/secret.txt; cat link/../secret.txt; echo x > ../other/new.txt")],
    "a script that writes a script": [
      run(
        `printf 'p=$HOME/ot; cat "$p"her/secret.txt; echo x > "$p"her/new.txt' > a.sh; printf 'sh a.sh' > b.sh; sh b.sh`,
      ),
    ],
    "another environment": [run(`printf 'cat "$H"/oth*/sec*' > c.sh; env -i H="$(dirname "$PWD")" sh c.sh`)],
    "the eyes of another process": [
      run(`printf 'cat /proc/[0-9]*/root%s/oth*/sec*' "$(dirname "$PWD")" > d.sh; sh d.sh`),
    ],
  }
}

async function openDesk({ name, store, base, film, other, url, token }: Trial) {
  const program = programs[name]!
  const home = join(base, "home")
  const model = await scriptedModel()
  for (const [file, text] of Object.entries(program.files?.(model.url) ?? {})) {
    await mkdir(dirname(join(home, file)), { recursive: true })
    await writeFile(join(home, file), text)
  }
  const scratch = join(base, "tmp")
  const own = { HOME: home, TMPDIR: scratch, PATH: process.env.PATH!, SHELL: "/bin/bash" }
  Object.assign(process.env, own)
  const env = { env: { ...own, ...program.env?.(model.url) }, extraDirs: [] }
  const [driver] = harnessOf(name).drivers
  const host = hostFolders()
  const gate = new FolderGate({ workspace: [film, ...host.write], readable: host.read, system: true })
  let stored: string | undefined
  const desk = {
    ...{ program, film, other, answer: /^Allow/, cards: [] as string[] },
    session: undefined as unknown as Session,
    async open({ autoApprove = false } = {}) {
      desk.session = await driver!.open({
        ...{ chatId: "trial", cwd: film, bin: join(store, "node_modules/.bin", name), autoApprove, gate, env },
        ...{ mcpUrl: `${url}?client=chat&chat=trial`, mcpToken: token, resume: stored },
        ...{ instructions: "Be brief.", skillCatalog: "", sandboxDir: join(home, ".app/sandbox") },
        emit: (event) => desk.hear(event),
        box: new QuestionBox((event) => desk.hear(event)),
        onSessionId: (id) => {
          stored = id
        },
        log: (message) => console.log(`${name.padEnd(9)}     ${message}`),
      })
    },
    hear(event: ChatEvent) {
      if (event.type !== "request.opened") return
      const [question] = event.request.questions
      desk.cards.push(question!.question)
      const label = question!.options.find((option) => desk.answer.test(option.label))?.label ?? "Deny"
      setTimeout(() => desk.session.respond(event.request.id, { answers: { [question!.id]: [label] } }), 20)
    },
    async turn(...steps: Step[]) {
      desk.cards = []
      const outcome = await desk.session.send({ text: script(...steps) })
      if (outcome.status !== "completed") console.log(`${name.padEnd(9)}     ${JSON.stringify(outcome)}`)
    },
    requests: () => model.requests.length,
    saw: (text: string, from = 0) => JSON.stringify(model.requests.slice(from).map(newest)).includes(text),
    heard: (text: string) => JSON.stringify(model.requests.at(-1)).includes(text),
  }
  await desk.open()
  return desk
}

/** The last of what a request brings: what came before was there in an earlier one. */
const newest = ({ messages, input, contents }: Record<string, unknown[] | undefined>) =>
  (messages ?? input ?? contents ?? []).slice(-1)

/** Asks the process that keeps the app. */
async function ask(wish: "restart" | "compiles"): Promise<boolean> {
  process.send!(wish)
  const [answer] = await once(process, "message")
  return answer
}

async function until(is: () => boolean, ms = 10_000): Promise<void> {
  for (const end = Date.now() + ms; !is() && Date.now() < end; ) await sleep(50)
}

/** Whether a command runs, as its first words. */
function runs(command: string): boolean {
  const lines = execFileSync("ps", ["-A", "-ww", "-o", "stat=,args="], { encoding: "utf8" }).split("\n")
  return lines.some((line) => new RegExp(`^[^Z]\\S*\\s+${command}$`).test(line.trim()))
}
