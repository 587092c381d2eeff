/*
 * Drives the shader runner in a browser page and checks the pixels, sentences and states that come
 * back. A run answers with its pixels at once; what the GPU refused shows when the test asks for
 * `settled`. One page serves the tests, except the one that crashes the GPU process. Its device,
 * programs and unsettled runs pass from test to test, so a failure that nobody waited for surfaces
 * in the next test that settles.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { HeldGraphics } from "../../../main/windows/held-graphics"
import { LOOKS, MASK_VIEWS } from "../../../runtime/grade/choices"
import { HUE_CURVES, TONE_CURVES } from "../../../runtime/grade/curves"
import { GRADE_NUMBERS } from "../../../runtime/grade/numbers"
import { GRADE_SECTIONS } from "../../../runtime/grade/sections"
import type { Props } from "../../../runtime/scene/node"
import type { Page } from "../../../shell/shell"
import { type DrawingPage, openDrawingPage } from "../../gallery/test-drawing-page"
import type { Picture, shaderPage } from "./test-page"

let page: DrawingPage<typeof shaderPage>
beforeAll(async () => {
  page = await openDrawingPage<typeof shaderPage>("src/renderer/host/shaders/test-page.ts")
})
afterAll(() => page?.close())

const shader = (body: string, ...declarations: string[]) =>
  [...declarations, `@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {\n${body}\n}`].join("\n")

const RED: Picture = { width: 1, height: 1, data: [255, 0, 0, 255] }
const TINTED = shader("return vec4f(tint, 1.0);", "@group(1) @binding(0) var<uniform> tint: vec3f;")
const GREEN = { tint: "#00ff00" }

test("a shader gets the pixels beneath, its frame and its uniforms, and writes straight alpha", async () => {
  const picture = { width: 2, height: 1, data: [255, 0, 0, 128, 0, 0, 255, 255] }
  // Blue and red change places, so an untouched picture can't pass. In the first pixel red 255
  // comes out as blue, green is a quarter of 255, since the page's clock stands at 1 of 4, and
  // alpha is 128 * 0.5 = 64.
  const swapped = shader(
    "let c = source(uv); return vec4f(c.b, pelmor.progress, c.r, c.a * gain);",
    "@group(1) @binding(2) var<uniform> gain: f32;",
  )
  expect(await page.ask("run", swapped, picture, { gain: 0.5 })).toEqual([0, 64, 255, 64, 255, 64, 0, 128])
  await page.ask("settled")
})

// The pictures are 1, 2 and 3 pixels wide in turns, so the canvas and the texture beneath change
// size between runs of one task. Program i paints red i / 255.
test("a frame can use a hundred shaders", async () => {
  expect(await page.ask("runAll", 100)).toEqual(Array.from({ length: 100 }, (_, i) => i))
})

/** Numbers from 0 to 1, the same on each run. */
function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    // `Math.imul` keeps the low 32 bits and `>>> 0` makes the sum unsigned, so the quotient stays
    // below 1. The list indexes and bytes drawn from it rely on that.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

test("a grade on the GPU is the reference arithmetic, for any settings", async () => {
  const random = randomFrom(1)
  const some = <T>(list: readonly T[], share: number) => list.filter(() => random() < share)
  const one = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]
  const byte = () => Math.floor(random() * 256)
  const differences: [number, Props][] = []
  for (let i = 0; i < 150; i++) {
    const props: Props = { look: one(LOOKS), hslShowMask: one(["off", ...MASK_VIEWS]) }
    for (const { prop, min, max } of some(GRADE_NUMBERS, 0.4)) props[prop] = min + random() * (max - min)
    for (const { id } of some(GRADE_SECTIONS, 0.5)) props[id] = random() < 0.7
    for (const curve of some([...TONE_CURVES, ...HUE_CURVES], 0.3)) {
      props[curve] = [0, 0, 0].map(() => [random(), random()])
    }
    // Sharpening looks at a pixel's neighbours, and changes nothing where they are the same.
    const flat = [byte(), byte(), byte()]
    const pixel = () => (props.sharpen ? flat : [byte(), byte(), byte()])
    const picture = { width: 16, height: 9, data: Array.from({ length: 144 }, () => [...pixel(), 255]).flat() }
    differences.push([await page.ask("gradeDifference", props, picture), props])
  }
  // Rounding to whole channel values can alone make a difference of 0.5, which leaves 0.1 for the
  // arithmetic.
  expect(differences.filter(([difference]) => difference > 0.6)).toEqual([])
})

test.each([
  ["The shader does not compile: line 3: unresolved value 'nope'.", shader("let a = 1.0;\nreturn nope;")],
  [
    "The shader declares 12 uniform bindings, and this GPU holds 11; put them in one struct.",
    shader(
      "return vec4f();",
      ...Array.from({ length: 12 }, (_, i) => `@group(1) @binding(${i}) var<uniform> u${i}: f32;`),
    ),
  ],
  [
    /^The shader does not link: [^\n]+[^.\n]\. Its main must take @location\(0\) uv: vec2f and return @location\(0\) vec4f\./,
    "@fragment fn main(@location(4) uv: vec2f) -> @location(0) vec4f { return vec4f(uv, 0, 1); }",
  ],
  ["The shader has no fragment entry point", "fn main() {}"],
])("%s", async (sentence, source) => {
  await expect(page.ask("run", source, RED)).rejects.toThrow(sentence)
  expect(await page.ask("state", source)).toMatch(sentence)
})

