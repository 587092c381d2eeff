/*
 * Drives the real settings page in a test editor with a sample project: searching, moving between
 * sections, changing settings by keyboard, playing a voice and connecting an agent. The tests
 * share one editor and one page and run in order, each starting from where the one before left the
 * page. The helpers look things up by selector, accessible name or text, and wait for what isn't
 * there yet.
 */
import { mkdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import type { ElementHandle, Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { encodeWav } from "../../../main/sound/effects/wav"
import { startTestServices } from "../../../main/voices/cloud/test-services"
import { makeSampleFilm } from "../../test-view/sample-film"
import { pressKeys, startTestEditor, type TestEditor } from "../window/test-editor"

let editor: TestEditor
let page: Page

beforeAll(async () => {
  editor = await startTestEditor()
  // Made before the page opens. The last test reads the agent's config.toml from this folder.
  await mkdir(join(editor.home, ".codex"))
  const film = join(editor.home, "The long shore")
  await makeSampleFilm(film)
  const { id } = await editor.projects.open(film)
  page = await editor.open(id)
  await pressKeys(page, "Control+,")
})
afterAll(() => editor.close())

const find = async (selector: string) => (await page.waitForSelector(selector)) as ElementHandle<HTMLElement>
const click = async (selector: string) => (await find(selector)).click()
/**
 * Looks inside main alone and by the exact name, so "Connect" does not match "Reconnect".
 */
const button = (name: string) => `main ::-p-aria([name="${name}"][role="button"])`
/**
 * Settings that a search rules out stay in the page as hidden sections, so they are filtered here.
 */
const shownRows = () =>
  page.$$eval("main section:not([hidden]) h3", (titles) => titles.map(({ textContent }) => textContent))
const currentSection = () => page.$eval("[aria-current=location]", ({ textContent }) => textContent)
/**
 * A checkbox has no label of its own, so the text of the element around it is taken.
 */
const focused = () =>
  page.evaluate(() => document.activeElement!.ariaLabel ?? document.activeElement!.parentElement!.textContent)

test("settings are found by their words, and sections by their names", async () => {
  await (await find('[aria-label="Search settings"]')).type("clear CACHE")
  expect(await shownRows()).toEqual(["Media Cache: Waveforms and Thumbnails"])
  await page.keyboard.type(" zzz")
  await find("::-p-text(No settings match.)")
  await click("nav ::-p-text(Transcription)")
  // One setting matched at first and then none, so more than ten shows that picking a section
  // emptied the search.
  expect((await shownRows()).length).toBeGreaterThan(10)
  expect(await currentSection()).toBe("Transcription")
  // The last ones can't come to the top, and are marked all the same.
  await click("nav ::-p-text(Privacy)")
  expect(await currentSection()).toBe("Privacy")
  // The wheel acts on what is under the pointer, which has to be over the list. Turning it also
  // lets go of Privacy, and the mark follows the scrolling again.
  await page.mouse.move(900, 500)
  await page.mouse.wheel({ deltaY: -9000 })
  await vi.waitFor(async () => expect(await currentSection()).toBe("Connected Accounts"))
})

test("a search that is cleared leads back to the first section", async () => {
  await click("nav ::-p-text(Voiceover)")
  const search = await find('[aria-label="Search settings"]')
  await search.type("log")
  await pressKeys(page, "Escape")
  expect(await currentSection()).toBe("Connected Accounts")
})

test("keys alone change settings, which hold at once and after a restart", async () => {
  // Enter picks the section and puts the focus on its heading, so one Tab reaches the first
  // control and Space unticks it.
  await (await find("nav ::-p-text(Playback)")).focus()
  await pressKeys(page, "Enter", "Tab", "Space")
  expect(await focused()).toBe("Loop playback")
  // Timecode is the first choice, and two steps down lead to Frames, the third.
  await pressKeys(page, "Tab", "Space", "ArrowDown", "ArrowDown", "Enter")
  expect(await focused()).toBe("Time display: Frames")
  // One step down makes the shape vertical. Two Tabs pass over the frame size, and End goes to the
  // last rate.
  await pressKeys(page, "Tab", "Space", "ArrowDown", "Enter", "Tab", "Tab", "Space", "End", "Enter")
  expect(await focused()).toBe("Frame rate: 60 fps")

  // The dialog must start with what was set on the page. The size was never picked: it came with
  // the shape. Its label follows the shape's without a space, as textContent joins them.
  await pressKeys(page, "Control+Alt+n")
  expect(await (await find("dialog")).evaluate(({ textContent }) => textContent)).toMatch(
    /Vertical 9:161080 × 1920.*60 fps/,
  )
  await pressKeys(page, "Escape")
  await click("::-p-text(Back to The long shore)")
  // Time is now counted in frames, so the start reads as a plain 0.
  await find('[aria-label="Timecode"] ::-p-text(0)')

  await page.reload()
  await pressKeys(page, "Control+,")
  await find('[aria-label="Time display: Frames"]')
  await find('[aria-label="Shape: Vertical 9:16"]')
  expect(await page.$eval("main input[type=checkbox]", (box) => (box as HTMLInputElement).checked)).toBe(false)
})

test("voices of the person's own server can be heard and chosen", async () => {
  const server = await startTestServices()
  // Nobody misses that it plays, however busy the machine is.
  const minute = Buffer.from(encodeWav([new Float32Array(60 * 8000)], 8000))
  // The sound is 60 × 8000 samples at 8000 a second, one minute of silence. Other paths get no
  // answer from here.
  server.answer = ({ path }) => (path.endsWith("/audio/speech") ? { status: 200, body: minute } : undefined)
  await click('[aria-label^="Engine: "]')
  await click("[role=menu] ::-p-text(your server)")
  await find("::-p-text(No server address is set.)")
  // The line break at the end is typed as Enter.
  await (await find('main [aria-label="Address"]')).type(`${server.address}/own/v1\n`)
  // It lists no voices.
  await (await find('main [aria-label="Voice"]')).type("nova\n")
  await click(button("Play Sample"))
  await click(button("Stop"))
  expect(server.asked.at(-1)).toMatchObject({ path: "/own/v1/audio/speech", body: { voice: "nova" } })
  await find(button("Play Sample"))
  await server.close()
})

test("an agent is connected, and shows what was written", async () => {
  await click(button("Connect"))
  // The new name of the button tells that connecting is done, so the file can be read below.
  await find(button("Reconnect"))
  await click("summary")
  const shown = await (await find("details pre")).evaluate(({ textContent }) => textContent)
  // The file may hold more than the snippet, so it has to contain it, not equal it.
  expect(await readFile(join(editor.home, ".codex/config.toml"), "utf8")).toContain(shown)
})
