import { expect, test, vi } from "vitest"
import { serial } from "./serial"

test("tasks of one key run in order, one at a time, past a failure; other keys do not wait", async () => {
  const seen: string[] = []
  const task = (name: string, until?: () => Promise<void>) => async () => {
    seen.push(`${name} starts`)
    await until?.()
    seen.push(`${name} ends`)
    if (name === "first") throw new Error("first failed")
    return name
  }
  const all = [
    serial(
      "a",
      task("first", () => vi.waitFor(() => expect(seen).toContain("other ends"))),
    ),
    serial("a", task("second")),
    serial("a", () => "third, at once"),
    serial("b", task("other")),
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
