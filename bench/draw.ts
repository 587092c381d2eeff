// Milliseconds per 1080p frame in a real browser, beside the bare canvas calls that the frame can't do without.
import { openDrawingPage } from "../src/renderer/gallery/test-drawing-page"
import type { drawPage } from "./pages/draw"

const page = await openDrawingPage<typeof drawPage>("bench/pages/draw.ts")
for (const name of await page.ask("subjects")) {
  const { drawn, bare } = await page.ask("measure", name)
  console.log(
    `${name.padEnd(10)} ${drawn.toFixed(2)} ms, bare ${bare.toFixed(2)} ms, ${(drawn / bare).toFixed(2)} times`,
  )
}
await page.close()
