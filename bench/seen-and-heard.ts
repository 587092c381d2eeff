// What people see and hear of a playing film, by a recording of the screen and the loudspeaker: how many of its 30 frames
// a second, beside a bare page that plays the same footage; how far the picture and a second sound are from the clip's own
// sound; and where a voice-over lands that was spoken to it. It runs the built app, on Debian with the packages xvfb and
// pulseaudio.
import { execFile } from "node:child_process"
import { readdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { pathToFileURL } from "node:url"
import { promisify } from "node:util"
import type { Page } from "puppeteer-core"
import { ffmpegPath } from "../src/main/media/ffmpeg"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { median } from "./figures/measure"
import { beginnings, nearest, openAudience, type Watched } from "./playing/audience"

const SECONDS = 5
const ROUNDS = 3
/** Each time the display's frames lie otherwise to those of the film, by up to 16 ms. */
const PLAYS = 9

const from = (source: string) => ["-f", "lavfi", "-i", source]
const MEDIA = {
  // With a patch in its middle that is a bit brighter on each frame.
  "counted.mp4": [
    ...from("testsrc2=s=1280x720:r=30:d=8"),
    ...from("nullsrc=s=8x8:r=30:d=8,format=yuv420p,geq=lum='40+8*mod(N,20)':cb=128:cr=128,scale=240:240"),
    ...["-filter_complex", "[0][1]overlay=(W-w)/2:(H-h)/2,format=yuv420p"],
  ],
  // White in the middle of each second, and a tone with it.
  "flashes.mp4": [
    ...from("color=black:s=1280x720:r=30:d=8,drawbox=color=white:t=fill:enable='between(mod(t,1),0.49,0.69)'"),
    ...from("aevalsrc='0.5*sin(2*PI*1000*t)*between(mod(t,1),0.5,0.7)':s=48000:d=8"),
    ...["-pix_fmt", "yuv420p"],
  ],
  "tone.wav": from("aevalsrc='0.5*sin(2*PI*1000*t)':s=48000:d=0.1"),
}
const CLIP = `<video src="counted.mp4" width={1280} height={720} />`
const FILMS = {
  "one clip": CLIP,
  "two clips with a title": `
    ${CLIP}
    <video src="counted.mp4" x={860} y={460} width={384} height={216} sourceIn={1} />
    <text x={80} y={560} fontSize={64} color="white">The long shore</text>`,
  "a graded clip": `
    <video src="counted.mp4" width={1280} height={720}>
      <colorGrade exposure={0.2} temperature={15} />
    </video>`,
}
const FLASHES = `<video src="flashes.mp4" width={1280} height={720} />`
/** Two tones join the clip's own ones, so much later than the one before. */
const JOINS_AFTER = 0.7
const JOINED = [1, 3].map((second) => `<audio src="tone.wav" start={${second + 0.5 + JOINS_AFTER}} />`).join("")

// The app says a lot.
const print = console.log
console.log = console.warn = () => {}

const audience = await openAudience()
const editor = await startTestEditor({ isVisible: true })
const { page, file } = await editor.openFilm(filmOf(CLIP), MEDIA)
await page.setViewport(null)
await page.browserContext().setPermission("*", { permission: { name: "microphone" }, state: "granted" })
const bare = await page.browser().newPage()
await bare.setViewport(null)
await bare.goto(pathToFileURL(join(dirname(file), "assets/counted.mp4")).href)

for (const [name, elements] of Object.entries(FILMS)) {
  await show(elements)
  // Other programs only take frames away.
  const most = { film: 0, bare: 0 }
  for (let round = 0; round < ROUNDS; round++) {
    most.film = Math.max(most.film, await framesSeen(page, playFilm))
    most.bare = Math.max(most.bare, await framesSeen(bare, playBare))
  }
  print(`${name}: ${most.film.toFixed(1)} of 30 frames a second seen, ${most.bare.toFixed(1)} in a bare page`)
}

await show(FLASHES + JOINED)
const [pictures, tones]: [number[], number[]] = [[], []]
for (let round = 0; round < PLAYS; round++) {
  const { picture, sound } = await watch(page, playFilm)
  const heard = beginnings(sound, -40)
  pictures.push(median(beginnings(picture, 128).map((at) => at - nearest(heard, at))))
  const gaps = heard.slice(1).map((at, i) => at - heard[i]!)
  tones.push(...gaps.filter((gap) => Math.abs(gap - JOINS_AFTER) < 0.1).map((gap) => gap - JOINS_AFTER))
}
print(`picture against sound: ${ms(pictures)} late; another sound: ${ms(tones)} late (a display frame is 17 ms)`)

const takes: number[] = []
for (let round = 0; round < ROUNDS; round++) takes.push(...(await recordTake()))
print(`a recorded take against what was heard: ${ms(takes)} late`)
await editor.close()
await audience.leave()
process.exit()

function ms(seconds: readonly number[]): string {
  return `${(1000 * median(seconds)).toFixed(0)} ms`
}

function filmOf(elements: string): string {
  return `export default () => (
    <stage><scene id="main" width={1280} height={720} fps={30} fill="#000" active>${elements}</scene></stage>
  )`
}

/** Has the editor show another film. */
async function show(elements: string): Promise<void> {
  await page.bringToFront()
  const built = page.evaluate(async () => {
    const project = __pelmorEditor.project()!
    await new Promise<void>((built) => {
      const stop = project.build.onMounted(() => {
        stop()
        built()
      })
    })
  })
  await writeFile(file, filmOf(elements))
  await built
  await sleep(3000)
}

/** Watches the middle of the largest picture in the page. */
async function watch(page: Page, play: (seconds: number) => Promise<void>): Promise<Watched> {
  await page.bringToFront()
  const [x, y] = await page.evaluate(() => {
    const pictures = Array.from(document.querySelectorAll("canvas, video"), (each) => each.getBoundingClientRect())
    const [{ left, top, width, height }] = pictures.sort((a, b) => b.width * b.height - a.width * a.height) as [DOMRect]
    return [screenX + left + width / 2, screenY + outerHeight - innerHeight + top + height / 2] as const
  })
  return audience.watch(x, y, () => page.evaluate(play, SECONDS))
}

async function playFilm(seconds: number): Promise<void> {
  const project = __pelmorEditor.project()!
  project.playback.setTime(0)
  project.playback.play()
  await new Promise((later) => setTimeout(later, 1000 * seconds))
  project.playback.pause()
}

async function playBare(seconds: number): Promise<void> {
  const film = document.querySelector("video")!
  film.currentTime = 0
  await film.play()
  await new Promise((later) => setTimeout(later, 1000 * seconds))
  film.pause()
}

async function framesSeen(page: Page, play: (seconds: number) => Promise<void>): Promise<number> {
  const { picture } = await watch(page, play)
  const frames = picture.filter(({ value }, i) => i > 0 && value !== picture[i - 1]!.value)
  // Playback takes a moment to begin.
  const [from, to] = [frames[0]!.at + 0.5, frames[0]!.at + SECONDS - 0.5]
  return frames.filter(({ at }) => at >= from && at < to).length / (to - from)
}

/** Records as a voice-over what the loudspeaker plays; gives how much later each tone lies than the clip's own. */
async function recordTake(): Promise<number[]> {
  await show(FLASHES)
  const source = await readFile(file, "utf8")
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(0))
  await (await page.waitForSelector('[aria-label="Record a voice-over"]'))!.click()
  await page.waitForFunction((end) => __pelmorEditor.project()!.playhead.time() > end, {}, SECONDS)
  await page.click('[aria-label="Stop voice-over recording"]')
  let edited = source
  while (!edited.includes("Voice-over")) {
    await sleep(200)
    edited = await readFile(file, "utf8")
  }
  const [, name, start] = /(Voice-over \d+\.wav)" start=\{([\d.]+)}/.exec(edited)!
  const folder = dirname(file)
  const take = (await readdir(folder, { recursive: true })).find((path) => path.endsWith(name!))!
  const toSamples = ["-v", "error", "-i", join(folder, take), "-ac", "1", "-ar", "48000", "-f", "f32le", "-"]
  const options = { encoding: "buffer", maxBuffer: 1 << 28 } as const
  const { stdout } = await promisify(execFile)(ffmpegPath(), toSamples, options)
  const samples = new Float32Array(new Uint8Array(stdout).buffer)
  const sound = Array.from(samples, (sample, i) => ({ at: Number(start) + i / 48_000, value: Math.abs(sample) }))
  return beginnings(sound, 0.01).map((at) => (at % 1) - 0.5)
}
