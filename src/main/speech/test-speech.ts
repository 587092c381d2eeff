import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { FrameModels } from "../footage/frame-models"
import { ModelProcess } from "../model-process/model-process"
import { Models } from "../models/models"
import { installSmallModels } from "../models/small-models"
import { buildScripts } from "../processes/test-build"
import spoken from "./test-recording/two-voices.json"
import { Transcriber } from "./transcriber"

/** What two voices say in turn, and when they really say it. */
export const TWO_VOICES = { path: join("src", "main", "speech", "test-recording", "two-voices.flac"), spoken }

/** Transcribes with small models in a real process. */
export async function startTestSpeech() {
  const scripts = await buildScripts({ "model-process": "src/main/model-process/process.ts" })
  const folder = await mkdtemp(join(tmpdir(), "pelmor-speech-"))
  const dir = join(folder, "models")
  await installSmallModels(dir)
  const modelProcess = new ModelProcess(scripts.path("model-process"))
  const cacheDir = join(folder, "cache")
  const models = new Models(dir)
  return {
    models,
    modelProcess,
    cacheDir,
    transcriber: new Transcriber({ cacheDir, modelProcess, models }),
    frameModels: new FrameModels({ modelProcess, models }),
    async close() {
      modelProcess.stop()
      await scripts.remove()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
