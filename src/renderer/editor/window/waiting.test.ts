/*
 * Checks that what waits for the person is told in the footer, be it an agent's question, a
 * missing sign-in or a cut that no longer fits. The waiting itself is set up directly, in the chat
 * store or the page's localStorage, and then looked for in the window. The tests share one editor,
 * and the second goes on with the chats of the first.
 */
import { mkdir, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { Turn } from "../../../main/chats/turn"
import { askOutside } from "../../../main/harness/folder-rule/outside-card"
import { ffmpeg } from "../../../main/media/ffmpeg"
import { NARRATION } from "../../../shared/narration/narration"
import { startTestEditor, type TestEditor } from "./test-editor"

let on: TestEditor
beforeAll(async () => {
  on = await startTestEditor({ size: { width: 800, height: 600 } })
})
afterAll(() => on.close())

test("a question is seen from every page, leads to its card, and takes a key after a click there", async () => {
  const { page } = await on.openFilm("export default () => <stage><scene id='main'><rect end={1} /></scene></stage>")
  const [film] = on.projects.records
  const { id } = await on.chats.create({ harness: "claude", projectId: film!.id })
  // A second chat that asks nothing, so that the mark has to lead to the right one of two.
  await on.chats.create({ harness: "claude", projectId: film!.id })
  const chat = on.chats.store.get(id)
  // Set before the question is asked, because `askOutside` is given a copy of the chat's fields.
  chat.turn = new Turn()
  const reaches = [{ path: "/srv/a.txt", cwd: "/", real: "/srv/a.txt", access: "write" as const }]
  // The mark takes room beside the menus, which are folded in so narrow a window. An open one stays.
  await page.click('[aria-label="Application Menu"]')
  // Not awaited here: it settles only when the card is answered, further down.
  const answer = askOutside({ ...chat, reaches, command: "date > /srv/a.txt" })

  const mark = (place: string) => page.waitForSelector(`${place} [aria-label="Waits for you"]`)
  await mark('nav[aria-label="Window"] button')
  expect(await page.$eval("[role=menu]", ({ ariaLabel }) => ariaLabel)).toBe("Application Menu")
  await page.keyboard.press("Escape")
  // Leaves for a page without the chat, so that the footer is the way back to it.
  await page.click('nav[aria-label="Pages and panels"] button[aria-label="Settings"]')
  const told = await mark("footer button")
  await told!.click()
  await mark("[data-chat]")
  const card = await page.waitForSelector('fieldset[aria-label="Claude Code asks for permission"]')
  expect(await card!.$eval("pre", (command) => command.textContent)).toBe("date > /srv/a.txt")
  // The word for write access and the path, joined without a space.
  expect(await card!.$eval("ul", (paths) => paths.textContent)).toBe("changes/srv/a.txt")
  // The heading is no button, so the click answers nothing and only brings the keys to the card.
  // There 3 refuses, and the promise gives "deny".
  await (await card!.$("h3"))!.click()
  await page.keyboard.press("3")
  expect(await answer).toBe("deny")
  await page.waitForFunction(() => !document.querySelector('[aria-label="Waits for you"]'))
})

test("an agent program that nobody is signed in to waits for the person, until it answers again", async () => {
  const page = await on.open()
  const chat = on.chats.store.all()[0]!
  // The first test left a turn on its chat. Without it, only the sign-in is left to wait for.
  for (const one of on.chats.store.all()) one.turn = undefined
  const told = () => page.$eval("footer", ({ textContent }) => textContent)
  const end = (isSignedOut: boolean) => {
    // Saved before it is announced, so that whoever hears of it finds the new state.
    on.chats.store.save(chat, { isSignedOut, updatedAt: Date.now() })
    on.chats.store.announce(chat)
  }
  end(true)
  await vi.waitFor(async () => expect(await told()).toContain("Claude Code waits for you to sign in"))
  end(false)
  await vi.waitFor(async () => expect(await told()).not.toContain("sign in"))
})

test("a cut that no longer fits its narration is told on every page, and leads to the script", async () => {
  const film = join(on.home, "narrated")
  await mkdir(join(film, "assets", dirname(NARRATION)), { recursive: true })
  // Six seconds of sound, as long as the two beats of three seconds below.
  await ffmpeg(["-f", "lavfi", "-i", "sine=d=6", join(film, "assets", NARRATION)])
  await writeFile(join(film, "package.json"), `{ "name": "narrated", "main": "index.tsx" }`)
  await writeFile(
    join(film, "index.tsx"),
    `export default () => (
      <stage>
        <scene id="main"><rect id="one" end={3} /><rect id="two" start={3} end={6} /><audio id="voice" src="${NARRATION}" /></scene>
      </stage>
    )`,
  )
  const { id } = await on.projects.open(film)
  const page = await on.open()
  await page.setViewport({ width: 1440, height: 900 })
  // The last reading has moved the second beat by a second.
  const left = JSON.stringify([{ beat: 1, time: 3, by: 1 }])
  // The key holds the project's id, so the project is opened first. It is written before `show`,
  // so that the film finds it when it appears.
  await page.evaluate((id, left) => localStorage.setItem(`pelmor:left-cuts:${id}`, left), id, left)
  on.show(id)
  await page.waitForSelector("footer ::-p-text(The cut no longer fits the narration)")
  // Away from the film, so that the click in the footer has to lead back to it.
  await page.click('nav[aria-label="Pages and panels"] button[aria-label="Chats"]')
  await page.click("footer ::-p-text(The cut no longer fits the narration)")
  await page.waitForSelector("aside[aria-label=Script]")
})
