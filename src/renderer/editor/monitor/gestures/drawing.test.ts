/*
 * Drives the drawing tools, the text tool and a drop from the library with a real page, and checks
 * what ends up in the source. One monitor is opened for all tests, and its film is set anew before
 * each. A test takes a tool, acts at places given in the scene's units, and waits for the source
 * to match.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { openMonitor, type TestMonitor } from "../test-monitor"

let monitor: TestMonitor
beforeAll(async () => {
  monitor = await openMonitor()
})
afterAll(() => monitor.close())

/** The frame fits into 976 pixels across, so its corner is at (12, 75.5) and a pixel of the monitor is 1.967 of its own. */
const SCALE = 976 / 1920
/**
 * Reckons from the middle of the frame's height, which shows at 350: the scene's (960, 540) is at
 * (500, 350) on the monitor.
 */
const inScene = (x: number, y: number) => ({ x: 12 + x * SCALE, y: 350 + (y - 540) * SCALE })
const take = (tool: string) => monitor.page.evaluate((tool) => __pelmorEditor.project()!.tools.setTool(tool), tool)

beforeEach(() => monitor.show(`<rect id="floor" y={900} width={1920} height={180} fill="#203040" />`))

test("a rectangle is drawn out, from any corner, and a click makes one of its own size", async () => {
  await take("rect")
  await monitor.drag(inScene(700, 500), inScene(300, 200))
  // Drawn from the bottom right to the top left, so x is 300 and the width 700 - 300 = 400. The
  // pattern allows for numbers that come out one off on the way through the scale.
  await monitor.written(
    /<rect x=\{(299|300)\} y=\{(199|200)\} width=\{(400|401)\} height=\{(300|301)\} fill="#3b82f6" start=\{0\} end=\{5\}/,
  )
  await take("rect")
  const at = inScene(1000, 300)
  await monitor.page.mouse.click(at.x, at.y)
  await monitor.written(/x=\{(999|1000)\} y=\{(299|300|301)\} width=\{200\} height=\{200\}/)
  expect(await monitor.page.evaluate(() => __pelmorEditor.project()!.tools.tool())).toBe("move")
})

test("a scene is drawn beside the last one, which it turns the monitor to", async () => {
  await take("scene")
  await monitor.drag(inScene(0, 0), inScene(1000, 500))
  // The band begins at the corner of the first scene, yet x is 2120: a further scene takes only
  // its size from the drawing.
  await monitor.written(
    /name="Scene 2" x=\{2120\} y=\{0\} width=\{(999|100[01])\} height=\{(499|50[01])\} fill="black"/,
  )
  await expect
    .poll(() => monitor.page.evaluate(() => __pelmorEditor.project()!.picture.scene()!.props.name))
    .toBe("Scene 2")
})

test("a text is placed with a click and typed at once, over its first words", async () => {
  await take("type")
  const at = inScene(400, 300)
  await monitor.page.mouse.click(at.x, at.y)
  // Fast hands don't wait for the text to be there.
  await monitor.page.keyboard.type("Far ")
  await monitor.page.waitForSelector('[aria-label="Text"]')
  await monitor.page.keyboard.type("away")
  await monitor.page.keyboard.press("Enter")
  // Typed after Enter, so it stands on a second line, which the source holds as an escaped line
  // break.
  await monitor.page.keyboard.type("and back")
  await monitor.page.keyboard.press("Escape")
  expect(await monitor.written("and back")).toMatch(/<text .*x=\{400\} y=\{\d+\}.*Far away\\nand back/)
})

test("a file of the library is added where it is dropped", async () => {
  const { x, y } = inScene(600, 400)
  await monitor.page.evaluate(
    (clientX, clientY) => {
      // Both events share this object, so the drop carries the same file and kind as the dragover
      // before it.
      const dataTransfer = new DataTransfer()
      dataTransfer.setData("application/x-pelmor-asset", "dusk.mp4")
      dataTransfer.setData("application/x-pelmor-kind", "video")
      const canvas = __pelmorEditor.project()!.canvas()!.frame()!
      for (const type of ["dragover", "drop"]) {
        canvas.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer, clientX, clientY }))
      }
    },
    x,
    y,
  )
  await monitor.written(/<video src="dusk\.mp4"/)
  await expect.poll(() => monitor.selected()).toHaveLength(1)
})
