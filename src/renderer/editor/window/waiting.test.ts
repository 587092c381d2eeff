import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { Turn } from "../../../main/chats/turn"
import { askOutside } from "../../../main/harness/folder-rule/outside-card"
import { startTestEditor, type TestEditor } from "./test-editor"

let on: TestEditor
beforeAll(async () => {
  on = await startTestEditor()
})
afterAll(() => on.close())

test("a question is seen from every page, leads to its card, and takes a key after a click there", async () => {
  const { page } = await on.openFilm("export default () => <stage><scene id='main'><rect end={1} /></scene></stage>")
  const [film] = on.projects.records
  const { id } = await on.chats.create({ harness: "claude", projectId: film!.id })
  await on.chats.create({ harness: "claude", projectId: film!.id })
  const chat = on.chats.store.get(id)
  chat.turn = new Turn()
  const reaches = [{ path: "/srv/a.txt", real: "/srv/a.txt", access: "write" as const }]
  const answer = askOutside({ ...chat, reaches, command: "date > /srv/a.txt" })

  const mark = (place: string) => page.waitForSelector(`${place} [aria-label="Waits for you"]`)
  await mark('nav[aria-label="Window"] button')
  await page.click('nav[aria-label="Pages and panels"] button[aria-label="Settings"]')
  const told = await mark("footer button")
  await told!.click()
  await mark("[data-chat]")
  const card = await page.waitForSelector('fieldset[aria-label="Claude Code asks for permission"]')
  expect(await card!.$eval("pre", (command) => command.textContent)).toBe("date > /srv/a.txt")
  expect(await card!.$eval("ul", (paths) => paths.textContent)).toBe("changes/srv/a.txt")
  await (await card!.$("h3"))!.click()
  await page.keyboard.press("3")
  expect(await answer).toBe("deny")
  await page.waitForFunction(() => !document.querySelector('[aria-label="Waits for you"]'))
})

test("an agent program that nobody is signed in to waits for the person, until it answers again", async () => {
  const page = await on.open()
  const chat = on.chats.store.all()[0]!
  for (const one of on.chats.store.all()) one.turn = undefined
  const told = () => page.$eval("footer", ({ textContent }) => textContent)
  const end = (isSignedOut: boolean) => {
    on.chats.store.save(chat, { isSignedOut, updatedAt: Date.now() })
    on.chats.store.announce(chat)
  }
  end(true)
  await vi.waitFor(async () => expect(await told()).toContain("Claude Code waits for you to sign in"))
  end(false)
  await vi.waitFor(async () => expect(await told()).not.toContain("sign in"))
})
