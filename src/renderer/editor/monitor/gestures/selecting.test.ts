import { afterAll, beforeAll, expect, test } from "vitest"
import { openMonitor, type TestMonitor } from "../test-monitor"

let monitor: TestMonitor
beforeAll(async () => {
  monitor = await openMonitor()
  await monitor.show(`<rect id="left" x={100} y={100} width={300} height={200} fill="#804040" />
      <group id="pair" x={700} y={100}>
        <rect id="one" width={200} height={200} fill="#408040" />
        <text id="two" x={300} fontSize={60} color="white">Two</text>
      </group>`)
})
afterAll(() => monitor.close())

test("people work on groups as a whole until they go into them", async () => {
  const click = async (id: string, count = 1) => {
    const { x, y } = await monitor.middle(id)
    await monitor.page.mouse.click(x, y, { count })
    return monitor.selected()
  }
  expect(await click("one")).toEqual(["pair"])
  expect(await click("one", 2)).toEqual(["one"])
  expect(await click("two")).toEqual(["two"])
  expect(await click("left")).toEqual(["left"])

  await monitor.page.keyboard.down("Shift")
  expect(await click("one")).toEqual(["left", "pair"])
  expect(await click("left")).toEqual(["pair"])
  await monitor.page.keyboard.up("Shift")

  const [left, one] = [await monitor.middle("left"), await monitor.middle("one")]
  const below = { x: left.x - 20, y: left.y + 200 }
  await monitor.drag(below, { x: one.x, y: one.y })
  expect(await monitor.selected()).toEqual(["left", "pair"])
  expect(await click("left")).toEqual(["left"])
})

test("Escape takes a drag back, and leaving the picture ends it", async () => {
  const before = await monitor.source()
  const { x, y } = await monitor.middle("left")
  await monitor.page.mouse.move(x, y)
  await monitor.page.mouse.down()
  await monitor.page.mouse.move(x + 60, y + 40, { steps: 3 })
  expect((await monitor.middle("left")).x).toBeGreaterThan(x + 40)
  await monitor.page.keyboard.press("Escape")
  await monitor.page.mouse.up()
  expect(await monitor.middle("left")).toEqual({ x, y })
  expect(await monitor.selected()).toEqual(["left"])
  expect(await monitor.source()).toBe(before)

  await monitor.page.mouse.move(x, y)
  await monitor.page.mouse.down()
  await monitor.page.mouse.move(x, y - 20)
  await monitor.page.mouse.move(x, -50)
  await monitor.written(/id="left" x=\{\d+\} y=\{-?(?!100\})\d+\}/)
  await monitor.page.mouse.up()
})
