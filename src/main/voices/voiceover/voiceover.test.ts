import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { engine } from "../engines/engines"
import { testSpeaker } from "../test-speaker"
import { chunksFor, paragraphs, scriptWords, splitLong, spokenText } from "./script-text"
import { createVoiceover, fileStem, type VoiceoverRequest } from "./voiceover"
import { estimatedTiming, writtenTiming } from "./word-times"

test("long paragraphs are cut where people breathe", () => {
  const text = "One two three. Four five six, seven eight nine ten eleven twelve."
  const pieces = splitLong(text, 30)
  expect([pieces[0], pieces.join(" "), Math.max(...pieces.map(({ length }) => length)) <= 30]).toEqual([
    "One two three.",
    text,
    true,
  ])
  expect(splitLong("x".repeat(70), 30).map(({ length }) => length)).toEqual([30, 30, 10])
  expect(paragraphs("One\ntwo.\n\n  Three.  \n \n")).toEqual(["One two.", "Three."])
})

test("an engine gets chunks that it can read", () => {
  const text = `Hi <laugh> there.\n\n${"A good word. ".repeat(100)}`
  const chunks = chunksFor(text, {}, engine("kokoro"))
  expect(chunks[0]).toEqual({ text: "Hi there.", pause: false })
  expect(chunks.map(({ pause }) => pause)).toEqual([false, true, false])
  expect(Math.max(...chunks.map(({ text }) => text.length))).toBeLessThanOrEqual(1000)
  expect(chunksFor(text, {}, engine("supertonic"))[0]!.text).toBe("Hi <laugh> there.")
})

test.each([
  ["The api and rapid tools", { API: "A P I" }, "The A P I and rapid tools"],
  ["A $1 price", { $1: "a dollar" }, "A a dollar price"],
  ["GPT-5 and 5", { 5: "five", "GPT-5": "G P T five" }, "G P T five and five"],
  ["one", { one: "two", two: "three" }, "two"],
  ["C++ (x)", { "C++": "see plus plus", "": "x" }, "see plus plus (x)"],
])("%s respelt", (text, pronounce, spoken) =>
  expect(spokenText(text, pronounce as Record<string, string>)).toBe(spoken),
)

test("a word of 200,000 characters holds nobody up", { timeout: 20_000 }, () => {
  const [dots, letters] = [`Wait${".".repeat(200_000)}what`, "字".repeat(200_000)]
  expect(scriptWords(`${dots} (50%)`, { "50%": "half" }).map(({ spoken }) => spoken)).toEqual([[dots], ["half"]])
  expect(
    scriptWords(letters, {})
      .map(({ text }) => text)
      .join("") === letters,
  ).toBe(true)
})

test("written words get the times of what was said for them", () => {
  const words = scriptWords("Use Kubernetes, <breath> now.", { kubernetes: "koo ber" })
  expect(words.map(({ text, spoken }) => [text, spoken.length])).toEqual([
    ["Use", 1],
    ["Kubernetes,", 2],
    ["now.", 1],
  ])
  const aligned = [0, 10, 20, 30].map((startUs) => ({ text: "", startUs, endUs: startUs + 5 }))
  expect(writtenTiming(words, aligned).map(({ startUs, endUs }) => [startUs, endUs])).toEqual([
    [0, 5],
    [10, 25],
    [30, 35],
  ])
  expect(estimatedTiming([{ text: "a" }, { text: "bbb" }], 1)).toEqual([
    { text: "a", startUs: 0, endUs: 333_333 },
    { text: "bbb", startUs: 333_333, endUs: 1_000_000 },
  ])
})

const request = (more: Partial<VoiceoverRequest> = {}): VoiceoverRequest => ({
  ...{ text: "Use Kubernetes now.\n\nGood.", engine: engine("kokoro"), voice: "af_heart", language: "en-US" },
  ...{ speed: 1, quality: "final", pronounce: { kubernetes: "koo ber" } },
  ...more,
})

test("a file's name changes with all that changes its sound", () => {
  const stems = [
    {},
    { text: "Use kubernetes now.\n\nGood." },
    { voice: "af_bella" },
    { engine: engine("supertonic") },
    { speed: 1.1 },
    { quality: "draft" as const },
    { language: "en" },
    { pronounce: {} },
    { model: "x" },
    { manner: "http://127.0.0.1:1/v1" },
  ].map((more) => fileStem(request(more)))
  expect(new Set(stems).size).toBe(stems.length)
  expect(fileStem(request({ text: "— ?" }))).toMatch(/^voiceover-[0-9a-f]{8}$/)
  // Made before there were other engines: the name must stay.
  const old = {
    text: "Hello there, world.",
    engine: engine("supertonic"),
    voice: "female-1",
    language: "en",
    pronounce: {},
  }
  expect(fileStem(request(old))).toBe("hello-there-world-01350974")
})

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-voiceover-"))
  return () => rm(folder, { recursive: true })
})

test("a voice-over has captions as written, and the same request is read once", async () => {
  const speaker = testSpeaker()
  const both = await Promise.all([request(), request()].map((same) => createVoiceover(speaker, same, folder)))
  expect(both.map(({ reused }) => reused)).toEqual([false, true])
  expect(speaker.read).toEqual([["Use koo ber now.", "Good."]])
  expect(speaker.aligned).toEqual([["Use", "koo", "ber", "now.", "Good."]])
  expect(both[0]!.segments.map(({ text }) => text)).toEqual(["Use Kubernetes now.", "Good."])
  expect((await readdir(folder)).length).toBe(2)

  // One that was cut off or has lost its sound is made again.
  await writeFile(both[0]!.transcript, "{")
  expect(await createVoiceover(speaker, request(), folder)).toMatchObject({ reused: false, timing: "aligned" })
  await rm(both[0]!.path)
  expect(await createVoiceover(speaker, request(), folder)).toMatchObject({ reused: false })
  expect(JSON.parse(await readFile(both[0]!.transcript, "utf8")).duration).toBe(5)
})

test("other languages than English are timed by the length of their words", async () => {
  const speaker = testSpeaker()
  const german = request({ text: "Guten Tag.", language: "de", engine: engine("supertonic"), voice: "female-1" })
  expect(await createVoiceover(speaker, german, folder)).toMatchObject({ timing: "estimated" })
  expect(speaker.aligned).toEqual([])
  await expect(createVoiceover(speaker, request({ text: "<laugh> …" }), folder)).rejects.toThrow("no words to read")
})
