// The Program monitor in a real page, with a film that a test writes, a mouse and keys.

import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { vi } from "vitest"
import type { Point } from "../../../runtime/draw/matrix"
import { openView } from "../../test-view/open-view"

export interface TestMonitor {
  page: Page
  /** Shows another film, given as what stands in its scene. */
  show(scene: string, props?: string): Promise<void>
  source(): Promise<string>
  /** Waits until the source says it. */
  written(expected: string | RegExp): Promise<string>
  /** Selects an element and puts it in the middle, at a zoom of the picture. */
  look(id: string, zoom: number): Promise<void>
  /** The middle of where an element shows. */
  middle(id: string): Promise<Point>
  drag(from: Point, to: Point, keys?: readonly ("Shift" | "Alt" | "Control")[]): Promise<void>
  selected(): Promise<string[]>
  close(): Promise<void>
}

export async function openMonitor(view = "canvas"): Promise<TestMonitor> {
  const { page, close } = await openView(view, { width: 1000, height: 700 })
  const dir = await page.evaluate(() => __pelmorEditor.project()!.info()!.dir)
  const file = join(dir, "index.tsx")
  const source = () => readFile(file, "utf8")
  let films = 0
  const drawn = () => page.evaluate(() => new Promise((end) => requestAnimationFrame(() => requestAnimationFrame(end))))
  const middle = async (id: string) => {
    await drawn()
    const source = `index.tsx:${id}`
    // A build that has just come on show is not drawn yet.
    const seen = await page.waitForFunction(
      (source) => {
        const bounds = __pelmorEditor.project()!.canvas()!.bounds(source)
        return bounds && { x: bounds.x + bounds.w / 2, y: bounds.y + bounds.h / 2 }
      },
      {},
      source,
    )
    return (await seen.jsonValue())!
  }
  return {
    page,
    close,
    source,
    middle,
    async show(scene, props = "") {
      const name = `Film ${++films}`
      await writeFile(
        file,
        `export default () => (
  <stage id="stage">
    <scene id="main" name="${name}" width={1920} height={1080} ${props}>
      ${scene}
    </scene>
  </stage>
)
`,
      )
      await page.waitForFunction((name) => __pelmorEditor.project()!.picture.scene()?.props.name === name, {}, name)
      await page.evaluate(() => __pelmorEditor.project()!.canvas()!.fit())
      await drawn()
    },
    async written(expected) {
      await vi.waitFor(async () => {
        const text = await source()
        if (typeof expected === "string" ? !text.includes(expected) : !expected.test(text)) {
          throw new Error(`The source doesn't say ${expected}, but:\n${text}`)
        }
      })
      return source()
    },
    async look(id, zoom) {
      await page.evaluate((source) => {
        const project = __pelmorEditor.project()!
        project.selection.select(source)
        project.canvas()!.fitSelection()
      }, `index.tsx:${id}`)
      await page.evaluate((zoom) => __pelmorEditor.project()!.canvas()!.zoomTo(zoom), zoom)
      await drawn()
    },
    async drag(from, to, keys = []) {
      for (const key of keys) await page.keyboard.down(key)
      await page.mouse.move(from.x, from.y)
      await page.mouse.down()
      // A new build may come on show while the button is held.
      await page.evaluate(() => __pelmorEditor.project()!.build.remount())
      await page.mouse.move(to.x, to.y, { steps: 5 })
      await drawn()
      await page.mouse.up()
      for (const key of keys) await page.keyboard.up(key)
      await drawn()
    },
    selected: () =>
      page.evaluate(() =>
        __pelmorEditor
          .project()!
          .selection.sources()
          .map((source) => source.split(":")[1]!),
      ),
  }
}
