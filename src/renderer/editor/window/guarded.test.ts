/*
 * Brings one of the two panels to its error by real clicks, and reads the text of both sections
 * before and after it is opened again.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import type { OpenView } from "../../test-view/open-on-film"
import { openView } from "../../test-view/open-view"

let view: OpenView
beforeAll(async () => {
  view = await openView("guarded")
})
afterAll(() => view?.close())

const press = (words: string) => view.page.locator(`button ::-p-text(${words})`).click()
const texts = () => view.page.$$eval("section", (sections) => sections.map(({ textContent }) => textContent))

test("a panel that fails says so, the others work on, and it opens again", async () => {
  // A button is found by the count it shows; the third press makes that 3, which throws.
  for (const count of [0, 1, 2]) await press(`Left ${count}`)
  await press("Right 0")
  const fault = "Left stopped with an error.Three is too many.Open Again"
  expect(await texts()).toEqual([`${fault}Left anew`, "Right 1Right anew"])
  // Still at 3, the panel would fail again at once.
  await press("Left anew")
  await press("Open Again")
  expect(await texts()).toEqual(["Left 0Left anew", "Right 1Right anew"])
})
