/*
 * Opens a sample film, steps through the window's layouts, panels, pages and some dialogs, and at
 * each stop reads the browser's accessibility tree for controls without a name. What is lacking is
 * gathered by place and compared only at the end, so one run reports all of it.
 */
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { makeSampleFilm } from "../../test-view/sample-film"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

/** What people can take hold of, as a screen reader knows it. */
const CONTROLS = new Set(
  "button checkbox combobox dialog link listbox menu menuitem menuitemcheckbox option radio searchbox slider spinbutton switch tab tablist textbox tree treeitem".split(
    " ",
  ),
)

let editor: TestEditor
let page: Page

beforeAll(async () => {
  editor = await startTestEditor()
  const film = join(editor.home, "The long shore")
  await makeSampleFilm(film)
  const { id } = await editor.projects.open(film)
  page = await editor.open(id)
  await page.setViewport({ width: 1440, height: 900 })
})
afterAll(() => editor.close())

/** The controls on show that a screen reader can't name, each with the nearest thing around it that it can. */
async function nameless(): Promise<string[]> {
  const session = await page.createCDPSession()
  const { nodes } = await session.send("Accessibility.getFullAXTree")
  await session.detach()
  // The tree arrives as a flat list whose nodes know only the id of their parent, so climbing
  // needs this map.
  const byId = new Map(nodes.map((node) => [node.nodeId, node]))
  const shown = nodes.filter(({ ignored, role }) => !ignored && CONTROLS.has(role?.value))
  // Guards against passing for the wrong reason: a page with hardly any controls would have no
  // nameless ones either.
  expect(shown.length).toBeGreaterThan(2)
  return shown
    .filter(({ name }) => !name?.value)
    .map((node) => {
      let around = byId.get(node.parentId!)
      // Climbs to the nearest ancestor with a name. If there is none the loop ends above the root,
      // and the entry reads like `button in undefined`.
      while (around && !around.name?.value) around = byId.get(around.parentId!)
      return `${node.role!.value} in ${around?.name?.value}`
    })
}

test("a screen reader finds a name for every control of each layout, panel, page and dialog", async () => {
  const lacking: Record<string, string[]> = {}
  const look = async (place: string) => {
    // An animation frame runs before the browser paints and the timeout after it, so the tree is
    // read once the change is drawn.
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn))))
    const found = await nameless()
    if (found.length > 0) lacking[place] = found
  }
  await page.evaluate(() => __pelmorEditor.project()!.setSelection(["index.tsx:dusk"]))
  for (const places of ["Panels", "Layouts", "Pages and panels"]) {
    const buttons = await page.$$(`[aria-label="${places}"] button`)
    expect(buttons.length).toBeGreaterThan(4)
    // The last ones first: the first one of the activity bar leaves the project.
    for (const button of buttons.reverse()) {
      // Clicks from within the page, so the button need not be scrolled into view or free of what
      // lies over it.
      await button.evaluate((button) => button.click())
      await look(await button.evaluate((button) => button.getAttribute("aria-label") ?? button.textContent!))
    }
  }
  await pressKeys(page, "Control+k")
  await look("search")
  // Closes the dialog, so the next one isn't reported together with it.
  await pressKeys(page, "Escape")
  await pressKeys(page, "Control+Alt+k")
  await look("shortcuts")
  await pressKeys(page, "Escape")
  await pressKeys(page, "Control+Alt+n")
  await look("new project")
  expect(lacking).toEqual({})
})
