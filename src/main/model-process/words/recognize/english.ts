/*
 * Recognizes English with a Parakeet transducer and returns words, unheard speech and wordless
 * sounds, along with the detected speech. Detection comes first, if its model is installed. Then
 * `recognizeSpeech` decides which stretches to read, calling `read` for each, and uses the window
 * energies to judge what lies outside detected speech.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import toolkit, { type OfflineRecognizer } from "sherpa-onnx-node"
import { PARAKEET, SILERO_VAD } from "../../../models/manifests"
import { Loaded, ON_PROCESSOR } from "../../loaded"
import type { Audio } from "../../wav"
import { detectSpeech } from "../detect-speech"
import { type Region, toUs } from "../timed-words"
import { sampleAt, windowEnergies } from "./energies"
import { CHUNK_US, type ReadSpeech, type Recognized, recognizeSpeech } from "./passes"
import { wordsFromTokens } from "./token-words"

const recognizer = new Loaded<OfflineRecognizer>()

/** English words with the recognizer's rough times, and where speech was detected, if there is a model for that. */
export async function recognizeEnglish(
  models: string,
  audio: Audio,
  onProgress: (done: number, total: number) => void,
): Promise<Recognized & { speech?: Region[] }> {
  const { samples, sampleRate } = audio
  const hasDetector = existsSync(join(models, SILERO_VAD.id, SILERO_VAD.files[0]!.name))
  // Stays undefined without a detector, which callers can tell from an empty list, where nothing
  // was detected. Both are read alike below: everything then counts as lying outside detected
  // speech.
  const speech = hasDetector ? detectSpeech(models, audio, CHUNK_US) : undefined
  const loaded = await recognizer.get(models, () => load(join(models, PARAKEET.id)))
  const read: ReadSpeech = async (startUs, endUs, leadInUs) => {
    const stretch = samples.subarray(sampleAt(startUs, sampleRate), sampleAt(endUs, sampleRate))
    if (stretch.length === 0) return []
    const leadIn = sampleAt(leadInUs, sampleRate)
    // Zeros go on both sides, so the stretch starts `leadIn` samples into the array.
    const padded = new Float32Array(stretch.length + 2 * leadIn)
    padded.set(stretch, leadIn)
    const stream = loaded.createStream()
    stream.acceptWaveform({ samples: padded, sampleRate })
    loaded.decode(stream)
    const { tokens = [], timestamps = [], durations = [] } = loaded.getResult(stream)
    const lengthUs = toUs(padded.length / sampleRate)
    // Token times count from the start of the padded samples. For a stretch at 5.7 s with 0.25 s
    // of lead-in, zero therefore means 5.45 s. Words may reach into the padding; `recognizeSpeech`
    // clamps them to the stretch.
    return wordsFromTokens(tokens, timestamps, durations, lengthUs, startUs - toUs(leadIn / sampleRate))
  }
  const energies = windowEnergies(samples, sampleRate)
  const durationUs = toUs(samples.length / sampleRate)
  return { ...(await recognizeSpeech(speech ?? [], energies, durationUs, read, onProgress)), speech }
}

function load(folder: string): OfflineRecognizer {
  return new toolkit.OfflineRecognizer({
    featConfig: { sampleRate: 16_000, featureDim: 80 },
    modelConfig: {
      transducer: {
        encoder: join(folder, "encoder.int8.onnx"),
        decoder: join(folder, "decoder.int8.onnx"),
        joiner: join(folder, "joiner.int8.onnx"),
      },
      tokens: join(folder, "tokens.txt"),
      modelType: "nemo_transducer",
      ...ON_PROCESSOR,
    },
  })
}
