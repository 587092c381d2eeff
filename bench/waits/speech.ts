// Four minutes of speech turned into timed words, beside the libraries alone: speech detected, read and timed once, by the
// same models and with as many threads.
import { join } from "node:path"
import { ffmpeg } from "../../src/main/media/ffmpeg"
import { writeWav16k } from "../../src/main/media/sound/decode"
import { runProcess } from "../../src/main/processes/run-process"
import { buildScripts } from "../../src/main/processes/test-build"
import { WorkProcess } from "../../src/main/processes/work-process"
import { startTestSpeech, TWO_VOICES } from "../../src/main/speech/test-speech"
import { median, timed } from "../figures/measure"
import type { SpeechAlone } from "./speech-alone"
import { besides, type Wait } from "./wait"

const SECONDS = 240
const ROUNDS = 9

export async function speech(): Promise<Wait> {
  const { transcriber, models, close } = await startTestSpeech()
  const scripts = await buildScripts({ alone: "bench/waits/speech-alone.ts" })
  const libraries = new WorkProcess<SpeechAlone>({
    name: "The libraries alone",
    start: (listener) => runProcess(scripts.path("alone"), listener),
  })
  const { dir } = models
  const wavPath = join(dir, "alone.wav")
  const times: [ours: number[], alone: number[]] = [[], []]
  // The first round loads the models.
  for (let round = 0; round <= ROUNDS; round++) {
    const path = join(dir, `speech-${round}.flac`)
    // What was transcribed before is known: each round has another start.
    await ffmpeg(["-stream_loop", "-1", "-ss", String(round / 10), "-i", TWO_VOICES.path, "-t", String(SECONDS), path])
    const ours = await timed(() => transcriber.transcribe(path))
    const alone = await timed(async () => {
      await writeWav16k(path, wavPath)
      await libraries.call("read", { wavPath, models: dir })
    })
    if (round === 0) continue
    times[0].push(ours)
    times[1].push(alone)
  }
  libraries.stop()
  await Promise.all([close(), scripts.remove()])
  return besides("Four minutes of speech", median(times[1]), median(times[0]), "1.5 times")
}
