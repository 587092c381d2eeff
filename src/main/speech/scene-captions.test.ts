import { mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { Failure } from "../../shared/failure"
import { SceneCaptions } from "./scene-captions"
import { TWO_VOICES } from "./test-speech"

test("a scene's words are made once, and not again and again where nobody speaks", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-scene-captions-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  const clip = { path: resolve(TWO_VOICES.path), at: 0, duration: 2, sourceStart: 0, rate: 1, volumeDb: 0, sceneDb: 0 }
  let reads = 0
  let isSilent = true
  const nested: Promise<unknown>[] = []
  const captions = new SceneCaptions({
    projects: { get: () => ({ dir }) as never },
    worker: {
      // Drawing the scene asks for the words of its captions, too.
      ask: async () => {
        nested.push(captions.transcribe("film", "main", 0).catch(() => {}))
        return { clips: [clip], start: 0, duration: 2 } as never
      },
    },
    transcriber: {
      transcribe: async () => {
        reads++
        if (isSilent) throw new Failure("not-found", "No speech detected")
        return { segments: [], quality: "aligned", language: "en" }
      },
    },
  })
  const made = () => captions.transcribe("film", "main", 0)
  await expect(made()).rejects.toThrow("No speech detected")
  await expect(made()).rejects.toThrow("No speech detected")
  await Promise.all(nested)
  expect([reads, nested.length]).toEqual([1, 2])

  isSilent = false
  clip.duration = 3
  expect(await made()).toEqual(await made())
  expect(reads).toBe(2)
  await captions.transcribe("film", "../../main", "../x")
  expect((await readdir(join(dir, "assets/generated"))).sort()).toEqual([
    "captions-_main-_x.json",
    "captions-main-0.json",
  ])
})
