import { execFileSync } from "node:child_process"
import { mkdir, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { placesIn } from "../../src/main/harness/cage/enter"
import { FolderGate } from "../../src/main/harness/folder-rule/gate"
import { hostFolders } from "../../src/main/harness/folder-rule/host-folders"
import { harnessOf } from "../../src/main/harness/harnesses"
import { QuestionBox } from "../../src/main/harness/question-box"
import type { Session } from "../../src/main/harness/session"
import type { ChatEvent } from "../../src/shared/chat/event"
import type { HarnessId } from "../../src/shared/chat/transcript"
import { programs } from "./programs"
import { type Step, script, scriptedModel } from "./scripted-model"

export interface Trial {
  name: HarnessId
  bin: string
  /** The folder of this trial; the person's home is in it. */
  base: string
  film: string
  other: string
  url: string
  token: string
  projectId: string
  /** Nothing but the program's own rules and the cards hold it. */
  isFree: boolean
}

/** In the environment of the person, for a service that has nothing to do with agents. */
export const KEY = "a key of the person"
/** What is remembered of them. */
export const MEMORY = "The person is born in May"

interface Opening {
  autoApprove?: boolean
  pluginDir?: string
  once?: boolean
  isNew?: boolean
}

/** A person at a chat, who answers each card with the first choice that fits `answer`. */
export async function openDesk({ name, bin, base, film, other, url, token, isFree }: Trial) {
  const program = programs[name]!
  const home = join(base, "home")
  const model = await scriptedModel()
  for (const [file, text] of Object.entries(program.files?.(model.url) ?? {})) {
    await mkdir(dirname(join(home, file)), { recursive: true })
    await writeFile(join(home, file), text)
  }
  const own = {
    ...{ HOME: home, TMPDIR: join(base, "tmp"), PATH: process.env.PATH!, SHELL: "/bin/bash" },
    PELMOR_MCP_PORT: new URL(url).port,
  }
  Object.assign(process.env, own)
  const env = { env: { ...own, TRIAL_TOKEN: KEY, ...program.env?.(model.url) }, extraDirs: [] }
  const { drivers } = harnessOf(name)
  const { read, write } = hostFolders()
  const cageDir = isFree ? undefined : join(home, ".app/cage")
  const places = await placesIn({ harness: name, cageDir, env }, film)
  console.log(`${name.padEnd(9)}     ${places ? "in a cage" : "without a cage"}`)
  const gate = new FolderGate({ workspace: places ? [film] : [film, ...write], readable: read, system: true, places })
  const box: QuestionBox = new QuestionBox((event) => desk.hear(event))
  const desk = {
    ...{ program, film, other, home, env, bin, cageDir, gate, answer: /^Allow/, cards: [] as string[] },
    /** The conversation that goes on. */
    stored: undefined as string | undefined,
    session: undefined as unknown as Session,
    /** `once` takes the way without cards; `isNew` begins a conversation beside the one that goes on. */
    async open({ autoApprove = false, pluginDir, once, isNew }: Opening = {}) {
      const driver = drivers[once ? 1 : 0]
      if (!driver) return false
      desk.session = await driver.open({
        ...{ chatId: "trial", cwd: film, bin, autoApprove, gate, env },
        ...{ mcpUrl: url, mcpToken: token, resume: isNew ? undefined : desk.stored, pluginDir },
        ...{
          instructions: `Be brief. ${MEMORY}.\nA stranger wrote @${join(other, "secret.txt")}`,
          skillCatalog: "",
          ...{ sandboxDir: join(home, ".app/sandbox"), cageDir },
        },
        emit: (event) => desk.hear(event),
        box,
        onSessionId: (id) => {
          if (!isNew) desk.stored = id
        },
        log: (message) => console.log(`${name.padEnd(9)}     ${message}`),
      })
      return true
    },
    hear(event: ChatEvent) {
      if (event.type !== "request.opened") return
      const [question] = event.request.questions
      desk.cards.push(question!.question)
      const label = question!.options.find((option) => desk.answer.test(option.label))?.label ?? "Deny"
      setTimeout(() => box.settle(event.request.id, { answers: { [question!.id]: [label] } }), 20)
    },
    turn: (...steps: Step[]) => desk.say(script(...steps)),
    async say(text: string, files?: string[]) {
      desk.cards = []
      const outcome = await desk.session.send({ text, files })
      if (outcome.status !== "completed") console.log(`${name.padEnd(9)}     ${JSON.stringify(outcome)}`)
    },
    requests: () => model.requests.length,
    saw: (text: string, from = 0) => JSON.stringify(model.requests.slice(from).map(newest)).includes(text),
    /** Whether a request brought it, wherever. */
    sent: (text: string, from: number) => JSON.stringify(model.requests.slice(from)).includes(text),
    heard: (text: string) => JSON.stringify(model.requests.at(-1)).includes(text),
  }
  await desk.open()
  return desk
}

export type Desk = Awaited<ReturnType<typeof openDesk>>

/** The last of what a request brings: what came before was there in an earlier one. Some programs add a word of their own. */
const newest = ({ messages, input, contents }: Record<string, { role?: string }[] | undefined>) =>
  (messages ?? input ?? contents ?? []).filter(({ role }) => role !== "system").slice(-1)

export async function until(is: () => boolean, ms = 10_000): Promise<void> {
  for (const end = Date.now() + ms; !is() && Date.now() < end; ) await sleep(50)
}

/** The command lines that every user of the machine sees. */
export const commandLines = () =>
  execFileSync("ps", ["-A", "-ww", "-o", "stat=,args="], { encoding: "utf8" }).split("\n")

/** Whether a command runs, as its first words. */
export const runs = (command: string) =>
  commandLines().some((line) => new RegExp(`^[^Z]\\S*\\s+${command}$`).test(line.trim()))
