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
  editor = await startTestEditor({ size: { width: 1920, height: 900 } })
  const film = join(editor.home, "The long shore")
  await makeSampleFilm(film)
  const { id } = await editor.projects.open(film)
  page = await editor.open(id)
})
afterAll(() => editor.close())

/** The controls on show that a screen reader can't name, each with the nearest thing around it that it can. */
async function nameless(): Promise<string[]> {
  const session = await page.createCDPSession()
  const { nodes } = await session.send("Accessibility.getFullAXTree")
  await session.detach()
  const byId = new Map(nodes.map((node) => [node.nodeId, node]))
  const shown = nodes.filter(({ ignored, role }) => !ignored && CONTROLS.has(role?.value))
  expect(shown.length).toBeGreaterThan(2)
  return shown
    .filter(({ name }) => !name?.value)
    .map((node) => {
      let around = byId.get(node.parentId!)
      while (around && !around.name?.value) around = byId.get(around.parentId!)
      return `${node.role!.value} in ${around?.name?.value}`
    })
}

/** Words on a plain ground that stand out less than 4.5 to 1. Greyed out ones and pictures made of letters may. */
const faint = () =>
  page.evaluate(() => {
    /** Red, green, blue and opacity. */
    const colorOf = (text: string) => [...text.matchAll(/[\d.]+/g)].map(Number).concat(1).slice(0, 4)
    const over = (color: number[], ground: number[]) =>
      color.map((part, i) => part * color[3]! + ground[i]! * (1 - color[3]!))
    const light = (color: number[]) => {
      const [red, green, blue] = color.map((part) => (part / 255) ** 2.2)
      return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05
    }
    function groundOf(element: Element | null): number[] | undefined {
      if (!element) return [0, 0, 0, 1]
      const { backgroundColor, backgroundImage } = getComputedStyle(element)
      if (backgroundImage !== "none") return undefined
      // The marks of a ruler carry words, but don't lie behind them.
      const own = element.clientWidth > 1 ? colorOf(backgroundColor) : [0, 0, 0, 0]
      const behind = own[3] === 1 ? own : groundOf(element.parentElement)
      return behind && over(own, behind)
    }
    const isSeen = { visibilityProperty: true, opacityProperty: true }
    return [...document.querySelectorAll("body *:not(svg *)")].flatMap((element) => {
      const words = [...element.childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE)
      const text = words.map(({ textContent }) => textContent!.trim()).join("")
      if (!text || !element.checkVisibility(isSeen)) return []
      const ground = groundOf(element)
      const isGrey = element.closest(":disabled, label:has(:disabled), [aria-disabled=true], [aria-hidden=true]")
      if (!ground || isGrey) return []
      const lights = [light(over(colorOf(getComputedStyle(element).color), ground)), light(ground)]
      return Math.max(...lights) / Math.min(...lights) < 4.5 ? [`"${text}" is too faint`] : []
    })
  })

test("every control of each layout, panel, page and dialog has a name for a screen reader, and words to be read", async () => {
  const lacking: Record<string, string[]> = {}
  const look = async (place: string) => {
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn))))
    const found = [...(await nameless()), ...(await faint())]
    if (found.length > 0) lacking[place] = found
  }
  await page.evaluate(() => __pelmorEditor.project()!.selection.set(["index.tsx:dusk"]))
  for (const places of ["Panels", "Layouts", "Pages and panels"]) {
    const buttons = await page.$$(`[aria-label="${places}"] button`)
    expect(buttons.length).toBeGreaterThan(4)
    // The last ones first: the first one of the activity bar leaves the project.
    for (const button of buttons.reverse()) {
      await button.evaluate((button) => button.click())
      await look(await button.evaluate((button) => button.getAttribute("aria-label") ?? button.textContent!))
    }
  }
  await pressKeys(page, "Control+k")
  await look("search")
  await pressKeys(page, "Escape")
  await pressKeys(page, "Control+Alt+k")
  await look("shortcuts")
  await pressKeys(page, "Escape")
  await pressKeys(page, "Control+Alt+n")
  await look("new project")
  expect(lacking).toEqual({})
})
