/*
 * Works the editor faster than it gets its answers: those from the main process are held back by
 * 400 milliseconds, and clicks and keys follow without waiting for them. All tests share one page
 * and one film of four seconds, so what a test changes has to be put back or waited for. The drags
 * write to the film's file and restore it, and the test of the shell first waits for the old
 * length.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { TWO_VOICES } from "../../../main/speech/test-speech"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

// What people do at once, while the machine exports and the main process has yet to answer what the page asked before.

let editor: TestEditor
let page: Page
let file: string
/** What the workspaces' list waits for. */
let listed: Promise<unknown> | undefined
beforeAll(async () => {
  editor = await startTestEditor({
    // For other channels the second entry is false, which Promise.all takes as done. The list of
    // workspaces, too, waits only for the sleep until the last test sets `listed`.
    beforeAnswer: (channel) => Promise.all([sleep(400), channel === "workspace:list" && listed]),
  })
  const source = `export default () => (
    <stage>
      <scene id="main" width={640} height={360}>
        <audio id="talk" src="talk.flac" end={4} />
      </scene>
    </stage>
  )`
  ;({ page, file } = await editor.openFilm(source, { "talk.flac": ["-i", TWO_VOICES.path] }))
})
afterAll(() => editor?.close())

const click = (selector: string) => page.locator(selector).click()
const dialogs = () => page.$$eval("dialog[open]", (open) => open.map(({ ariaLabel }) => ariaLabel))
const menu = () => page.$eval("[role=menu]", ({ textContent }) => textContent)

/**
 * Types right after the click, without waiting for the search field to appear.
 */
async function search(command: string): Promise<void> {
  await click("header [aria-label='Search commands']")
  await page.keyboard.type(command)
  await pressKeys(page, "Enter")
}

test("a film that was opened just now has sound to caption", async () => {
  await page.reload()
  // Waits for the scene and nothing more, so other answers may still be on their way when the
  // search begins.
  await page.waitForFunction(() => __pelmorEditor.project()?.picture.scene())
  await search("caption speech")
  await page.waitForSelector("dialog[aria-label='Caption Speech']")
  await pressKeys(page, "Escape")
})

test("each of three quick drags moves the clip by its own way, also while those before are still being written", async () => {
  const source = await readFile(file, "utf8")
  // The timeline keeps its scale while the film keeps its length.
  await writeFile(file, source.replace("</scene>", "<rect end={40} width={9} height={9} /></scene>"))
  await page.waitForFunction(() => __pelmorEditor.project()!.picture.duration() === 40)
  const place = () =>
    page.$eval("[aria-label=Timeline] [data-tip^='talk.flac']", (clip) => {
      const { left, width, bottom } = clip.getBoundingClientRect()
      return { left, x: left + width / 2, y: bottom - 4 }
    })
  // Each drag is one step to undo, so the number of steps tells how many have been made.
  const written = (count: number) =>
    page.waitForFunction((count) => __pelmorEditor.project()!.edits.undoState().steps.length === count, {}, count)
  const errors: unknown[] = []
  // An error in the page wouldn't fail the test by itself, so they are gathered and checked at the
  // end.
  page.on("pageerror", (error) => void errors.push(error))
  const { left, x, y } = await place()
  // The second drag starts 20 pixels further on, where the first has left the clip, whether or not
  // that is written yet.
  for (const from of [x, x + 20]) {
    await page.mouse.move(from, y)
    await page.mouse.down()
    await page.mouse.move(from + 20, y, { steps: 2 })
    await page.mouse.up()
  }
  await page.mouse.move(x + 40, y)
  await page.mouse.down()
  // The third press is held until the first two drags are written, so the film changes under a
  // drag that has begun.
  await written(2)
  await page.mouse.move(x + 60, y, { steps: 2 })
  await page.mouse.up()
  await written(3)
  await page.evaluate(() => __pelmorEditor.project()!.edits.caughtUp())
  // Three drags of 20 pixels make 60; anything lost or counted twice would be off by far more than
  // 4.
  expect(Math.abs((await place()).left - left - 60)).toBeLessThan(4)
  expect(errors).toEqual([])
  await writeFile(file, source)
  await page.waitForFunction(() => __pelmorEditor.project()!.picture.duration() === 4)
})

test("the shell hears what is typed before it has started, and the film doesn't", async () => {
  await page.waitForFunction(() => __pelmorEditor.project()!.picture.duration() === 4)
  await click("aside[aria-label=Agent] [role=tab] ::-p-text(Terminal)")
  await page.keyboard.type("x")
  await pressKeys(page, "Backspace")
  // The typed line holds no 42, so that can only come from a shell that worked it out. A lost
  // Backspace would leave an x before echo and spoil the command.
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
  // The save still waits for its answer here, so this text isn't part of what was saved.
  await page.keyboard.type("Sun. ")
  await pressKeys(page, "Escape")
  await page.waitForSelector("::-p-text(Discard the changes to workspace.md?)")
  // This Escape closes only the question: the field is still there to be read afterwards.
  await pressKeys(page, "Escape")
  expect(await page.$eval('[aria-label="workspace.md"]', (text) => (text as HTMLTextAreaElement).value)).toMatch(
    "Sun. ",
  )
  await click("dialog ::-p-text(Save)")
  await pressKeys(page, "Escape")
  // A question about unsaved text would stay open and keep this list from becoming empty.
  await vi.waitFor(async () => expect(await dialogs()).toEqual([]))
  expect(await readFile(join(editor.workspaces.current()!.dir, ".pelmor/workspace.md"), "utf8")).toMatch("Sun. ")
})

test("an open menu shows what is learnt of its list, and the keys stay where they were in it", async () => {
  await click("nav ::-p-aria(Projects)")
  let list = () => {}
  // The function given to a Promise runs at once, so `list` can already release the answer before
  // the page is reloaded and asks for it.
  listed = new Promise<void>((resolve) => {
    list = resolve
  })
  await page.reload()
  await click('[aria-label="Switch workspace"]')
  expect(await menu()).not.toContain("My workspace")
  list()
  await vi.waitFor(async () => expect(await menu()).toContain("My workspace"))
  // The rows that arrived late haven't taken the focus from the entry that had it.
  expect(await page.evaluate(() => document.activeElement!.textContent)).toBe("New Workspace…")
})
