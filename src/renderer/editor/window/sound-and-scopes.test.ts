/*
 * Plays a film with known colours and a known loudness, and checks what the scopes, the meters and
 * the faders make of it. The bars end at 55 s while the sound runs on to 60, so there is a stretch
 * with sound but no bars. The tests share one page and one playhead, so each sets the time it
 * needs or relies on where the last one left it.
 */
import { readFile } from "node:fs/promises"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { VECTOR_EXTENT } from "../panels/scopes/counting"
import { scopePlaces } from "../panels/scopes/draw-scopes"
import { colorTargets } from "../panels/scopes/targets"
import { startTestEditor, type TestEditor } from "./test-editor"

const BARS = colorTargets(0.75)

const FILM = `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fps={25}>
${BARS.map(({ color, name }, i) => {
  const fill = color.map((channel) => (channel ? "bf" : "00")).join("")
  return `      <rect id="${name}" x={${i * 200}} width={200} height={720} end={55} fill="#${fill}" />\n`
}).join("")}      <audio id="tone" src="tone.wav" end={50} />
      <audio id="more" src="tone.wav" start={50} end={60} volume={-6} />
    </scene>
  </stage>
)
`

let editor: TestEditor
let page: Page
let file: string

beforeAll(async () => {
  editor = await startTestEditor()
  // A peak of -23 dBFS is an amplitude of about 0.071. With the same 1 kHz sine on both sides, the
  // loudness reads -23 LUFS, too.
  const side = `${10 ** (-23 / 20)}*sin(2*PI*1000*t)`
  const tone = ["-f", "lavfi", "-i", `aevalsrc=exprs=${side}|${side}:s=48000:d=60`, "-c:a", "pcm_f32le"]
  ;({ page, file } = await editor.openFilm(FILM, { "tone.wav": tone }))
  await page.waitForFunction(() => __pelmorEditor.project()?.timeline.audioLanes()[0]?.clips.length === 2)
})
afterAll(() => editor.close())

test("colour bars light up in their boxes of the vectorscope, and go dark when the playhead leaves them", async () => {
  await (await page.waitForSelector(`nav [aria-label="Scopes"]`))!.click()
  const scopes = (await page.waitForSelector(`canvas[aria-label^="Waveform and vectorscope"]`))!
  const { width, height } = (await scopes.boundingBox())!
  const [, place] = scopePlaces(width, height)
  const scale = (Math.min(place.width, place.height) - 16) / 2 / VECTOR_EXTENT
  // `cb` goes to the right of the middle and `cr` upwards, hence the minus: canvas rows count
  // downwards. The places are measured in the box on the page but used as canvas pixels, so the
  // two must have the same size.
  const spots = BARS.map(({ cb, cr }) => [
    place.x + place.width / 2 + cb * scale,
    place.y + place.height / 2 - cr * scale,
  ])
  const light = () =>
    scopes.evaluate((canvas, spots) => {
      const ctx = (canvas as HTMLCanvasElement).getContext("2d")!
      // Takes the brightest green value of three by three pixels, so that a spot may be off by one
      // pixel. Of the four values of a pixel, green is the one at index 1.
      return spots.map(([x, y]) =>
        Math.max(...ctx.getImageData(x! - 1, y! - 1, 3, 3).data.filter((_, i) => i % 4 === 1)),
      )
    }, spots)
  // The dimmest spot has to be bright here, and below the brightest one has to be dark, so one bar
  // can't hide behind the others.
  await vi.waitFor(async () => expect(Math.min(...(await light()))).toBeGreaterThan(100))
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(57))
  await vi.waitFor(async () => expect(Math.max(...(await light()))).toBeLessThan(50))
})

test("the meters read a tone as loud as it is, and nothing once it stops", async () => {
  const readout = () => page.$eval(`[aria-label="Audio meters"] dl`, ({ textContent }) => textContent)
  const pause = () => page.evaluate(() => __pelmorEditor.project()!.playback.pause())
  // Pauses after a failure as well, or the film would go on playing into the next test.
  onTestFinished(pause)
  await vi.waitFor(async () => expect(await readout()).toBe("M- LUFSS- LUFSI- LUFSTP- dBTP"))
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(0))
  await page.evaluate(() => __pelmorEditor.project()!.playback.play())
  // A busy machine leaves gaps in the sound, at whose edges the true peak, which is held, rises.
  await vi.waitFor(async () => expect(await readout()).toMatch(/^M-23\.0 .*TP-2[0-3]\.\d dBTP$/), { interval: 100 })
  await pause()
  await vi.waitFor(async () => expect(await readout()).toBe("M- LUFSS- LUFSI- LUFSTP- dBTP"))
})

test("a lane's fader writes all its clips once it is let go, and nothing on Escape", async () => {
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(0))
  const before = await readFile(file, "utf8")
  await page.keyboard.down("Shift")
  await page.keyboard.press("6")
  await page.keyboard.up("Shift")
  const cap = (await page.waitForSelector(`[aria-label="A1 volume"]`))!
  const shown = () => cap.evaluate((slider) => Number(slider.getAttribute("aria-valuenow")))
  // Pulls the cap up by 10 pixels and keeps hold of it, so that the caller decides between letting
  // go and Escape.
  const pull = async () => {
    const { x, y, width, height } = (await cap.boundingBox())!
    await page.mouse.move(x + width / 2, y + height / 2)
    await page.mouse.down()
    await page.mouse.move(x + width / 2, y + height / 2 - 10)
    return shown()
  }
  await vi.waitFor(async () => expect(await shown()).toBe(0))
  expect(await pull()).toBeGreaterThan(0)
  await page.keyboard.press("Escape")
  await page.mouse.up()
  expect(await shown()).toBe(0)
  // The mouse is up by now, and letting go after Escape must not write.
  expect(await readFile(file, "utf8")).toBe(before)

  const pulled = await pull()
  await page.mouse.up()
  await page.keyboard.press("ArrowUp")
  // ArrowUp adds half a decibel to the pulled value. Pulled to 1.2, the first clip gets 1.7, and
  // the second, which began at -6, gets -4.3. Rounding to one decimal keeps binary fractions out
  // of the expected text.
  const db = Math.round((pulled + 0.5) * 10) / 10
  await vi.waitFor(async () => {
    const source = await readFile(file, "utf8")
    expect(source).toContain(`end={50} volume={${db}} />`)
    expect(source).toContain(`volume={${Math.round((db - 6) * 10) / 10}} />`)
  })
})
