/*
 * Queues wishes under fake timers and checks the order in which ReadingOrder starts them.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { ReadingOrder, type Sight } from "./reading-order"

test("what is seen is read first, what is gone not at all, and what takes long holds up nothing", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const order = new ReadingOrder(1)
  const read: string[] = []
  // Without a viewer each call gets a new object, so two looks at one name both count, and "seen"
  // wins.
  const ask = (name: string, where: ReturnType<Sight["where"]>, by: object = {}) =>
    order.ask(name, { by, where: () => where }, async () => {
      read.push(name)
      if (name === "slow") await new Promise(() => {})
    })
  const viewer = {}
  ask("scrolled away", "seen", viewer)
  ask("beside the view", "near")
  ask("passed", "gone")
  ask("slow", "seen")
  ask("in two places", "gone")
  ask("in two places", "seen")
  // The same viewer replaces its earlier look, so nobody sees this one by its turn.
  ask("scrolled away", "gone", viewer)
  await vi.advanceTimersByTimeAsync(1000)
  expect(read).toEqual(["slow"])
  await vi.advanceTimersByTimeAsync(2000)
  expect(read).toEqual(["slow", "in two places", "beside the view"])
})
