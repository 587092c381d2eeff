import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { dirname, join } from "node:path"
import type { HarnessId, Item } from "../../src/shared/chat/transcript"
import { freePort } from "../apps/running-app"
import { installed } from "./installed"
import { programs } from "./programs"
import { scriptedModel } from "./scripted-model"

/** One program's sandbox can't hold a home in the system's temporary folder. */
export const newHome = () => mkdtemp(join(homedir(), ".pelmor-chat-"))

/**
 * The hidden app with one project and one chat in it, whose agent program talks to a scripted model. A home from an
 * earlier run brings both.
 */
export async function startChatApp(
  harness: HarnessId,
  improvise?: Parameters<typeof scriptedModel>[0],
  given?: string,
) {
  const bin = installed(harness)
  const program = programs[harness]!
  const home = given ?? (await newHome())
  const model = await scriptedModel(improvise)
  Object.assign(process.env, program.env?.(model.url), {
    ...{ HOME: home, PELMOR_MCP_PORT: `${await freePort()}`, PELMOR_NO_SHELL_PATH: "1" },
    PATH: `${dirname(bin)}:${process.env.PATH}`,
  })
  for (const [path, text] of Object.entries(program.files?.(model.url) ?? {})) {
    await mkdir(dirname(join(home, path)), { recursive: true })
    await writeFile(join(home, path), text)
  }
  // The port is read when the app's modules load.
  const { startHiddenApp } = await import("../apps/hidden-app")
  const { app, stop } = await startHiddenApp(home)
  await app.mcp.start()
  const { chats, projects } = app.services
  const project = projects.records[0] ?? (await projects.create("Film"))
  // Programs that root runs ask even where they needn't.
  chats.on("event", (chat, event) => {
    if (event.type !== "request.opened") return
    const answers = event.request.questions.map(({ id, options }) => {
      const allow = options.find(({ label }) => label.startsWith("Allow"))
      return [id, allow ? [allow.label] : []]
    })
    setTimeout(() => chats.turns.respond(chat, event.request.id, { answers: Object.fromEntries(answers) }))
  })
  await chats.checkpoints.recover()
  const chat = chats.store.list()[0] ?? (await chats.create({ harness, projectId: project.id, autoApprove: true }))
  const items = async () => (await chats.store.open(chat.id)).items

  return {
    ...{ app, chats, projects, model, program, project, chat, items },
    /** Sends a message and waits for the turn's end; gives what came into the chat. */
    async turn(text: string): Promise<Item[]> {
      const [before, startedMs] = [(await items()).length, performance.now()]
      await chats.turns.send(chat.id, { text })
      await chats.store.get(chat.id).turn?.done
      const came = (await items()).slice(before)
      console.log(`\na turn of ${Math.round(performance.now() - startedMs)} ms`)
      for (const item of came) console.log(`    ${lineOf(item)}`)
      return came
    },
    async stop() {
      await stop()
      model.close()
      await rm(home, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export function lineOf(item: Item): string {
  const { id: _, kind, ...rest } = item
  return `${kind} ${"text" in item ? item.text : JSON.stringify(rest)}`.replaceAll("\n", " ").slice(0, 400)
}

let failed = 0

export function expect(what: string, isTrue: boolean): void {
  console.log(`${isTrue ? "ok  " : "FAIL"} ${what}`)
  if (!isTrue) failed++
}

export function finish(): never {
  console.log(failed === 0 ? "\nall as it should be" : `\n${failed} failed`)
  process.exit(failed === 0 ? 0 : 1)
}
