import { copyFile, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, onTestFinished, test } from "vitest"
import { Failure } from "../../shared/failure"
import { ffmpeg } from "../media/ffmpeg"
import { SceneCaptions } from "./scene-captions"
import { TWO_VOICES } from "./test-speech"

// A scene that plays one recording, and a recognizer that hears a word in each second of it.

const RECORDED = ["We", "filmed", "Palmer", "in", "the", "north"]

let dir: string
let voice: string
let clip: { path: string; at: number; duration: number; sourceStart: number; rate: number; volumeDb: number }
let isWhole: boolean
let hears: (seconds: number) => string[]
let readings: number
let whileReading: () => unknown
let captions: SceneCaptions

beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-scene-captions-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  voice = join(dir, "voice.flac")
  await copyFile(TWO_VOICES.path, voice)
  clip = { path: voice, at: 0, duration: 6, sourceStart: 0, rate: 1, volumeDb: 0 }
  isWhole = true
  readings = 0
  whileReading = () => {}
  hears = () => RECORDED.slice(clip.sourceStart, clip.sourceStart + clip.duration)
  captions = open()
})

const open = () =>
  new SceneCaptions({
    projects: { get: () => ({ dir }) as never, compile: async () => ({ number: Math.random() }) as never },
    worker: {
      ask: async () => {
        const scene = { clips: isWhole ? [{ ...clip }] : [], isWhole }
        return { main: scene, 開場: scene, 結尾: scene, "a/b": scene, "a b": scene } as never
      },
    },
    transcriber: {
      transcribe: async () => {
        readings++
        const heard = hears(clip.duration)
        await whileReading()
        if (heard.length === 0) throw new Failure("not-found", "No speech detected")
        const words = heard.map((text, i) => ({ text, start: i, end: i + 1 }))
        return { segments: [{ text: heard.join(" "), words }], quality: "aligned", language: "en" }
      },
    },
  })

const words = async (scene = "main") => {
  const { transcript } = await captions.transcribe("film", scene, 0)
  return transcript.segments.flatMap(({ words }) => words.map(({ text }) => text)).join(" ")
}
const file = () => join(dir, "assets", "generated", "captions-main-0.json")
const correct = async (from: string | RegExp, to: string) =>
  writeFile(file(), (await readFile(file(), "utf8")).replace(from, to))

test("words are made once for what is heard, and anew after a cut, with all that was corrected", async () => {
  expect([await words(), await words(), readings]).toEqual(["We filmed Palmer in the north", expect.any(String), 1])
  await correct(/Palmer/g, "Pelmor")
  await correct(/"north"/g, '"North Sea"')
  captions = open()
  expect([await words(), readings]).toEqual(["We filmed Pelmor in the North Sea", 1])
  // Music under it says nothing, and no level changes a word.
  clip.volumeDb = -12
  expect([await words(), readings]).toEqual(["We filmed Pelmor in the North Sea", 1])

  clip.duration = 4
  expect(await words()).toBe("We filmed Pelmor in")
  Object.assign(clip, { sourceStart: 2, duration: 2 })
  expect(await words()).toBe("Pelmor in")
  clip.duration = 4
  expect([await words(), readings]).toEqual(["Pelmor in the North Sea", 4])
  // Taken back, it stays so.
  await correct(/Pelmor/g, "Palmer")
  clip.duration = 3
  expect(await words()).toBe("Palmer in the")
})

test("a recording that was made anew is heard again, also after a silent take", async () => {
  hears = () => []
  await expect(words()).rejects.toThrow("No speech detected")
  await expect(words()).rejects.toThrow("No speech detected")
  expect(readings).toBe(1)
  await ffmpeg(["-y", "-f", "lavfi", "-i", "sine=d=6", voice])
  hears = () => ["Hello"]
  expect(await words()).toBe("Hello")
})

test("while words are being made, of all further cuts only the last one counts", async () => {
  let isCut = false
  const later: Promise<string>[] = []
  whileReading = () => {
    if (isCut) return
    isCut = true
    for (const duration of [5, 4, 3]) {
      clip.duration = duration
      later.push(words())
    }
  }
  expect(await words()).toBe("We filmed Palmer in the north")
  expect([await Promise.all(later), readings]).toEqual([Array(3).fill("We filmed Palmer"), 2])
})

test("while footage is away its words stay", async () => {
  const before = await words()
  isWhole = false
  expect([await words(), readings]).toEqual([before, 1])
})

test("what somebody else wrote is shown for as long as the scene sounds so, and stays beside the new words", async () => {
  await words()
  const texts = ["We", "filmed", "Pelmor", "in", "Iceland"]
  const written = JSON.stringify({ segments: [{ words: texts.map((text, i) => ({ text, start: i, end: i + 1 })) }] })
  await writeFile(file(), written)
  expect([await words(), readings]).toEqual(["We filmed Pelmor in Iceland", 1])
  clip.duration = 4
  expect([await words(), readings]).toEqual(["We filmed Pelmor in", 2])
  expect(await readFile(join(dir, "assets", "generated", "captions-main-0 2.json"), "utf8")).toBe(written)
})

test("each scene has words of its own, whatever it is called", async () => {
  for (const scene of ["開場", "結尾", "a/b", "a b"]) await words(scene)
  const names = (await readdir(join(dir, "assets/generated"))).sort()
  expect(names).toEqual([
    expect.stringMatching(/^captions-a_b-[0-9a-f]{8}-0\.json$/),
    expect.stringMatching(/^captions-a_b-[0-9a-f]{8}-0\.json$/),
    "captions-結尾-0.json",
    "captions-開場-0.json",
  ])
})
