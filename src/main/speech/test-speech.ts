import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { FrameModels } from "../footage/frame-models"
import { buildScripts } from "../hosts/test-build"
import { ModelHost } from "../model-host/model-host"
import { Models } from "../models/models"
import { installSmallModels } from "../models/small-models"
import spoken from "./test-recording/two-voices.json"
import { Transcriber } from "./transcriber"

/** What two voices say in turn, and when they really say it. */
export const TWO_VOICES = { path: join("src", "main", "speech", "test-recording", "two-voices.flac"), spoken }

/** Transcribes with small models in a real host. */
export async function startTestSpeech() {
  const scripts = await buildScripts({ "model-host": "src/main/model-host/process.ts" })
  const folder = await mkdtemp(join(tmpdir(), "pelmor-speech-"))
  const dir = join(folder, "models")
  await installSmallModels(dir)
  const host = new ModelHost(scripts.path("model-host"))
  const cacheDir = join(folder, "cache")
  const models = new Models(dir)
  return {
    models,
    host,
    cacheDir,
    transcriber: new Transcriber({ cacheDir, host, models }),
    frameModels: new FrameModels({ host, models }),
    async close() {
      host.stop()
      await scripts.remove()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
