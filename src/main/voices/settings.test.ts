/*
 * Runs the settings store against a real file in a temporary folder that is made anew for each
 * test. The tests open stores through one helper, so two stores in a test share the file and the
 * cipher's key file, but not what either holds in memory. They follow a key from sealing to
 * reading back, and then what happens with no keyring, with broken JSON and with a path that can't
 * be read.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { fileCipher } from "../secrets"
import { VoiceSettingsStore } from "./settings"

let folder: string
let path: string
// Vitest runs the returned function after the test, which removes the folder with everything a
// store left in it.
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-voice-settings-"))
  path = join(folder, "voice.json")
  return () => rm(folder, { recursive: true })
})

/**
 * The environment is empty unless a test passes one, so a key that is set on the machine running
 * the tests can't change a result.
 */
const open = (environment = {}, cipher = fileCipher(join(folder, "secret.key"))) =>
  new VoiceSettingsStore(path, cipher, environment)

test("keys rest sealed and choices are kept side by side", async () => {
  const store = open({ CARTESIA_API_KEY: " env ", PELMOR_TTS_API_KEY: "" })
  // The three changes start together on purpose. The store queues them by path and begins each
  // with what the last one left; if each loaded the file by itself, the last to write would drop
  // the others.
  await Promise.all([
    store.setKey("elevenlabs", "  sk-plain "),
    store.update({ engine: "elevenlabs" }),
    store.update({ voices: { elevenlabs: "v1" } }),
  ])
  await store.update({ voices: { gemini: "Puck" } })
  expect(await store.get()).toEqual({ engine: "elevenlabs", voices: { elevenlabs: "v1", gemini: "Puck" } })
  expect(await readFile(path, "utf8")).not.toContain("sk-plain")

  // A new store has nothing in memory, so the key has to come from the file and be opened again
  // with the same key file.
  const again = open({ CARTESIA_API_KEY: " env " })
  expect(await Promise.all([again.key("elevenlabs"), again.key("cartesia")])).toEqual(["sk-plain", "env"])
  const sources = (["elevenlabs", "cartesia", "gemini", "custom"] as const).map((id) => again.keySource(id))
  expect(await Promise.all(sources)).toEqual(["saved", "environment", null, null])
  // A blank key is trimmed to nothing and removes the entry. This environment has no ElevenLabs
  // key to fall back on, hence null.
  await again.setKey("elevenlabs", " ")
  expect(await again.keySource("elevenlabs")).toBeNull()
})

test("without a keyring no key is kept, and one that was sealed elsewhere is asked for again", async () => {
  const none = { available: () => false, encrypt: () => new Uint8Array(), decrypt: () => "" }
  // The refusal comes before anything is encrypted or written, and names the variable to set
  // instead.
  await expect(open({}, none).setKey("gemini", "k")).rejects.toThrow("Set the GEMINI_API_KEY environment variable")
  await writeFile(path, JSON.stringify({ keys: { gemini: Buffer.from("v10keychain").toString("base64") } }))
  // The entry is there but this cipher didn't seal it, so the source is "reenter" while the key
  // itself is undefined.
  expect([await open().keySource("gemini"), await open().key("gemini")]).toEqual(["reenter", undefined])
  // An environment key wins over "reenter": nobody is asked for a key while there is one that
  // works.
  expect(await open({ GEMINI_API_KEY: "e" }).keySource("gemini")).toBe("environment")
})

test("a file with a mistake is kept aside", async () => {
  await writeFile(path, `{ "engine": "gemini", `)
  const store = open()
  expect(await store.get()).toEqual({})
  await store.update({ engine: "kokoro" })
  expect((await readdir(folder)).filter((name) => name.startsWith("voice.json.broken-"))).toHaveLength(1)
})

test("a file that can't be read for a moment is never written over", async () => {
  // A folder in its place can't be read by anybody, root included.
  await mkdir(path)
  const store = open()
  // Reading swallows the error and answers with empty settings, while the update below passes it
  // on, so nothing is written on top of what couldn't be read.
  expect(await store.get()).toEqual({})
  await expect(store.update({ engine: "kokoro" })).rejects.toThrow("can't be read: a folder has its name")
  await rm(path, { recursive: true })
  await writeFile(path, `{ "engine": "gemini" }`)
  // The same store recovers without being opened again, because a failed load leaves nothing in
  // memory.
  expect(await store.get()).toEqual({ engine: "gemini" })
})
