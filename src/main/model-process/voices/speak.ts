import { join } from "node:path"
import toolkit, { type OfflineTts } from "sherpa-onnx-node"
import { joined } from "../../../shared/numbers"
import type { Tell } from "../../processes/work"
import { writeWav } from "../../sound/effects/wav"
import { ON_PROCESSOR } from "../loaded"
import { PARAGRAPH_PAUSE_S, peakNormalize } from "./voice-sound"

export interface SpeakJob {
  models: string
  /** The voice model's manifest. */
  modelId: string
  engine: "kokoro" | "supertonic"
  /** A pause comes before a chunk that asks for it. */
  chunks: { text: string; pause: boolean }[]
  language: string
  sid: number
  speed: number
  /** How often Supertonic goes over its sound. */
  steps?: number
  /** Kokoro's, by their names in the model's folder. */
  lexicons?: string[]
  /** The path of one more, for words that those lack. */
  extraLexicon?: string
  /** Rules that spell out numbers and dates. */
  fsts?: string[]
  output: string
}

/** Each holds a whole voice model. */
const voices = new Map<string, { tts: OfflineTts; isOneOff: boolean }>()

/** Reads text aloud into a WAV file, and tells how many seconds it is. */
export async function speak(job: SpeakJob, tell: Tell): Promise<{ duration: number }> {
  const tts = voiceOf(job)
  const { sampleRate } = tts
  const pieces: Float32Array[] = []
  for (const [i, { text, pause }] of job.chunks.entries()) {
    if (pause) pieces.push(new Float32Array(Math.round(PARAGRAPH_PAUSE_S * sampleRate)))
    pieces.push(read(tts, text, job))
    tell({ stage: "speaking", done: i + 1, total: job.chunks.length })
  }
  const samples = peakNormalize(joined(pieces))
  await writeWav(job.output, [samples], sampleRate)
  return { duration: samples.length / sampleRate }
}

function read(tts: OfflineTts, text: string, { engine, sid, speed, steps, language }: SpeakJob): Float32Array {
  const request = { text, sid, speed, enableExternalBuffer: false }
  if (engine === "kokoro") return tts.generate(request).samples
  const generationConfig = { sid, speed, numSteps: steps, extra: { lang: language } }
  return tts.generate({ ...request, generationConfig }).samples
}

/** A script's own words make a voice that is used once: the next such one takes its place. */
function voiceOf(job: SpeakJob): OfflineTts {
  const isOneOff = job.extraLexicon !== undefined
  const key = [job.modelId, ...(job.lexicons ?? []), job.extraLexicon].join(",")
  const known = voices.get(key)
  if (known) return known.tts
  if (isOneOff) for (const [other, voice] of voices) if (voice.isOneOff) voices.delete(other)
  const tts = load(job)
  voices.set(key, { tts, isOneOff })
  return tts
}

function load({ models, modelId, engine, lexicons = [], extraLexicon, fsts = [] }: SpeakJob): OfflineTts {
  const file = (name: string) => join(models, modelId, name)
  const lexicon = [...(extraLexicon ? [extraLexicon] : []), ...lexicons.map(file)].join(",")
  const files =
    engine === "kokoro"
      ? { kokoro: { model: file("model.int8.onnx"), voices: file("voices.bin"), tokens: file("tokens.txt"), lexicon } }
      : {
          supertonic: {
            durationPredictor: file("duration_predictor.int8.onnx"),
            textEncoder: file("text_encoder.int8.onnx"),
            vectorEstimator: file("vector_estimator.int8.onnx"),
            vocoder: file("vocoder.int8.onnx"),
            ttsJson: file("tts.json"),
            unicodeIndexer: file("unicode_indexer.bin"),
            voiceStyle: file("voice.bin"),
          },
        }
  const rules = fsts.length > 0 && { ruleFsts: fsts.map(file).join(",") }
  return new toolkit.OfflineTts({ model: { ...files, ...ON_PROCESSOR }, ...rules, maxNumSentences: 1 })
}
