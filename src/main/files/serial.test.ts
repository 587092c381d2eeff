import { setTimeout as sleep } from "node:timers/promises"
import { expect, test } from "vitest"
import { serial } from "./serial"

test("tasks of one key run in order, one at a time, past a failure; other keys do not wait", async () => {
  const seen: string[] = []
  const task = (name: string, ms: number) => async () => {
    seen.push(`${name} starts`)
    await sleep(ms)
    seen.push(`${name} ends`)
    if (name === "first") throw new Error("first failed")
    return name
  }
  const all = [
    serial("a", task("first", 20)),
    serial("a", task("second", 0)),
    serial("a", () => "third, at once"),
    serial("b", task("other", 5)),
  ]
  expect(seen).toEqual([])
  expect(await Promise.allSettled(all)).toMatchObject([
    { reason: { message: "first failed" } },
    { value: "second" },
    { value: "third, at once" },
    { value: "other" },
  ])
  expect(seen).toEqual(["first starts", "other starts", "other ends", "first ends", "second starts", "second ends"])
})
