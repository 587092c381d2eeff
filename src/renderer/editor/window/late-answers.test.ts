import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { TWO_VOICES } from "../../../main/speech/test-speech"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

// What people do at once, while the machine exports and the main process has yet to answer what the page asked before.

let editor: TestEditor
let page: Page
beforeAll(async () => {
  editor = await startTestEditor({ lateMs: 400 })
  const source = `export default () => (
    <stage>
      <scene id="main" width={640} height={360}>
        <audio id="talk" src="talk.flac" end={4} />
      </scene>
    </stage>
  )`
  ;({ page } = await editor.openFilm(source, { "talk.flac": ["-i", TWO_VOICES.path] }))
  await page.setViewport({ width: 1440, height: 900 })
})
afterAll(() => editor?.close())

const click = (selector: string) => page.locator(selector).click()
const dialogs = () => page.$$eval("dialog[open]", (open) => open.map(({ ariaLabel }) => ariaLabel))
const menu = () => page.$eval("[role=menu]", ({ textContent }) => textContent)

async function search(command: string): Promise<void> {
  await click("header [aria-label='Search commands']")
  await page.keyboard.type(command)
  await pressKeys(page, "Enter")
}

test("a film that was opened just now has sound to caption", async () => {
  await page.reload()
  await page.waitForFunction(() => __pelmorEditor.project()?.picture.scene())
  await search("caption speech")
  await page.waitForSelector("dialog[aria-label='Caption Speech']")
  await pressKeys(page, "Escape")
})

test("the shell hears what is typed before it has started, and the film doesn't", async () => {
  await page.waitForFunction(() => __pelmorEditor.project()!.picture.duration() === 4)
  await click("aside[aria-label=Agent] [role=tab] ::-p-text(Terminal)")
  await page.keyboard.type("x")
  await pressKeys(page, "Backspace")
  await page.keyboard.type("echo $((6 * 7))-")
  await pressKeys(page, "Enter")
  await vi.waitFor(async () => expect(await page.$eval(".xterm-rows", ({ textContent }) => textContent)).toMatch(/42-/))
  expect(await page.evaluate(() => __pelmorEditor.project()!.playhead.playing())).toBe(false)
})

test("what is typed while a text is being saved stays, and who leaves then is asked about that alone", async () => {
  await search("workspace settings")
  await click('[aria-label="workspace.md"]')
  await page.keyboard.type("Sea. ")
  await click("dialog ::-p-text(Save)")
  await click('[aria-label="workspace.md"]')
  await page.keyboard.type("Sun. ")
  await pressKeys(page, "Escape")
  await page.waitForSelector("::-p-text(Discard the changes to workspace.md?)")
  await pressKeys(page, "Escape")
  expect(await page.$eval('[aria-label="workspace.md"]', (text) => (text as HTMLTextAreaElement).value)).toMatch(
    "Sun. ",
  )
  await click("dialog ::-p-text(Save)")
  await pressKeys(page, "Escape")
  await vi.waitFor(async () => expect(await dialogs()).toEqual([]))
  expect(await readFile(join(editor.workspaces.current()!.dir, ".pelmor/workspace.md"), "utf8")).toMatch("Sun. ")
})

test("an open menu shows what is learnt of its list, and the keys stay where they were in it", async () => {
  await click("nav ::-p-aria(Projects)")
  await page.reload()
  await click('[aria-label="Switch workspace"]')
  expect(await menu()).not.toContain("My workspace")
  await vi.waitFor(async () => expect(await menu()).toContain("My workspace"))
  expect(await page.evaluate(() => document.activeElement!.textContent)).toBe("New Workspace…")
})
