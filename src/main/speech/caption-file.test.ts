import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { type CaptionUses, writeCaptionFile } from "./caption-file"

test("captions of a voice-over show the words beside it, and nobody listens to it", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-captions-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  await mkdir(join(dir, "assets/voiceover"), { recursive: true })
  await writeFile(join(dir, "assets/voiceover/narration.json"), '{ "segments": [], "duration": 2 }')
  const uses = {
    projects: { get: () => ({ dir }) },
    sources: { resolveSrc: async (_project: string, src: string) => join(dir, "assets", src) },
  } as unknown as CaptionUses
  const call = { language: "en", signal: new AbortController().signal, tell() {} }
  expect(await writeCaptionFile(uses, "film", "voiceover/narration.wav", call)).toBe("voiceover/narration.json")
})
