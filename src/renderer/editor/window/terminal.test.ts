/*
 * Types into a real shell in the editor's terminal and reads the rows that it draws. One long test
 * keeps one shell through key presses, a flood of output, a change of page and its end, so each
 * step needs the one before.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

let editor: TestEditor
let page: Page
beforeAll(async () => {
  editor = await startTestEditor()
  const film = await editor.openFilm(`export default () => (
    <stage>
      <scene id="main" width={640} height={360} fill="#123" active>
        <text x={40} y={40} fill="#fff" end={2}>Title</text>
      </scene>
    </stage>
  )`)
  page = film.page
})
afterAll(() => editor?.close())

const tab = (name: string) => page.locator(`aside[aria-label=Agent] [role=tab] ::-p-text(${name})`).click()
const screen = () => page.$eval(".xterm-rows", ({ textContent }) => textContent)
const shows = (text: string | RegExp) => vi.waitFor(async () => expect(await screen()).toMatch(text), 60_000)

async function type(line: string): Promise<void> {
  await page.keyboard.type(line)
  await page.keyboard.press("Enter")
}

test("the shell hears every key, shows the end of a flood at once, and stays while other pages show", async () => {
  await tab("Terminal")
  await page.waitForSelector(".xterm-rows")
  await vi.waitFor(async () => expect(await screen()).not.toBe(""))
  // The result differs from the typed line, so the echo of the typing can't pass for it. `en''d`
  // works the same way below.
  await type("pwd; echo $((6 * 7))-")
  await shows(/film\s*42-/)

  // Elsewhere it opens a project. What is typed is no edit of the film, either.
  await type("cat -v")
  await pressKeys(page, "Control+o", "Delete")
  await type(" m")
  await shows(/\^O.*m/)
  await pressKeys(page, "Control+c")
  // Delete went to the shell, so there is nothing to undo in the film.
  expect(await page.evaluate(() => __pelmorEditor.project()!.edits.undoState().undoLabel)).toBeUndefined()

  await type("seq 2000000; echo the en''d")
  await shows(/2000000\s*the end/)

  // A variable lives as long as its shell, so reading it after the return proves that this is
  // still the same one.
  await type("kept=still")
  await page.locator("nav ::-p-aria(Projects)").click()
  await page.waitForFunction(() => !document.querySelector(".xterm-rows"))
  editor.show(await page.evaluate(() => __pelmorEditor.project()!.id))
  await page.waitForSelector(".xterm-rows")
  await page.locator(".xterm-screen").click()
  await type("echo $kept here")
  await shows("still here")

  await type("exit 3")
  await shows(/The shell ended \(3\)/)
  // Enter after the end starts a new shell.
  await page.keyboard.press("Enter")
  await type("echo a new on''e")
  await shows("a new one")
})
