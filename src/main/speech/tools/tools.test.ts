import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import type { Glossary } from "../../../shared/text/glossary"
import type { ToolContext } from "../../calls/tool"
import { TWO_VOICES } from "../test-speech"
import type { TimedTranscript, TranscribeOptions } from "../transcriber"
import { speechOptions } from "./speech-options"
import { mediaTranscribe } from "./transcribe"
import { transcriptWarnings } from "./warnings"

test.each([
  [{}, {}],
  [{ speakers: "auto" as const, language: "EN" }, { speakers: "auto" }],
  [
    { language: "en", model: "base" as const },
    { whisper: "base", language: "en" },
  ],
  [{ model: "small" as const }, { whisper: "small", language: "auto" }],
  [{ language: " de-AT " }, { whisper: "base", language: "de" }],
  [{ language: "nb" }, { whisper: "base", language: "no" }],
])("%j is read with %j", (asked, options) => {
  expect(speechOptions(asked)).toEqual(options)
})

test("a language that nobody knows is refused", () => {
  expect(() => speechOptions({ language: "german" })).toThrow('No language model knows "german".')
})

const transcript: TimedTranscript = {
  segments: [{ text: "Pardus", words: [{ text: "Pardus", start: 1, end: 1.5 }] }],
  quality: "aligned-with-placed-words",
  language: "en",
  corrections: Array.from({ length: 21 }, () => ({ heard: "harvest", term: "Pardus", start: 1.001, end: 1.5 })),
}

let dir: string
let asked: TranscribeOptions[]
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-transcribe-tool-"))
  await writeFile(join(dir, "package.json"), `{ "name": "film", "pelmor": { "skills": ["a"] } }`)
  asked = []
  return () => rm(dir, { recursive: true })
})

const call = (args: object, context: Partial<ToolContext> = {}) => {
  const tool = mediaTranscribe({
    projects: { get: () => ({ id: "film", dir }) as never },
    sources: { resolveSrc: async (_project, src) => src, records: undefined },
    transcriber: {
      hasModels: async () => false,
      transcribe: async (_path, options = {}) => {
        asked.push(options)
        return transcript
      },
    },
  })
  const given = { path: join(process.cwd(), TWO_VOICES.path), ...args } as never
  return tool.run(given, { signal: new AbortController().signal, progress() {}, mcpUrl: "", ...context })
}

test("a transcript is written for captions and cuts, and its answer says what to check", async () => {
  const output = join(dir, "talk.json")
  const answer = await call({ output, end: 99 })
  expect(answer).toMatchObject({ path: output, segments: 1, words: 1, timing: "aligned", moreCorrections: 1 })
  expect(answer).toMatchObject({ corrections: { length: 20, 0: { heard: "harvest", term: "Pardus", at: 1 } } })
  expect(asked[0]!.end).toBeCloseTo(18.31, 1)
  expect(asked[0]!.whisper).toBeUndefined()
  const written = JSON.parse(await readFile(output, "utf8"))
  expect(Object.keys(written)).toEqual(["language", "timing", "corrections", "segments"])
})

test("a project keeps the terms that it is given, and a review only uses its own", async () => {
  const kept = async () => JSON.parse(await readFile(join(dir, "package.json"), "utf8")).pelmor.glossary as Glossary
  const used = () => Object.keys(asked.at(-1)!.glossary!)
  await call({ projectId: "film", glossary: { Pardus: ["Harvest"] } })
  await call({ projectId: "film", glossary: { Kiel: ["keel"], constructor: [] } })
  expect(used()).toEqual(["Pardus", "Kiel", "constructor"])
  await call({ projectId: "film", glossary: { pardus: null } })
  expect(used()).toEqual(["Kiel", "constructor"])
  // What the film's own narration says otherwise is heard otherwise, too.
  await writeFile(join(dir, "script.md"), "---\npronounce: { GIF: jiff, IPA: 'aɪ/pɪ' }\n---\nHi.")
  await call({ projectId: "film" })
  expect(asked.at(-1)!.glossary).toEqual({ GIF: ["jiff"], Kiel: ["keel"], constructor: [] })
  await rm(join(dir, "script.md"))
  expect(await kept()).toEqual({ Kiel: ["keel"], constructor: [] })
  await expect(call({ projectId: "film" }, { reviewPass: true })).rejects.toMatchObject({ code: "unavailable" })
  await expect(call({ glossary: { Kiel: null } })).rejects.toThrow("so pass projectId with it")
  await expect(call({ glossary: { "!": [] } })).rejects.toThrow("glossary has no usable term.")
})

test("of many warnings the first are told", () => {
  const spans = Array.from({ length: 11 }, (_, i) => ({ start: i, end: i + 0.5 }))
  const warnings = transcriptWarnings({ ...transcript, unheard: spans.slice(0, 2), sounds: spans.slice(2) })
  expect(warnings).toHaveLength(9)
  expect(warnings[0]).toMatch(/^Speech was detected at 0-0.5 s but/)
  expect(warnings[8]).toBe("3 more like these are in the file's unheard, sounds and longWords.")
})
