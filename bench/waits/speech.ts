// Four minutes of speech turned into timed words, beside the libraries alone: speech detected, read and timed once, by the
// same models and with as many threads.
import { readFile } from "node:fs/promises"
import { availableParallelism } from "node:os"
import { join } from "node:path"
import { InferenceSession, Tensor } from "onnxruntime-node"
import toolkit from "sherpa-onnx-node"
import { ffmpeg } from "../../src/main/media/ffmpeg"
import { writeWav16k } from "../../src/main/media/sound/decode"
import { readPcm16Wav } from "../../src/main/model-host/wav"
import { PARAKEET, SILERO_VAD, WAV2VEC2 } from "../../src/main/models/manifests"
import { startTestSpeech, TWO_VOICES } from "../../src/main/speech/test-speech"
import { median, timed } from "../measure"
import { besides, type Wait } from "./wait"

const SECONDS = 240
/** As the app has it. */
const THREADS = 4
const RATE = 16_000
const PIECE_S = 20
const VAD_WINDOW = 512
const ROUNDS = 5

export async function speech(): Promise<Wait> {
  const { transcriber, models, close } = await startTestSpeech()
  const { dir } = models
  const read = await loadLibraries(dir)
  const times: [ours: number[], alone: number[]] = [[], []]
  // The first round loads the models.
  for (let round = 0; round <= ROUNDS; round++) {
    const path = join(dir, `speech-${round}.flac`)
    // What was transcribed before is known: each round has another start.
    await ffmpeg(["-stream_loop", "-1", "-ss", String(round / 10), "-i", TWO_VOICES.path, "-t", String(SECONDS), path])
    const ours = await timed(() => transcriber.transcribe(path))
    const alone = await timed(() => read(path, join(dir, "alone.wav")))
    if (round === 0) continue
    times[0].push(ours)
    times[1].push(alone)
  }
  await close()
  return besides("Four minutes of speech", median(times[1]), median(times[0]), "1.5 times")
}

async function loadLibraries(dir: string): Promise<(path: string, wav: string) => Promise<void>> {
  const numThreads = Math.min(THREADS, availableParallelism())
  const parakeet = (name: string) => join(dir, PARAKEET.id, name)
  const recognizer = new toolkit.OfflineRecognizer({
    featConfig: { sampleRate: RATE, featureDim: 80 },
    modelConfig: {
      transducer: {
        encoder: parakeet("encoder.int8.onnx"),
        decoder: parakeet("decoder.int8.onnx"),
        joiner: parakeet("joiner.int8.onnx"),
      },
      tokens: parakeet("tokens.txt"),
      modelType: "nemo_transducer",
      numThreads,
      provider: "cpu",
    },
  })
  const timing = await InferenceSession.create(join(dir, WAV2VEC2.id, "model_quantized.onnx"), {
    intraOpNumThreads: numThreads,
  })
  const sileroVad = {
    model: join(dir, SILERO_VAD.id, "silero_vad_v5.onnx"),
    threshold: 0.5,
    minSpeechDuration: 0.25,
    minSilenceDuration: 0.25,
    maxSpeechDuration: PIECE_S,
    windowSize: VAD_WINDOW,
  }
  return async (path, wav) => {
    await writeWav16k(path, wav, {})
    const { samples } = readPcm16Wav(await readFile(wav))
    const detector = new toolkit.Vad({ sileroVad, sampleRate: RATE, numThreads: 1 }, 60)
    for (let at = 0; at + VAD_WINDOW <= samples.length; at += VAD_WINDOW) {
      detector.acceptWaveform(samples.subarray(at, at + VAD_WINDOW))
    }
    for (let at = 0; at < samples.length; at += PIECE_S * RATE) {
      const piece = samples.slice(at, at + PIECE_S * RATE)
      const stream = recognizer.createStream()
      stream.acceptWaveform({ samples: piece, sampleRate: RATE })
      recognizer.decode(stream)
      recognizer.getResult(stream)
      await timing.run({ input_values: new Tensor("float32", piece, [1, piece.length]) })
    }
  }
}
