import { setTimeout as sleep } from "node:timers/promises"
import type { Page } from "puppeteer-core"

/** Brings half a minute into view, however long the film, and lets the window come to rest. */
export async function showHalfMinute(page: Page): Promise<void> {
  await page.evaluate(() => {
    const panel = document.querySelector('[aria-label="Timeline"]')!
    const zoom = (deltaY: number) =>
      panel.dispatchEvent(new WheelEvent("wheel", { deltaY, ctrlKey: true, bubbles: true }))
    // In as far as it goes, which is 600 pixels for a second, and out to 20. A turn of the wheel counts for a quarter at most.
    for (let i = 0; i < 60; i++) zoom(-100)
    for (let i = 0; i < 20; i++) zoom(5 * Math.log(600 / 20))
  })
  await sleep(3000)
}