test("a run that the GPU refuses is told of when the frame is waited for, whatever came after it", async () => {
  // The added comment makes another source, so destroying this program's buffers leaves TINTED
  // working.
  const spoilt = `${TINTED}// to be spoilt`
  await page.ask("run", spoilt, RED, GREEN)
  await page.ask("settled")
  await page.ask("breakUniforms", spoilt)
  // Writing to a destroyed buffer is a validation error, which the runner's error scope catches,
  // so this call still resolves. The good run after it must not cover up the refusal.
  await page.ask("run", spoilt, RED, GREEN)
  await page.ask("run", TINTED, RED, GREEN)
  await expect(page.ask("settled")).rejects.toThrow("The shader's frame failed on the GPU: ")
  // Settling takes the list of runs before it waits, so a failure is told once.
  await page.ask("settled")
})

test("a run that can't begin leaves nothing behind", async () => {
  // A single number doesn't fill a vec3f: packing the uniforms throws before the canvas is resized
  // or an error scope opened.
  await expect(page.ask("run", TINTED, RED, { tint: 1 })).rejects.toThrow("pass 3 finite numbers or a colour string.")
  await expect(page.ask("run", TINTED, { width: 0, height: 0, data: [] }, GREEN)).rejects.toThrow()
  expect(await page.ask("run", TINTED, RED, GREEN)).toEqual([0, 255, 0, 255])
  await page.ask("settled")
})

test("a lost device fails its frame, and the next one gets a new device", async () => {
  await page.ask("run", TINTED, RED, GREEN)
  // The device goes after the run but before anyone waits for it, so settling finds that it is no
  // longer the current one.
  await page.ask("loseDevice", TINTED)
  await expect(page.ask("settled")).rejects.toThrow(
    /^The shader's frame was not finished: the GPU device was lost \(.+\)\. Run this again\./,
  )
  expect(await page.ask("run", TINTED, RED, GREEN)).toEqual([0, 255, 0, 255])
  await page.ask("settled")
})

test("a shader without end is ended and never run again, and all others go on", async () => {
  // What draws it starts anew, so no other test may use it.
  const page = await openDrawingPage<typeof shaderPage>("src/renderer/host/shaders/test-page.ts", { hasDisk: true })
  const session = await page.page.browser().target().createCDPSession()
  const window = {
    get isGone() {
      return page.page.isClosed()
    },
    restartGraphics: () => void session.send("Browser.crashGpuProcess"),
  } as Page
  const graphics = new HeldGraphics()
  page.browser.loopback.calls.handle("app:shaders-run", (_caller, isRunning: boolean) =>
    graphics.hear(window, isRunning, 4000),
  )
  // `a` starts at 0 or above and is only added to, so the condition to break is never met.
  const endless = shader("var a = uv.x; loop { a += 0.1; if (a < 0.0) { break; } } return vec4f(a);")
  await page.ask("run", TINTED, RED, GREEN)
  await page.ask("run", endless, RED)
  await expect(page.ask("settled")).rejects.toThrow("The shader's frame was not finished")
  await vi.waitFor(() => expect(page.ask("state", endless)).resolves.toMatch("The shader took so long"))
  // TINTED ran in the same frame but isn't blamed: it is compiled again for the new device.
  expect(await page.ask("state", TINTED)).toBe("compiling")
  expect(await page.ask("run", TINTED, RED, GREEN)).toEqual([0, 255, 0, 255])
  await page.ask("settled")
  await page.close()
})

test("a machine without a GPU is asked again after a while", async () => {
  await page.ask("loseDevice", TINTED)
  const failure = (why: string) =>
    `WebGPU is not available, so this GPU pass cannot render: ${why}. Remove the element, or run on a machine whose GPU supports WebGPU.`
  await page.ask("pretend", { gpu: "none" })
  await expect(page.ask("run", TINTED, RED, GREEN)).rejects.toThrow(failure("this window has no navigator.gpu"))
  // `msLater` is added to the real clock, not to the last call's. At 9 seconds the first failure
  // still stands although the GPU has changed; at 11 the page asks again. `isSlow` ends waits of
  // 10 seconds or more at once, so the silent adapter costs no real time.
  await page.ask("pretend", { gpu: "silent", isSlow: true, msLater: 9_000 })
  expect(await page.ask("state", TINTED)).toBe(failure("this window has no navigator.gpu"))
  await page.ask("pretend", { gpu: "silent", isSlow: true, msLater: 11_000 })
  await expect(page.ask("run", TINTED, RED, GREEN)).rejects.toThrow(failure("no adapter answered in time"))
  await page.ask("pretend", { msLater: 22_000 })
  expect(await page.ask("state", TINTED)).toBe("compiling")
  expect(await page.ask("run", TINTED, RED, GREEN)).toEqual([0, 255, 0, 255])
  expect(await page.ask("state", TINTED)).toBe("ready")
})

test("the oldest program makes room when there are too many", async () => {
  expect(await page.ask("state", 7)).toBe("A <shaderPaint> needs a wgsl prop holding its WGSL source.")
  // Sources that fail take up places too. After 257 of them number_0 is gone and number_1 still
  // known, so 256 are kept.
  for (let i = 0; i < 257; i++) await page.ask("state", `fn number_${i}() {}`)
  // This one goes first, since asking for number_0 takes it in again and could push out another.
  expect(await page.ask("state", "fn number_1() {}")).toContain("no fragment entry point")
  expect(await page.ask("state", "fn number_0() {}")).toBe("compiling")
})
