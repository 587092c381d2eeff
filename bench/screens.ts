// Pictures of every page, panel and layout of the window at several sizes, to look at side by side or to compare with
// those of another state of the code: `node bench/run.mjs screens [folder]`. With `readme` it makes the picture of the
// README anew.
import { mkdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { Page } from "puppeteer-core"
import { pressKeys, startTestEditor } from "../src/renderer/editor/window/test-editor"
import { makeSampleFilm } from "../src/renderer/test-view/sample-film"

const SIZES = {
  "1280x720": { width: 1280, height: 720 },
  "1440x900": { width: 1440, height: 900 },
  "2560x1440": { width: 2560, height: 1440 },
  "1440x900-at-1.5": { width: 1440, height: 900, deviceScaleFactor: 1.5 },
}
/** Where the buttons stand that show something else each. */
const PARTS = {
  page: '[aria-label="Pages and panels"] button',
  layout: '[aria-label="Layouts"] [role=tab]',
  properties: '[aria-label="Secondary side bar"] [role=tab]',
}
const CLIP = "index.tsx:shore"
/** By then pictures have loaded and nothing moves any more. */
const RESTS_MS = 700

const README = "docs/editor.png"

const [out = join(tmpdir(), "pelmor-screens")] = process.argv.slice(3)
if (out !== "readme") await rm(out, { recursive: true, force: true })
const print = console.log
console.log = console.warn = () => {}

const editor = await startTestEditor()
const folder = join(editor.home, "The long shore")
await makeSampleFilm(folder)
const { id } = await editor.projects.open(folder)
const page = await editor.open(id)

if (out === "readme") {
  await page.setViewport({ ...SIZES["1440x900"], height: 860 })
  await page.evaluate((clip) => __pelmorEditor.project()?.selection.select(clip), CLIP)
  await press(page, PARTS.page, "Project")
  await press(page, PARTS.properties, "Properties")
  await page.evaluate(() => __pelmorEditor.project()?.playback.setTime(2))
  await page.mouse.move(720, 858)
  await sleep(3 * RESTS_MS)
  await mkdir(dirname(README), { recursive: true })
  await page.screenshot({ path: README })
}

for (const [name, size] of out === "readme" ? [] : Object.entries(SIZES)) {
  await page.setViewport(size)
  await mkdir(join(out, name), { recursive: true })
  const shoot = async (view: string) => {
    await page.mouse.move(2, size.height - 2)
    await sleep(RESTS_MS)
    const file = `${view.toLowerCase().replace(/\W+/g, "-")}.png`
    await page.screenshot({ path: join(out, name, file) as `${string}.png` })
  }
  for (const [part, buttons] of Object.entries(PARTS)) {
    // What people see there most.
    const selected = part === "properties" ? CLIP : null
    await page.evaluate((clip) => __pelmorEditor.project()?.selection.select(clip), selected)
    for (const name of await namesOf(page, buttons)) {
      await press(page, buttons, name)
      await shoot(`${part} ${name}`)
    }
    // Back to the film as it is mostly seen.
    editor.show(id)
    await press(page, PARTS.layout, "Editing")
  }
  for (const [view, keys] of Object.entries({ Search: "Control+k", Shortcuts: "Control+Alt+k" })) {
    await pressKeys(page, keys)
    await shoot(view)
    await pressKeys(page, "Escape")
  }
}
await editor.close()
print(out === "readme" ? README : out)

function namesOf(page: Page, buttons: string): Promise<string[]> {
  return page.$$eval(buttons, (all) => all.map((each) => each.getAttribute("aria-label") ?? each.textContent ?? ""))
}

async function press(page: Page, buttons: string, name: string): Promise<void> {
  const place = (await namesOf(page, buttons)).indexOf(name)
  await page.$$eval(buttons, (all, place) => (all[place] as HTMLElement | undefined)?.click(), place)
}
