/*
 * Opens one project twice in a running editor, with a brief.md written into it beforehand. The
 * first time the tab of the brief is there by itself; after the reload only the button brings it
 * back.
 */
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startTestEditor, type TestEditor } from "./test-editor"

let on: TestEditor
beforeAll(async () => {
  on = await startTestEditor()
})
afterAll(() => on.close())

test("a film that began with a topic opens on its brief once; empty, it offers the first step", async () => {
  const page = await on.open()
  const { id, dir } = await on.projects.create("Tides")
  await writeFile(join(dir, "brief.md"), "# Why tides run late\n")
  on.show(id)
  const brief = `xpath///*[@role="tab"][contains(., "brief.md")]`
  await page.waitForSelector(brief)
  await page.waitForSelector(`xpath///aside[@aria-label="Script"]//button[text()="Start a Script"]`)

  await page.reload()
  on.show(id)
  await page.waitForSelector(`xpath///section[@aria-label="Program"]//button[contains(., "Import Media")]`)
  // The offer to import is awaited first, so the missing tab is judged in a window that is drawn.
  expect(await page.$(brief)).toBeNull()
  await (await page.waitForSelector(`xpath///button[text()="Read the Brief"]`))!.click()
  await page.waitForSelector(brief)
})
