/*
 * Drives one editor window through crash reports, a written problem report and the update notices
 * of the title bar. A report service started for the run keeps what it receives, so the tests read
 * what really left the window. They share page and service and depend on their order: the second
 * empties what the first sent, and the last closes the card that the table before it left open.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { startReportService } from "../../../main/reports/test-service"
import type { UpdateState } from "../../../main/updates/updates"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

let service: Awaited<ReturnType<typeof startReportService>>
let editor: TestEditor
let page: Page

// The service's address is known only once it runs, and both variables are set before the editor
// starts, so that they are there for whatever reads them on the way up.
beforeAll(async () => {
  service = await startReportService()
  vi.stubEnv("PELMOR_REPORTS_URL", service.address)
  vi.stubEnv("PELMOR_SUPPORT_EMAIL", "help@pelmor.example")
  editor = await startTestEditor({ size: { width: 1280, height: 800 } })
  page = await editor.open()
})
afterAll(async () => {
  await editor.close()
  await service.close()
  vi.unstubAllEnvs()
})

const press = async (name: string, role = "button") =>
  (await page.waitForSelector(`::-p-aria([name="${name}"][role="${role}"])`))!.click()
/**
 * Throws while nothing matches, which `vi.waitFor` takes as a reason to try again.
 */
const wordsOf = (selector: string) => page.$eval(selector, (found) => found.textContent)

async function command(words: string): Promise<void> {
  await pressKeys(page, "Control+k")
  await page.keyboard.type(words)
  await pressKeys(page, "Enter")
}

test("who says yes to crash reports once has the window's failures reported, without a word of theirs", async () => {
  await press("Send Reports")
  await page.waitForFunction(() => !document.body.textContent.includes("Help fix what breaks"))
  // Read once, without a retry: the answer has to be on disk by the time the question is gone.
  expect(JSON.parse(await readFile(join(editor.home, "diagnostics.json"), "utf8"))).toEqual({ crashReports: true })
  await page.evaluate((home) => {
    const error = new Error(`No frame in ${home}/Wedding.mp4`)
    // Of what a test throws itself, the page isn't told.
    dispatchEvent(new ErrorEvent("error", { error, message: error.message }))
  }, editor.home)
  // A report arrives as a list of parts, and the first of them holds the exception.
  const [event] = await vi.waitFor(() => {
    expect(service.received).toHaveLength(1)
    return service.received[0]!
  })
  // The home folder becomes ~ and the file's name is cut down to its ending. The next check covers
  // all parts, as the path could also stand in a stack.
  expect(JSON.parse(event!.text).exception.values[0].value).toBe("No frame in ~/….mp4")
  expect(JSON.stringify(service.received)).not.toContain(editor.home)
})

test("a problem is told in words, shown as it would leave, and sent", async () => {
  // Emptied in place, or `received[0]` would still be the crash report.
  service.received.length = 0
  await command("report a problem")
  await page.waitForSelector("dialog[aria-label='Report a Problem']")
  const send = await page.waitForSelector("::-p-aria([name='Send Report'])")
  expect(await send!.evaluate((button) => (button as HTMLButtonElement).disabled)).toBe(true)
  // Typed without a click, so the dialog must have put the focus in its text field.
  await page.keyboard.type("The export hangs")
  await press("Show What's Included")
  const preview = await page.waitForSelector("textarea[aria-label='What the report contains']")
  const shown = await preview!.evaluate((area) => (area as HTMLTextAreaElement).value)
  // `[^#]+` lets further lines follow but no other heading, which fixes the order of the sections.
  expect(shown).toMatch(/## What happened\n\nThe export hangs\n[^#]+## Where\n\n- Page: projects\n[^#]+## System\n/)
  await press("Send Report")
  await page.waitForFunction(() => document.body.textContent.includes("Report sent. Thank you."))
  expect(service.received[0]!.map(({ text }) => text).join()).toContain("The export hangs")
  expect(await page.$("dialog[open]")).toBeNull()
})

// The texts of a card are joined without spaces: "1.2.342%" is the version 1.2.3 and then 42%.
test.each<[status: UpdateState["status"], entry: string, card: string]>([
  [
    { kind: "available", version: "2.0.0", how: "install" },
    "Update",
    "Update AvailablePelmor 2.0.0Current Version: 1.2.3LaterUpdate",
  ],
  [
    { kind: "downloading", version: "2.0.0", percent: 42 },
    "Downloading...",
    "Downloading UpdatePelmor 2.0.0Current Version: 1.2.342%",
  ],
  [
    { kind: "ready", version: "2.0.0" },
    "Update",
    "Restart to UpdatePelmor 2.0.0Current Version: 1.2.3Pelmor restarts to finish updating.LaterRestart",
  ],
  [{ kind: "error", message: "It broke." }, "Update", "Update ErrorPelmor 1.2.3Current Version: 1.2.3It broke.OK"],
])("the title bar tells of an update: %o", async (status, entry, card) => {
  editor.tell("updates:changed", { current: "1.2.3", auto: true, status })
  // The card of a version opens by itself, once.
  await vi.waitFor(async () => expect(await wordsOf("header [role=dialog]")).toBe(card))
  expect(await wordsOf("header [aria-haspopup=dialog]")).toBe(entry)
})

test("a notice that needs no answer goes with its card", async () => {
  await pressKeys(page, "Escape")
  await page.waitForFunction(() => !document.querySelector("header [aria-haspopup=dialog]"))
  // The card of 2.0.0 has already opened in the table above, so this time only the entry comes
  // back, folded.
  editor.tell("updates:changed", {
    current: "1.2.3",
    auto: true,
    status: { kind: "available", version: "2.0.0", how: "install" },
  })
  await page.waitForSelector("header [aria-haspopup=dialog][aria-expanded=false]")
})
