// How near to the truth words lie, how fast speech is read, and what that costs the window and the main process.
// `node bench/run.mjs speech`, on the built app. With small models, it says nothing of how well words are understood.
import { execFileSync } from "node:child_process"
import { join } from "node:path"
import { monitorEventLoopDelay } from "node:perf_hooks"
import type { Page } from "puppeteer-core"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { installSmallModels } from "../src/main/models/small-models"
import { startTestSpeech, TWO_VOICES } from "../src/main/speech/test-speech"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { median, timed } from "./figures/measure"

const MINUTES = 4
const FRAMES = 300

const FILM = `export default () => <stage id="a"><scene id="main"><rect id="b" width={9} height={9} end={9} /></scene></stage>`

const speech = await startTestSpeech()
const { transcriber } = speech
const { path, spoken } = TWO_VOICES

const words = spoken.map(({ text }) => text)
/**
 * The words are given, so only their times are in question. Segments are flattened because word i
 * is compared with spoken word i: both lists need the same words in the same order.
 */
const aligned = (await transcriber.transcribe(path, { words })).segments.flatMap((segment) => segment.words)
const off = (edge: "start" | "end") => {
  // Sorted by number, so that a share of the list can be read off by index: of 200 errors, the one
  // at 190 stands for 95%.
  const errors = aligned.map((word, i) => Math.abs(word[edge] - spoken[i]![edge]) * 1000).sort((a, b) => a - b)
  return `half within ${median(errors).toFixed(0)} ms, 95% within ${errors[Math.floor(errors.length * 0.95)]!.toFixed(0)} ms`
}
console.log(`${words.length} words of a known text: starts ${off("start")}; ends ${off("end")}`)

const editor = await startTestEditor()
await installSmallModels(join(editor.home, "models"))
const { page } = await editor.openFilm(FILM)
const long = join(editor.home, "long.flac")
// The short recording is repeated without end, and "-t" cuts it at 4 × 60 = 240 s. "-stream_loop"
// is an option of the input and has to stand before its "-i".
await ffmpeg(["-stream_loop", "-1", "-i", path, "-t", String(MINUTES * 60), long])

// The figures to compare the later ones with: same page, same work, no speech being read.
await measure("Nothing to read", () => frames(page))
let isRead = false
/**
 * Not awaited yet, since the window is measured while this runs. The flag ends the loop below,
 * whose last round may reach a little past the end of the reading.
 */
const reading = timed(() => transcriber.transcribe(long, { speakers: 2 })).then((ms) => {
  isRead = true
  console.log(`${MINUTES} minutes with speakers: read in ${(ms / 1000).toFixed(0)} s`)
})
while (!isRead) await measure("While it is read", () => frames(page))
await reading

/**
 * Kills the hosts as soon as the work gets to aligning, the way a system short of memory would.
 * The transcription is then expected to reject, and its message is what gets printed.
 */
const cut = transcriber.transcribe(long, { words: ["the"], tell: ({ stage }) => stage === "aligning" && endHosts() })
await cut.catch(({ message }) => console.log(`A host that is ended for its memory: "${message}"`))
await speech.close()
await editor.close()
// Counted after both have closed, so anything above 0 is a process left behind.
console.log(`Hosts left: ${hosts().length}`)
process.exit()

/** How long the page and the main process were held. */
async function measure(name: string, work: () => Promise<number[]>): Promise<void> {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const times = (await work()).sort((a, b) => a - b)
  delay.disable()
  const late = (ns: number) => `${(ns / 1e6).toFixed(0)} ms`
  // Of 300 sorted times the one at index 297 is taken, the third longest, so that one or two stray
  // frames don't decide the figure. The longest block of the main process is told by itself.
  console.log(
    `${name}: a frame of the window in ${median(times).toFixed(1)} ms, 99% within ${times[Math.floor(times.length * 0.99)]!.toFixed(0)} ms; main process late by ${late(delay.percentile(99))}, once by ${late(delay.max)}`,
  )
}

function frames(page: Page): Promise<number[]> {
  // This function runs in the page and sees nothing of this module, so the count is handed over as
  // an argument.
  return page.evaluate(async (count) => {
    const times: number[] = []
    let last = await new Promise(requestAnimationFrame)
    for (let i = 0; i < count; i++) {
      // A new time for each frame gives the page something to draw. It goes from 0 to 199 / 30 =
      // 6.6 s and starts over, which stays before the rect's end at 9.
      __pelmorEditor.project()!.playback.setTime((i % 200) / 30)
      const now = await new Promise(requestAnimationFrame)
      times.push(now - last)
      last = now
    }
    return times
  }, FRAMES)
}

function endHosts(): void {
  for (const pid of hosts()) process.kill(pid, "SIGKILL")
}

/** Those that this process has started. */
function hosts(): number[] {
  // The "=" behind each column leaves out the header. The arguments come last because they may
  // hold spaces; after the split, the fourth field is just the name.
  const all = execFileSync("ps", ["-eo", "pid=,ppid=,stat=,args="], { encoding: "utf8" }).split("\n")
  const own = all
    .map((line) => line.trim().split(/\s+/))
    .filter(([, parent, state, name]) => {
      // A killed child stays in the list as a zombie, state "Z", until its parent has collected
      // it; it no longer counts as a host.
      return Number(parent) === process.pid && !state?.startsWith("Z") && name === "pelmor-speech"
    })
  return own.map(([pid]) => Number(pid))
}
