// The libraries that read speech and nothing else, in a process like that of the app's models: one with another priority
// would wait more or less for whatever else the machine does.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { InferenceSession, Tensor } from "onnxruntime-node"
import toolkit from "sherpa-onnx-node"
import { Loaded, ON_PROCESSOR } from "../../src/main/model-process/loaded"
import { readPcm16Wav } from "../../src/main/model-process/wav"
import { PARAKEET, SILERO_VAD, WAV2VEC2 } from "../../src/main/models/manifests"
import { serve } from "../../src/main/processes/serve"

const RATE = 16_000
const PIECE_S = 20
/**
 * In samples: 32 ms at this rate. The detector's `windowSize` and the step of the loop that feeds
 * it both come from here and must agree.
 */
const VAD_WINDOW = 512

const libraries = new Loaded<Awaited<ReturnType<typeof load>>>()

const work = {
  /** Detects, reads and times all that is said in a recording, each once. */
  async read({ wavPath, models }: { wavPath: string; models: string }): Promise<void> {
    // The folder of the models is the key under which the loaded libraries are asked for.
    const { recognizer, timing, sileroVad } = await libraries.get(models, () => load(models))
    const { samples } = readPcm16Wav(await readFile(wavPath))
    // A new detector for each recording, so that nothing heard in the one before carries over.
    const detector = new toolkit.Vad({ sileroVad, sampleRate: RATE, numThreads: 1 }, 60)
    // Only whole windows are fed; up to 511 samples at the end are left out.
    for (let at = 0; at + VAD_WINDOW <= samples.length; at += VAD_WINDOW) {
      detector.acceptWaveform(samples.subarray(at, at + VAD_WINDOW))
    }
    // Pieces are cut every 20 s, whatever the detector found, so the detection costs its time but
    // doesn't change what is read. Four minutes make 12 pieces, and a last one may be shorter.
    for (let at = 0; at < samples.length; at += PIECE_S * RATE) {
      // A copy and not a view, so the tensor below holds just the samples of this piece.
      const piece = samples.slice(at, at + PIECE_S * RATE)
      const stream = recognizer.createStream()
      stream.acceptWaveform({ samples: piece, sampleRate: RATE })
      recognizer.decode(stream)
      // The text is fetched, as a real reader would have to, and then dropped: only the time
      // counts.
      recognizer.getResult(stream)
      await timing.run({ input_values: new Tensor("float32", piece, [1, piece.length]) })
    }
  },
}

/**
 * Lets the caller in the other process check names and arguments of its calls without importing
 * this script at run time.
 */
export type SpeechAlone = typeof work

async function load(models: string) {
  const parakeet = (name: string) => join(models, PARAKEET.id, name)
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
      ...ON_PROCESSOR,
    },
  })
  // Given the same number of threads as the recognizer, which gets its own through the spread
  // above.
  const timing = await InferenceSession.create(join(models, WAV2VEC2.id, "model_quantized.onnx"), {
    intraOpNumThreads: ON_PROCESSOR.numThreads,
  })
  // Only settings, not a loaded detector: `read` builds that from them for each recording.
  const sileroVad = {
    model: join(models, SILERO_VAD.id, "silero_vad_v5.onnx"),
    threshold: 0.5,
    minSpeechDuration: 0.25,
    minSilenceDuration: 0.25,
    maxSpeechDuration: PIECE_S,
    windowSize: VAD_WINDOW,
  }
  return { recognizer, timing, sileroVad }
}

// Runs as soon as the script is started, since it is the entry of a process of its own.
serve(work)
