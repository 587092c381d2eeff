/*
 * Runs the speech and voice functions of the cloud services against one local server that stands
 * in for them all. Its fetch sends their requests there, services.asked records what arrived, and
 * a test sets services.answer to replace the usual answer. Both are reset before each test, while
 * the server itself lives for the whole run. The tests cover the bodies that are sent, the
 * sentences and codes of failures, and the lists of voices and models.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import type { CloudAudio, CloudRequest, Fetch } from "./call"
import { explain } from "./call"
import { cartesiaSpeak, cartesiaVoices } from "./cartesia"
import { customVoices, openaiSpeak } from "./custom-server"
import { elevenModels, elevenSpeak, elevenVoices } from "./elevenlabs"
import { geminiSpeak } from "./gemini"
import { startTestServices } from "./test-services"

let services: Awaited<ReturnType<typeof startTestServices>>
beforeAll(async () => {
  services = await startTestServices()
})
afterAll(() => services.close())
beforeEach(() => {
  // Emptied in place, since the server goes on pushing to this same array.
  services.asked.length = 0
  services.answer = () => undefined
})

/**
 * Reads services.address, so it can only be called once beforeAll has run. The slash at the end of
 * the url and a speed of 2 are there for the code to trim or limit.
 */
const request = (more: Partial<CloudRequest> = {}): CloudRequest => ({
  ...{ text: "Hi.", voice: "abc", model: "m", language: "en-GB", speed: 2, key: "good" },
  url: `${services.address}/own/v1/`,
  ...more,
})

/**
 * The names have to be those that the services use in their messages, as the tests build the
 * expected sentences from them.
 */
const SERVICES: [string, (fetch: Fetch, request: CloudRequest) => Promise<CloudAudio>][] = [
  ["ElevenLabs", elevenSpeak],
  ["Cartesia", cartesiaSpeak],
  ["Gemini", geminiSpeak],
  ["The custom server", openaiSpeak],
]

test.each(SERVICES)("%s gives sound, and says in one sentence why it doesn't", async (name, speak) => {
  expect((await speak(services.fetch, request())).bytes.length).toBeGreaterThan(10_000)

  const key = "sk-secret-1"
  // Hands back the error instead of throwing it, so that its code, status and message can be
  // compared.
  const refused = (status: number, body: object) => {
    services.answer = () => ({ status, body })
    return speak(services.fetch, request({ key })).catch((error) => error)
  }
  // The service quotes the key, which has to come out as [key]. Its full stop and the one that
  // explain adds become one.
  const badKey = await refused(401, { detail: { message: `Invalid API key ${key}.` } })
  expect([badKey.code, badKey.message]).toEqual([
    "unavailable",
    `${name} refused the request: 401 Invalid API key [key]. Check the API key in Settings > Voiceover.`,
  ])
  expect(await refused(429, { error: { message: "Too many" } })).toMatchObject({ code: "rate-limited", status: 429 })

  // The headers arrive and the body breaks off, so fetch succeeds and only the reading fails. That
  // gives another sentence than a service that can't be reached.
  services.answer = () => "cut"
  const cut = await speak(services.fetch, request()).catch((error) => error)
  expect([cut.code, cut.message]).toEqual(["network", expect.stringContaining(`${name} broke off its answer`)])

  // Port 1 is one that fetch refuses to connect to, so there is no response at all.
  const gone: Fetch = (_url, init) => fetch("http://127.0.0.1:1", init)
  await expect(speak(gone, request())).rejects.toThrow(`${name} could not be reached: `)
  // An aborted signal makes fetch fail too, but it has to be told as canceled and not as a network
  // error.
  await expect(speak(services.fetch, request({ signal: AbortSignal.abort() }))).rejects.toMatchObject({
    code: "canceled",
  })
})

test("a server that never ends its answer is hung up on", async () => {
  // The limit in call is 256 MiB, so about that much really goes through before the error comes.
  services.answer = () => "endless"
  await expect(openaiSpeak(services.fetch, request())).rejects.toThrow("The custom server sent far more than the sound")
})

test("a key with odd characters never gets into a message", async () => {
  // A line break isn't allowed in a header, so fetch fails before anything is sent, with an error
  // that may quote the header's value.
  const error = await openaiSpeak(services.fetch, request({ key: "sk-sec\nret" })).catch((error) => error)
  expect(error.message).toContain("could not be reached")
  expect(error.message).not.toContain("sec\nret")
})

