import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { type CaptionUses, writeCaptionFile } from "./caption-file"
import { TWO_VOICES } from "./test-speech"

const call = { language: "en", signal: new AbortController().signal, tell() {} }

test("two recordings of one name that are captioned at once keep their own words", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-captions-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  const recording = resolve(TWO_VOICES.path)
  const said = (text: string) => ({ language: "en", segments: [{ text, words: [] }] })
  const captionsOf = (card: string) => {
    const uses = {
      projects: { get: () => ({ dir }), emit() {} },
      sources: { resolveSrc: async () => recording },
      transcriber: { transcribe: async () => said(card) },
    } as unknown as CaptionUses
    return writeCaptionFile(uses, "film", `${card}/C1.wav`, call)
  }
  const cards = ["A", "B"]
  const files = await Promise.all(cards.map(captionsOf))
  const kept = await Promise.all(files.map((file) => readFile(join(dir, "assets", file!), "utf8")))
  expect(kept.map((text) => JSON.parse(text))).toEqual(cards.map(said))
})

test("captions of a voice-over show the words beside it, and nobody listens to it", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-captions-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  await mkdir(join(dir, "assets/voiceover"), { recursive: true })
  await writeFile(join(dir, "assets/voiceover/narration.json"), '{ "segments": [], "duration": 2 }')
  const uses = {
    projects: { get: () => ({ dir }) },
    sources: { resolveSrc: async (_project: string, src: string) => join(dir, "assets", src) },
  } as unknown as CaptionUses
  expect(await writeCaptionFile(uses, "film", "voiceover/narration.wav", call)).toBe("voiceover/narration.json")
})
