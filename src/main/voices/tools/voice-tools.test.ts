/*
 * Calls the voice tools as an agent would, with real projects and settings in a temporary home but
 * no real engine. The local engine and the speaker are one test speaker, and the scripts and the
 * worker are small stubs. Each test goes through one helper that finds a tool by name and runs it
 * with a fixed context, then checks the answer or the refusal.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import type { ToolContext } from "../../calls/tool"
import { testProjects } from "../../library/test-projects"
import { fileCipher } from "../../secrets"
import type { Worker } from "../../windows/worker"
import type { Scripts } from "../narration/scripts"
import { VoiceSettingsStore } from "../settings"
import { testSpeaker } from "../test-speaker"
import { Voices } from "../voices"
import { voiceTools } from "./tools"

const on = testProjects()

/**
 * Made once for all tests of the file, so its calls add up from test to test.
 */
const write = vi.fn(async () => ({ beats: [], meta: {} }))
/**
 * Only write exists here, so the tools that read or voice a script can't be run with it.
 */
const scripts = { write } as unknown as Scripts
/**
 * Answers any question with a film that has the single scene "main".
 */
const worker = { ask: async () => ({ scenes: [{ id: "main" }] }) } as unknown as Worker

let call: (name: string, args: object) => Promise<unknown>
beforeEach(() => {
  const speaker = testSpeaker()
  const voices = new Voices({
    settings: new VoiceSettingsStore(join(on.home, "voice.json"), fileCipher(join(on.home, "key")), {
      GEMINI_API_KEY: "k",
    }),
    local: {
      isInstalled: async () => true,
      download: () => undefined,
      // The lexicon knows "hello" and nothing else, which is why "Zorvax" is reported as guessed
      // further down.
      lexicon: async () => new Map([["hello", "x"]]),
      speak: speaker.speak,
    },
  })
  const tools = voiceTools({ projects: on.projects, assets: on.assets, voices, speaker, scripts, worker })
  // The signal is never aborted, so no test here ends in a cancellation.
  const context = { signal: new AbortController().signal, progress() {}, mcpUrl: "" } as ToolContext
  call = async (name, args) => tools.find((tool) => tool.name === name)!.run(args as never, context)
})

test("voices are found by what people say of them", async () => {
  // The language is written in small letters on purpose: it has to match voices whose language is
  // "en-GB".
  expect(await call("voices", { gender: "male", language: "en-gb" })).toMatchObject({
    default: { engine: "kokoro", voice: "kokoro:af_heart" },
    total: 4,
    voices: [{ id: "kokoro:bm_george", name: "George" }, {}, {}, {}],
    license: "Apache-2.0",
  })
  // Both words of the search have to be found in the same voice, which leaves one.
  expect(await call("voices", { engine: "supertonic", search: "female 198" })).toMatchObject({ total: 1 })
  // Cartesia has no key in these settings, so it isn't ready and gives an empty list instead of an
  // error.
  expect(await call("voices", { engine: "cartesia" })).toMatchObject({ total: 0, voices: [] })
  await expect(call("voices", { engine: "x" })).rejects.toThrow("Pass one of these: kokoro, supertonic,")
})

test("a text becomes a sound of the project's library, with its words and its rights", async () => {
  const { id, dir } = await on.projects.create("Film")
  // Two words make two seconds with the test speaker.
  const made = { libraryPath: expect.stringMatching(/^voiceover\/hello-zorvax-/), duration: 2, timing: "aligned" }
  const text = { text: "Hello Zorvax", projectId: id }
  expect(await call("voiceover", text)).toMatchObject({
    ...{ ...made, reused: false, approximated: ["Zorvax"] },
    transcript: { libraryPath: expect.stringMatching(/\.json$/), words: 2 },
    note: expect.stringContaining("Kokoro does not know this word, so its pronunciation was guessed"),
  })
  // The same request a second time finds the file that the first one made.
  expect(await call("voiceover", text)).toMatchObject({ ...made, reused: true })
  expect(await readFile(join(dir, "assets.yml"), "utf8")).toContain("provider: kokoro")
})

test("a speed that a voice doesn't have is no speed that the answer tells of", async () => {
  const asked = { text: "Hello", folder: join(on.home, "read"), speed: 1.5 }
  expect(await call("voiceover", asked)).toMatchObject({ speed: 1.5 })
  const note = "Google Gemini can't read at speed 1.5, so this is at 1."
  // The key in the settings makes Gemini usable, and the test speaker does the reading. The answer
  // has to give the speed that was really used, with a note on why it isn't the one asked for.
  expect(await call("voiceover", { ...asked, voice: "gemini:Kore" })).toMatchObject({ speed: 1, note })
})

// The cases also fix the order of the checks: the first has an unknown voice too, yet it is the
// length that is reported.
test.each([
  [{ text: "x".repeat(10_001), voice: "kokoro:x" }, "The script is 10001 characters and the limit is 10000."],
  [{ text: "Hi", voice: "kokoro:x" }, 'Kokoro has no voice "x".'],
  [{ text: " … " }, "The script has no words to read."],
  [{ text: "Hi" }, "Pass projectId to save into a project's library, or an absolute folder."],
  [{ text: "Hi", voice: "elevenlabs:x" }, "No ElevenLabs API key is set."],
])("%.60j is refused", (args, why) => expect(call("voiceover", args)).rejects.toThrow(why))

test("a script is for a scene that is there, in a voice that somebody has", async () => {
  const { id: projectId } = await on.projects.create("Film")
  const front = "---\nvoice: kokoro:nobody\n---\nHello"
  // Each entry is spread over a valid call. The last one replaces the text, so its wrong voice
  // comes from the front matter and not from an argument.
  for (const wrong of [{ scene: "nope" }, { voice: "kokoro:nobody" }, { text: front }]) {
    await expect(call("script_write", { projectId, text: "Hello", ...wrong })).rejects.toMatchObject({
      code: "not-found",
    })
  }
  // No test before this one writes a script, so any call counted here would come from a refused
  // one.
  expect(write).not.toHaveBeenCalled()
  // ElevenLabs has no key here, which is no reason to refuse: the user may still enter one before
  // voicing.
  await call("script_write", { projectId, text: "Hello", scene: "main", voice: "elevenlabs:mine" })
  expect(write).toHaveBeenCalled()
})
