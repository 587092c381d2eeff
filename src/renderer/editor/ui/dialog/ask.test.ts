/*
 * Checks that a replaced question resolves to false, and that answering it again later doesn't
 * close the one that took its place.
 */
import { expect, test } from "vitest"
import { ask, question } from "./ask"

test("a second question answers the first no, and stays open until it is answered itself", async () => {
  const first = ask({ title: "First?", confirm: "Yes" })
  const old = question()!
  const second = ask({ title: "Second?", confirm: "Yes" })
  expect(await first).toBe(false)
  old.answer(true)
  expect(question()?.title).toBe("Second?")
  question()!.answer(true)
  expect(await second).toBe(true)
  expect(question()).toBeNull()
})