test("each service is asked in its own way", async () => {
  await elevenSpeak(services.fetch, request({ previous: "Before.", model: "eleven_multilingual_v2" }))
  await elevenSpeak(services.fetch, request({ previous: "Before.", model: "eleven_v3" }))
  await cartesiaSpeak(services.fetch, request())
  await openaiSpeak(services.fetch, request())
  // In the order of the calls above, which therefore have to run one after the other.
  const [eleven, v3, cartesia, own] = services.asked
  expect(eleven).toMatchObject({
    path: "/v1/text-to-speech/abc?output_format=pcm_44100",
    headers: { "xi-api-key": "good" },
  })
  // The speed of 2 is brought down to 1.2. No next_text arrives, because JSON leaves out what is
  // undefined.
  expect(eleven!.body).toEqual({
    text: "Hi.",
    model_id: "eleven_multilingual_v2",
    language_code: "en-GB",
    previous_text: "Before.",
    voice_settings: { speed: 1.2 },
  })
  // For a v3 model neither the language nor the text before is sent, though the request has both.
  expect(Object.keys(v3!.body)).toEqual(["text", "model_id", "voice_settings"])
  // Cartesia gets the language without its region and a speed of at most 1.5, while the user's own
  // server gets the 2 unchanged.
  expect(cartesia!.body).toMatchObject({ language: "en", generation_config: { speed: 1.5 } })
  expect(own).toMatchObject({ path: "/own/v1/audio/speech", body: { speed: 2, response_format: "wav" } })
})

// The refused key is remembered in the module for the rest of the run, so no earlier test may
// speak with "free", or the first 44100 would be missing below.
test("an account without the better sound is asked for it once", async () => {
  const plain = await elevenSpeak(services.fetch, request({ key: "free" }))
  await elevenSpeak(services.fetch, request({ key: "free" }))
  expect(plain.raw).toEqual({ rate: 24_000 })
  // The first call asks twice, as its better rate is refused; the second goes straight to 24000.
  expect(services.asked.map(({ path }) => path.split("_").at(-1))).toEqual(["44100", "24000", "24000"])
})

test("the voices and models of an account come page by page, those that can't read left out", async () => {
  expect(await elevenVoices(services.fetch, "good")).toEqual([
    {
      id: "a",
      name: "George",
      gender: "male",
      description: "british, middle aged, narration",
      previewUrl: "https://example.com/a.mp3",
      own: false,
    },
    { id: "b", name: "Mine", own: true },
  ])
  // Of the three models that the server lists, one can't read text and one needs alpha access.
  expect(await elevenModels(services.fetch, "good")).toEqual([{ id: "eleven_v4", label: "v4" }])
  expect(await cartesiaVoices(services.fetch, "good")).toMatchObject([
    { id: "x", gender: "female", language: "en-GB", description: "Calm guide", own: true },
    { id: "y", gender: "male", language: "de", own: false },
  ])
})

test("a server of one's own lists its voices where it likes, or nowhere", async () => {
  const url = `${services.address}/own/v1`
  // The server knows neither of the two paths and answers both with 404, which counts as no voices
  // and not as an error.
  expect(await customVoices(services.fetch, url)).toEqual([])
  // Only the second path answers here. Its list mixes a bare name, a record and an empty record,
  // and the last is dropped.
  services.answer = ({ path }) =>
    path === "/own/v1/voices"
      ? { status: 200, body: { data: ["alloy", { voice_id: "n", name: "Nova" }, {}] } }
      : undefined
  expect(await customVoices(services.fetch, url)).toEqual([
    { id: "alloy", name: "alloy" },
    { id: "n", name: "Nova" },
  ])
})

test("Gemini may answer without a sound", async () => {
  services.answer = () => ({ status: 200, body: {} })
  await expect(geminiSpeak(services.fetch, request())).rejects.toThrow("Gemini returned no audio.")
})

// An empty body leaves the bare status. A body that isn't JSON is quoted whole, with its spaces
// and doubled full stops drawn together. In JSON the reason is taken out, and its line break
// becomes a space.
test.each([
  [500, "", "500."],
  [402, "Pay  up.", "402 Pay up. The account has run out of credit."],
  [403, '{"detail":"No\\n access"}', "403 No access. Check the API key in Settings > Voiceover."],
])("a refusal with %i %s", (status, body, sentence) => {
  expect(explain(status, body)).toBe(sentence)
})
